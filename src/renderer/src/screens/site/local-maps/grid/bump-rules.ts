/*
 * Turns rank histories into dates, chart coordinates and words, without state and apart from the
 * drawing. Dates and ranks are mapped onto one fixed plot area, and lookups give null where no
 * rank is known, so that callers can tell it from a real one.
 */
import type { GeoGridSnapshot } from '#bridge/calls/geo-grid-calls.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatPosition, nullText } from '../../../../components/format/figures.ts';

export type RankSeries = GeoGridSnapshot['competitorHistory'][number];

export const PLOT = { left: 28, right: 328, top: 14, bottom: 106 } as const;
const LAST_RANK = 20;

/** Every day that any business has a rank for, also one that isn't drawn. */
export function chartDates(history: readonly RankSeries[]): string[] {
  // Sorted as text, which is the order in time for dates written as year, month and day.
  return [...new Set(history.flatMap(({ points }) => points.map(({ date }) => date)))].sort();
}

/**
 * The first date is at the left edge and the last at the right: index 1 of 3 gives 28 + 0.5 × 300
 * = 178. The lower limit of 1 avoids dividing by zero for a single date.
 */
export function dateX(index: number, dates: number): number {
  return PLOT.left + (index / Math.max(dates - 1, 1)) * (PLOT.right - PLOT.left);
}

/** Rank 1 is on top; whatever is worse than 20 stands with it. */
export function rankY(rank: number): number {
  const within = Math.min(LAST_RANK, Math.max(1, rank));
  return PLOT.top + ((within - 1) / (LAST_RANK - 1)) * (PLOT.bottom - PLOT.top);
}

export function rankOn({ points }: RankSeries, date: string): number | null {
  return points.find((point) => point.date === date && point.avgRank !== null)?.avgRank ?? null;
}

/**
 * Goes by the order of the points, not by their dates, and passes over unranked ones at the end.
 */
export function latestRank({ points }: RankSeries): number | null {
  return points.findLast(({ avgRank }) => avgRank !== null)?.avgRank ?? null;
}

/** "22 Nov 2026 · Own #3.4 · Acme #1.8" */
export function readoutOn(date: string, series: readonly RankSeries[]): string {
  const ranks = series.slice(0, 2).map((each) => {
    // Only the first word of a name, to keep the line short.
    const name = each.isOwnSite ? 'Own' : each.name.split(' ', 1)[0];
    return `${name} ${nullText(rankOn(each, date), (rank) => `#${formatPosition(rank)}`)}`;
  });
  return [formatCalendarDate(date), ...ranks].join(' · ');
}
