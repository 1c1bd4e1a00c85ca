import type { OpportunityReview } from '#shared/inbox/opportunity-review.ts';
import { LOCALE } from '#shared/plain-date.ts';

type ReviewState = OpportunityReview['state'];

/** The word for each state, the most pressing first. */
export const STATE_WORDS: Readonly<Record<ReviewState, string>> = {
  investigate: 'Investigate',
  blocked: 'Blocked',
  in_progress: 'In progress',
  watch: 'Watch',
  frozen: 'Frozen',
  stale: 'Older data',
  incomplete: 'Missing data',
  unlinked: 'Link property',
  clear: 'Clear',
};

const STATES = Object.keys(STATE_WORDS);
const CONFIDENCES = ['strong', 'moderate', 'limited', 'unknown'];

/** What to look at first: by state, by confidence, then by the larger loss. */
export function compareOpportunityReviews(a: OpportunityReview, b: OpportunityReview): number {
  return (
    STATES.indexOf(a.state) - STATES.indexOf(b.state) ||
    CONFIDENCES.indexOf(a.confidence) - CONFIDENCES.indexOf(b.confidence) ||
    (a.week?.clicksChange ?? 0) - (b.week?.clicksChange ?? 0) ||
    (a.longer?.clicksChange ?? 0) - (b.longer?.clicksChange ?? 0) ||
    a.slug.localeCompare(b.slug, LOCALE) ||
    (a.path ?? '').localeCompare(b.path ?? '', LOCALE)
  );
}
