/*
 * Starts a crawl of one site as a job. The caller gets the started job at once or, with `async:
 * false`, the finished one.
 */
import { actorOf } from '../caller.ts';
import { MOST_PAGES, PAGES_AT_ONCE } from '../crawl/crawl-site.ts';
import type { Handlers } from '../server/handler.ts';
import { requireSite } from '../sites/require-site.ts';

export const crawlHandlers = {
  'crawl.run': (input, service, caller) => {
    const {
      maxPages = PAGES_AT_ONCE,
      maxDepth,
      checkCompetitors,
      async: isAsync = true,
      idempotencyKey,
    } = input;
    const { site_uid: siteUid } = requireSite(service.stores.workspace, input);
    // A larger `maxPages` is lowered to `MOST_PAGES` without an error.
    const payload = { siteUid, maxPages: Math.min(maxPages, MOST_PAGES), maxDepth, checkCompetitors };
    // Uses the uid of the site that was found, not the input's own.
    const started = service.jobs.start('crawl', { payload, actor: actorOf(caller), siteUid, idempotencyKey });
    return isAsync ? started : service.jobs.finished(started);
  },
} satisfies Partial<Handlers>;
