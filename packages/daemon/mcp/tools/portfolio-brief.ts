/*
 * Builds one row for each named site out of its review, search totals, enquiries and open entries,
 * beside what concerns the whole workspace. The portfolio and the entries are read once and then
 * shared by all rows, while the other three calls are made for each site.
 */
import { z } from 'zod';
import { days, madeTool, siteUids } from '../agent-tool.ts';
import { openEntries, urgentOf } from './open-entries.ts';

export const portfolioBrief = madeTool({
  about:
    'How the named sites do: what is broken or urgent, Google clicks, enquiries, what to do next on each, and until when pages must stay as they are. v_releases lists those pages.',
  takes: z.strictObject({ siteUids, days: days.exactOptional() }),
  async answer({ siteUids, days = 28 }, ask) {
    const [{ rows }, entries] = await Promise.all([
      ask('portfolio.list', undefined),
      openEntries(siteUids, ask),
    ]);
    const sites = await Promise.all(
      siteUids.map(async (siteUid) => {
        // If one of these calls fails, the whole brief fails: no site is left out silently.
        const [next, search, enquiries] = await Promise.all([
          ask('site.opportunityReview', { siteUid }),
          ask('site.searchChanges', { siteUid, days, totalsOnly: true }),
          ask('enquiries.summary', { siteUid, days }),
        ]);
        const { pages: _pages, queries: _queries, ...totals } = search;
        const own = entries.filter(({ site_uid }) => site_uid === siteUid);
        // A site can be missing from the portfolio list, and its freeze, status and last run are
        // then null.
        const row = rows.find(({ site_uid }) => site_uid === siteUid);
        return {
          site: next.slug,
          domain: next.domain,
          urgent: urgentOf(own),
          search: totals,
          enquiries: enquiries.current,
          next,
          pendingActions: own.length,
          freezeUntil: row?.active_freeze_until ?? null,
          homeStatus: row?.home_http_status ?? null,
          lastCollectedAt: row?.last_run_at ?? null,
        };
      }),
    );
    // Entries without a site are told once at the top. They aren't counted in the `pendingActions`
    // of a site.
    const ofAll = entries.filter(({ site_uid }) => site_uid === null);
    return { days, urgent: urgentOf(ofAll), sites };
  },
});
