import type { Browser } from '#engine/browser/browser.ts';
import type { Session } from '#engine/browser/connection.ts';
import type { EventPayload } from '#engine/browser/protocol.ts';
import { filterRequests } from '../window/filter-requests.ts';

export interface Page {
  session: Session;
  targetId: string;
}

export type PageInfo = EventPayload<'Target.attachedToTarget'>['targetInfo'];

/** The page that the browser starts with. Every later one, whatever opened it, is closed and reaches nothing. */
export function firstPage({ connection }: Browser, onLater: (page: PageInfo) => void): Promise<Page> {
  const { root } = connection;
  return new Promise((resolve) => {
    let found = false;
    root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const { type, targetId, url } = targetInfo;
      const session = connection.session(sessionId);
      if (type === 'page' && !found) {
        found = true;
        resolve({ session, targetId });
      } else if (type === 'page' || url.startsWith('devtools://')) {
        letGo(session).finally(() => root.tell('Target.closeTarget', { targetId }));
        onLater(targetInfo);
      } else {
        session.tell('Runtime.runIfWaitingForDebugger');
      }
    });
    root.tell('Target.setDiscoverTargets', { discover: true });
    root.tell('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  });
}

/**
 * Lets a later page go on without any of its requests. It can share its thread with the page that opened it, which would
 * stand still for good if it were closed while it waits. Its last answer comes once the thread is free again.
 */
async function letGo(later: Session): Promise<void> {
  await Promise.allSettled([
    filterRequests(later, { scheme: null, allows: () => false, lockedDown: async () => {} }),
    // The filter misses what the page that opened it writes into it at once.
    later.send('Network.enable'),
    later.send('Network.setBlockedURLs', { urls: ['*'] }),
    later.send('Runtime.runIfWaitingForDebugger'),
    later.send('Runtime.enable'),
  ]);
}
