import type { Browser } from '#engine/browser/browser.ts';
import type { Session } from '#engine/browser/connection.ts';

export interface Page {
  session: Session;
  targetId: string;
}

/** The page that the browser starts with. Every later one, whatever opened it, is closed before it runs. */
export function firstPage({ connection }: Browser): Promise<Page> {
  const { root } = connection;
  return new Promise((resolve) => {
    let found = false;
    root.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, targetId, url } }) => {
      const session = connection.session(sessionId);
      if (type === 'page' && !found) {
        found = true;
        resolve({ session, targetId });
      } else if (type === 'page' || url.startsWith('devtools://')) {
        root.tell('Target.closeTarget', { targetId });
      } else {
        session.tell('Runtime.runIfWaitingForDebugger');
      }
    });
    root.tell('Target.setDiscoverTargets', { discover: true });
    root.tell('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  });
}
