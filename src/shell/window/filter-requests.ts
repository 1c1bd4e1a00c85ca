import type { Session } from '../browser/connection.ts';
import type { Scheme } from './scheme.ts';

/** The one local server that a page may reach. */
export interface LocalServer {
  /** Host and port, such as `127.0.0.1:5173`. */
  host: string;
  allows: (address: string) => boolean;
}

/** Decides over every request of a page: answered by the own scheme, sent to the one server, or refused. */
export function filterRequests(page: Session, scheme?: Scheme, server?: LocalServer): Promise<unknown> {
  page.on('Fetch.requestPaused', async ({ requestId, request, resourceType }) => {
    if (scheme?.owns(request.url)) {
      const response = await scheme.respond(request.url).catch(() => ({ responseCode: 500 }));
      page.tell('Fetch.fulfillRequest', { requestId, ...response });
    } else if (server?.allows(request.url)) {
      page.tell('Fetch.continueRequest', { requestId });
    } else {
      // An aborted navigation leaves the page standing; any other reason would show an error page.
      const errorReason = resourceType === 'Document' ? 'Aborted' : 'BlockedByClient';
      page.tell('Fetch.failRequest', { requestId, errorReason });
    }
  });
  return page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
}
