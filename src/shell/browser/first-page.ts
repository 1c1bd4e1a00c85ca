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
        letGo(session, () => root.tell('Target.closeTarget', { targetId }));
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
 * Lets a later page go on without any of its requests, then closes it. It can share its thread with the page that opened
 * it, which would stand still for good if it were closed while it waits. `Runtime.enable` is answered once the thread is
 * free again.
 */
async function letGo(later: Session, close: () => void): Promise<void> {
  // Neither page goes on before its dialog is answered.
  later.on('Page.javascriptDialogOpening', () =>
    later.tell('Page.handleJavaScriptDialog', { accept: false }),
  );
  await Promise.allSettled([
    later.send('Page.enable'),
    filterRequests(later, { scheme: null, allows: () => false, lockedDown: async () => {} }),
    // The filter misses what the page that opened it writes into it at once, and both miss web sockets.
    later.send('Network.enable'),
    later.send('Network.setBlockedURLs', { urls: ['*'] }),
    later.send('Network.emulateNetworkConditions', {
      offline: true,
      latency: 0,
      downloadThroughput: 0,
      uploadThroughput: 0,
    }),
    later.send('Runtime.runIfWaitingForDebugger'),
    later.send('Runtime.enable'),
  ]);
  // A request that still waits for its refusal would get out when the page closes, so the page leaves it behind first.
  later.on('Page.loadEventFired', close);
  later.send('Page.navigate', { url: 'about:blank' }).then(({ errorText }) => errorText && close(), close);
}
