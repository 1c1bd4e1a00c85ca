import type { GeoGridPin } from '#bridge/calls/geo-grid-calls.ts';
import { sum } from '#shared/sum.ts';

/** How many reviews the site has, how many those above it have on average, and what a full bar stands for. */
export function reviewGap({ ownReviews: own, top3Competitors }: GeoGridPin) {
  const known = top3Competitors.flatMap(({ reviews }) => reviews ?? []);
  const rivals = known.length === 0 ? null : Math.round(sum(known) / known.length);
  return { own, rivals, scale: Math.max(own ?? 0, rivals ?? 0, 10) };
}
