import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import type { Ask } from '../agent-tool.ts';

export interface RankedReviews {
  /** The checks that can be made now, the surest first. */
  open: OpportunityReview[];
  /** Under a freeze, in somebody's hands, or without figures to go by. */
  held: OpportunityReview[];
}

const SUREST_FIRST: readonly OpportunityReview['confidence'][] = ['strong', 'moderate', 'limited', 'unknown'];

/** The next check of each site, ranked against each other. */
export async function rankReviews(siteUids: readonly string[], ask: Ask): Promise<RankedReviews> {
  const reviews = await Promise.all(siteUids.map((siteUid) => ask('site.opportunityReview', { siteUid })));
  const isOpen = ({ state }: OpportunityReview) => state === 'investigate' || state === 'watch';
  const open = reviews
    .filter(isOpen)
    .sort(
      (a, b) =>
        SUREST_FIRST.indexOf(a.confidence) - SUREST_FIRST.indexOf(b.confidence) ||
        Number(a.state === 'watch') - Number(b.state === 'watch') ||
        clicksChange(a) - clicksChange(b),
    );
  return { open, held: reviews.filter((review) => !isOpen(review)) };
}

function clicksChange({ longer, week }: OpportunityReview): number {
  return (longer ?? week)?.clicksChange ?? 0;
}
