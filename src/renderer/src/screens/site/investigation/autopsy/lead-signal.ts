import type { SearchAutopsy } from '#shared/search/investigation.ts';

/** What cost the most clicks, in a few words. The service names the largest loss first. */
export function leadSignal({ factors: [first, second] }: Pick<SearchAutopsy, 'factors'>): string {
  if (!first) return '';
  if (!second) return 'No impressions in the latest period';
  if (first.estimatedClickChange === second.estimatedClickChange) return 'Both factors contributed equally';
  return first.metric === 'impressions' ? 'Fewer impressions' : 'Lower click-through rate';
}
