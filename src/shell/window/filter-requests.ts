import type { Session } from '#engine/browser/connection.ts';
import type { Scheme } from './scheme.ts';

interface RequestRules {
  scheme: Scheme | null;
  allows: (address: string) => boolean;
  /** Requests wait for it. */
  lockedDown: () => Promise<unknown>;
}

/** Decides over every request of a page: answered by the own scheme, let through, or refused. */
export function filterRequests(
  page: Session,
  { scheme, allows, lockedDown }: RequestRules,
): Promise<unknown> {
  page.on('Fetch.requestPaused', async ({ requestId, request, resourceType }) => {
    await lockedDown();
    if (scheme?.owns(request.url)) {
      const response = await scheme.respond(request.url).catch((error) => {
        console.error(`${request.url} could not be served:`, error);
        return { responseCode: 500 };
      });
      page.tell('Fetch.fulfillRequest', { requestId, ...response });
    } else if (allows(request.url)) {
      page.tell('Fetch.continueRequest', { requestId });
    } else {
      // An aborted navigation leaves the page standing; any other reason would show an error page.
      const errorReason = resourceType === 'Document' ? 'Aborted' : 'BlockedByClient';
      page.tell('Fetch.failRequest', { requestId, errorReason });
    }
  });
  return page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
}
