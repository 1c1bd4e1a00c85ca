import { z } from 'zod';
import { days, madeTool, siteUids } from '../agent-tool.ts';

export const portfolioBrief = madeTool({
  about: 'How the named sites do in Google, what to do next on each, and which pages must wait.',
  takes: z.strictObject({ siteUids, days: days.exactOptional() }),
  async answer({ siteUids, days = 28 }, ask) {
    const { rows } = await ask('portfolio.list', undefined);
    const sites = await Promise.all(
      siteUids.map(async (siteUid) => {
        const [next, search] = await Promise.all([
          ask('site.opportunityReview', { siteUid }),
          ask('site.searchChanges', { siteUid, days, totalsOnly: true }),
        ]);
        const { pages: _pages, queries: _queries, ...totals } = search;
        const row = rows.find(({ site_uid }) => site_uid === siteUid);
        return {
          site: next.slug,
          domain: next.domain,
          search: totals,
          next,
          pendingActions: row?.pending_actions ?? null,
          freezeUntil: row?.active_freeze_until ?? null,
          homeStatus: row?.home_http_status ?? null,
          lastCollectedAt: row?.last_run_at ?? null,
        };
      }),
    );
    return { days, sites };
  },
});
