import { addDays } from '../calendar-day.ts';
import { type ClicksMetric, chooseClicksMetric, type TimelineRow } from './clicks-metric.ts';
import { dailyPoints, type TimelinePoint, weeklyAnchor, weeklyPoints } from './timeline-points.ts';

/** What the flight recorder draws: a site's days or weeks, oldest first, and how far its axis reaches. */
export interface TimelineModel {
  grain: 'daily' | 'weekly';
  metric: ClicksMetric;
  points: TimelinePoint[];
  /** Every day from the first row to the last, whatever the grain. */
  daily: TimelinePoint[];
  rangeDays: number;
  /** Null without any row, as is the end. */
  domainStart: string | null;
  domainEnd: string | null;
  lag: LagBand | null;
  hasGa4: boolean;
  /** No day has clicks, impressions or visits. A position alone is nothing to draw. */
  isEmpty: boolean;
}

/** The days at the end of the axis for which Search Console has no final figures yet. */
export interface LagBand {
  from: string;
  to: string;
  finalDataDate: string;
}

export interface TimelineOptions {
  /** The latest final Search Console day. */
  finalDataDate?: string | null;
  /** Today, as Search Console counts its days. */
  asOfDate?: string | null;
  weeklyThresholdDays?: number;
}

export const NO_FINAL_SEARCH_DAY = 'No final search data collected for this day';
/** Beyond so many days a chart shows weeks. */
export const WEEKLY_THRESHOLD_DAYS = 120;
/** So far at most the axis reaches past the last row. */
export const MAX_LAG_PADDING_DAYS = 14;

export function buildTimelineModel(
  rows: readonly TimelineRow[],
  {
    finalDataDate = null,
    asOfDate = null,
    weeklyThresholdDays = WEEKLY_THRESHOLD_DAYS,
  }: TimelineOptions = {},
): TimelineModel {
  const metric = chooseClicksMetric(rows);
  const daily = dailyPoints(rows, metric);
  const grain = daily.length > weeklyThresholdDays ? 'weekly' : 'daily';
  const anchor = weeklyAnchor(daily, finalDataDate);
  const domainStart = daily[0]?.end ?? null;
  const domainEnd = axisEnd(daily.at(-1)?.end ?? null, finalDataDate, asOfDate);
  return {
    grain,
    metric,
    points: grain === 'weekly' && anchor !== null ? weeklyPoints(daily, anchor) : daily,
    daily,
    rangeDays: daily.length,
    domainStart,
    domainEnd,
    lag: domainStart && domainEnd ? lagBand(domainStart, domainEnd, finalDataDate) : null,
    hasGa4: daily.some((day) => day.ga4Sessions !== null),
    isEmpty: daily.every(
      (day) => day.clicks === null && day.impressions === null && day.ga4Sessions === null,
    ),
  };
}

export function lagBand(
  domainStart: string,
  domainEnd: string,
  finalDataDate: string | null,
): LagBand | null {
  if (finalDataDate === null || domainEnd <= finalDataDate) return null;
  const next = addDays(finalDataDate, 1);
  return { from: next > domainStart ? next : domainStart, to: domainEnd, finalDataDate };
}

/** No points are added for the days up to now: the longer axis shows that they have no final figures. */
function axisEnd(
  lastDay: string | null,
  finalDataDate: string | null,
  asOfDate: string | null,
): string | null {
  if (lastDay === null || finalDataDate === null || asOfDate === null || asOfDate <= lastDay) return lastDay;
  const furthest = addDays(lastDay, MAX_LAG_PADDING_DAYS);
  return asOfDate < furthest ? asOfDate : furthest;
}
