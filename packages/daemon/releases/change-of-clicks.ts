import type { PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { sumOf } from '#shared/sum.ts';
import { dispersion } from './statistics/dispersion.ts';
import { temperedDays } from './statistics/tempered-days.ts';

export type ClicksOnDay = Pick<PropertyDay, 'date' | 'clicks'>;

/** Two periods of which each day has its weekday's match in the other, in the same order. */
export interface Matched {
  before: readonly ClicksOnDay[];
  after: readonly ClicksOnDay[];
  /** More days before the release, which help to tell how much days vary. */
  weeksBefore: readonly ClicksOnDay[];
}

export interface Change {
  /** As a logarithm, so that half as many weigh as much as twice as many. */
  size: number;
  /** The variance of the size, by chance alone. */
  variance: number;
}

/**
 * By how much pages drift from the rest of their site, or from their own year before, within some weeks, as a fraction:
 * Google ranks pages anew, and sometimes all of a site together.
 */
export const DRIFT = 0.15;

/** With how many days tell the variance. */
export function changeOf({ before, after, weeksBefore }: Matched): Change & { freedom: number } {
  const counts = (days: readonly ClicksOnDay[]) => days.map(({ date, clicks }) => ({ date, count: clicks }));
  const { factor, freedom } = dispersion(counts(weeksBefore), counts(after));
  // As many independent events. Half of one more on both sides keeps a period without any from being infinitely far away.
  const [pre, post] = [before, after].map((days) => temperedSum(days) / factor + 0.5) as [number, number];
  return { size: Math.log(post / pre), variance: 1 / pre + 1 / post, freedom };
}

export function temperedSum(days: readonly ClicksOnDay[]): number {
  return sumOf(temperedDays(days), ({ clicks }) => clicks);
}

/** In clicks a day. */
export function averageOf(days: readonly ClicksOnDay[]): number {
  return days.length === 0 ? 0 : sumOf(days, ({ clicks }) => clicks) / days.length;
}
