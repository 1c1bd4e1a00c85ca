import { addDays } from '../calendar-day.ts';
import { sumOf } from '../sum.ts';
import { type ClicksMetric, clicksFor, type TimelineRow } from './clicks-metric.ts';
import { dateOfDayNumber, dayNumber } from './day-numbers.ts';
import { type Known, windowTotal } from './known-values.ts';

/** A day, or seven of them. A week has a total only when each of its days is known. */
export interface TimelinePoint {
  start: string;
  /** Where the chart draws the point. */
  end: string;
  span: 1 | 7;
  clicks: Known;
  clicksKnownDays: number;
  impressions: Known;
  impressionsKnownDays: number;
  ga4Sessions: Known;
  ga4KnownDays: number;
  /** For a week, the average over the days that have one. */
  position: Known;
  positionKnownDays: number;
  positionMethod: 'daily' | 'impression_weighted' | 'mean' | null;
}

/** One point for every day from the first row to the last. What has no row is unknown. */
export function dailyPoints(rows: readonly TimelineRow[], metric: ClicksMetric): TimelinePoint[] {
  const byDate = new Map(rows.map((row) => [row.date, row]));
  const dates = [...byDate.keys()].sort();
  if (dates.length === 0) return [];
  const first = dayNumber(dates[0]!);
  return Array.from({ length: dayNumber(dates.at(-1)!) - first + 1 }, (_, index) => {
    const date = dateOfDayNumber(first + index);
    return dailyPoint(date, byDate.get(date), metric);
  });
}

/** The day on which weeks end: the last with final figures, so that the latest whole week is one. */
export function weeklyAnchor(daily: readonly TimelinePoint[], finalDataDate: string | null): string | null {
  const [first, last] = [daily[0], daily.at(-1)];
  if (!first || !last) return null;
  const isWithin = finalDataDate !== null && finalDataDate >= first.end && finalDataDate < last.end;
  return isWithin ? finalDataDate : last.end;
}

export function weeklyPoints(daily: readonly TimelinePoint[], anchor: string): TimelinePoint[] {
  const anchorNumber = dayNumber(anchor);
  const weeks = Map.groupBy(daily, (day) => Math.ceil((dayNumber(day.end) - anchorNumber) / 7));
  return [...weeks]
    .sort(([a], [b]) => a - b)
    .map(([week, days]) => weeklyPoint(dateOfDayNumber(anchorNumber + 7 * week), days));
}

function dailyPoint(date: string, row: TimelineRow | undefined, metric: ClicksMetric): TimelinePoint {
  const clicks = row ? clicksFor(row, metric) : null;
  const impressions = row?.gscImpressions ?? null;
  const ga4Sessions = row?.ga4OrganicSessions ?? null;
  const position = row?.gscPosition ?? null;
  const known = (value: Known) => (value === null ? 0 : 1);
  return {
    start: date,
    end: date,
    span: 1,
    clicks,
    clicksKnownDays: known(clicks),
    impressions,
    impressionsKnownDays: known(impressions),
    ga4Sessions,
    ga4KnownDays: known(ga4Sessions),
    position,
    positionKnownDays: known(position),
    positionMethod: position === null ? null : 'daily',
  };
}

function weeklyPoint(end: string, days: readonly TimelinePoint[]): TimelinePoint {
  const totalOf = (figure: (day: TimelinePoint) => Known) => windowTotal(days.map(figure), 7);
  const clicks = totalOf((day) => day.clicks);
  const impressions = totalOf((day) => day.impressions);
  const visits = totalOf((day) => day.ga4Sessions);
  return {
    start: addDays(end, -6),
    end,
    span: 7,
    clicks: clicks.total,
    clicksKnownDays: clicks.knownDays,
    impressions: impressions.total,
    impressionsKnownDays: impressions.knownDays,
    ga4Sessions: visits.total,
    ga4KnownDays: visits.knownDays,
    ...averagePosition(days.filter((day) => day.position !== null)),
  };
}

/** Weighed by impressions where every day has them. */
function averagePosition(
  days: readonly TimelinePoint[],
): Pick<TimelinePoint, 'position' | 'positionKnownDays' | 'positionMethod'> {
  const positionKnownDays = days.length;
  if (positionKnownDays === 0) return { position: null, positionKnownDays, positionMethod: null };
  const impressions = windowTotal(
    days.map((day) => day.impressions),
    positionKnownDays,
  ).total;
  if (impressions) {
    const weighted = sumOf(days, (day) => day.position! * day.impressions!);
    return { position: weighted / impressions, positionKnownDays, positionMethod: 'impression_weighted' };
  }
  const mean = sumOf(days, (day) => day.position!) / positionKnownDays;
  return { position: mean, positionKnownDays, positionMethod: 'mean' };
}
