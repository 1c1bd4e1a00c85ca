/*
 * Words the reason for a missing figure, trying the search lag first, then a single day, then a
 * week.
 */
import { type LagBand, NO_FINAL_SEARCH_DAY } from '#shared/timeline/timeline-model.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';

/** Why a day or a week has no figure from its source. */
export function unknownReason(
  { span, end }: TimelinePoint,
  knownDays: number,
  source: 'Search Console' | 'GA4',
  lag: LagBand | null,
): string {
  // A week with even one known day passes this by and gets the count below, such as 3 of 7.
  if (source === 'Search Console' && lag && end >= lag.from && knownDays === 0) {
    return span === 1 ? NO_FINAL_SEARCH_DAY : 'No final search data collected for this week';
  }
  if (span === 1) return `No ${source} data for this day`;
  return `${knownDays} of 7 days known; weekly totals need all 7`;
}
