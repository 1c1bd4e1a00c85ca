/*
 * Puts the week's briefing beside the ranked reviews of up to five sites and picks one page to
 * work on. A draft of a Work Order comes with it if the evidence is strong enough, but it is only
 * returned, not saved.
 */
import { z } from 'zod';
import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import { madeTool, siteUid } from '../agent-tool.ts';
import { rankReviews } from './rank-reviews.ts';

export const weeklyReview = madeTool({
  about:
    'For the weekly decision on the named sites: what changed, the one page to put first, and a Work Order drafted for it if its loss is more than chance. Creates nothing. For sites that are down or closed to Google, see portfolio_brief.',
  takes: z.strictObject({ siteUids: z.array(siteUid).min(1).max(5) }),
  async answer({ siteUids }, ask) {
    const [week, { open, held }] = await Promise.all([
      ask('briefing.weekly', { siteUids }),
      rankReviews(siteUids, ask),
    ]);
    // Reviews that name no page are passed over, so this can differ from the first of the ranking.
    // `draftOf` relies on it for its target URL.
    const first = open.find(({ url }) => url !== null) ?? null;
    // What may be chance is no reason to change a page.
    const draft = first?.state === 'investigate' && first.confidence !== 'limited' ? draftOf(first) : null;
    // `draft` is null if there is no such page, if it is only on watch, or if its confidence is
    // limited.
    return { week: week.sites, first, draft, held };
  },
});

/** What work_order_create would take, for the owner to decide on. */
function draftOf({ slug, url, path, headline, reason, next, verify }: OpportunityReview) {
  return {
    site: slug,
    kind: 'page_refresh',
    title: `Investigate lost Google clicks on ${path === '/' ? 'the home page' : path}`,
    targetUrls: [url],
    briefMd: [headline, reason, next].join('\n\n'),
    acceptanceChecks: [verify],
  };
}
