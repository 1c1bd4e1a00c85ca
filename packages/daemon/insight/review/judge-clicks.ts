import type { OpportunityReview, ReviewWindow } from '#shared/inbox/opportunity-review.ts';
import type { ReviewedPage } from './reviewed-page.ts';

export type ClicksJudgement = Pick<OpportunityReview, 'confidence'> & {
  state: 'investigate' | 'watch' | 'clear';
};

/** A loss below this share of the clicks before comes and goes by itself. */
const LEAST_PERCENT = 15;

/**
 * Whether a page lost enough clicks to look into: five in a week, or three where it lost ten over 28 days as well. The
 * window states this rule to the owner. Some page of a site loses as many in most weeks by chance alone, and every one around
 * Christmas, so the confidence is limited unless the loss over 28 days is unusual.
 */
export function judgeClicks({ week, longer, isGone, isUnusual }: Omit<ReviewedPage, 'url'>): ClicksJudgement {
  const isLongerLoss = lost(longer, 10);
  if (lost(week, 5) || (lost(week, 3) && isLongerLoss)) {
    if (!isUnusual) return { state: 'investigate', confidence: 'limited' };
    return { state: 'investigate', confidence: lost(week, 5) && isLongerLoss ? 'strong' : 'moderate' };
  }
  if (lost(week, 3) || isLongerLoss || isGone) {
    return { state: 'watch', confidence: isUnusual ? 'moderate' : 'limited' };
  }
  return { state: 'clear', confidence: week && longer ? 'strong' : week || longer ? 'moderate' : 'unknown' };
}

function lost(window: ReviewWindow | null, clicks: number): boolean {
  if (window === null) return false;
  const { preClicks, clicksChange } = window;
  return -clicksChange >= clicks && -100 * clicksChange >= LEAST_PERCENT * preClicks;
}
