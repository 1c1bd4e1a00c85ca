/*
 * Turns a width, a range of days and the largest value into the margins, ticks and functions that
 * place things in the drawing. Days spread evenly between the left and right edges of the plot,
 * and values climb from the baseline.
 */
import { type CountAxis, countAxis } from '#shared/timeline/count-axis.ts';
import { type DateTick, dateTicks } from '#shared/timeline/date-ticks.ts';
import { dayNumber } from '#shared/timeline/day-numbers.ts';
import { formatInt } from '../format/figures.ts';

/** The chart's fixed heights, in its own units: one to a pixel. */
export const CHART_HEIGHT = 216;
export const PLOT_TOP = 24;
export const BASELINE = 188;
export const PLOT_HEIGHT = BASELINE - PLOT_TOP;
export const NOTES_Y = 40;
export const ALERTS_Y = 174;

/** Where days and values stand in the drawing. */
export interface ChartScales {
  width: number;
  left: number;
  right: number;
  axis: CountAxis;
  dates: DateTick[];
  dayWidth: number;
  xForDate(day: string): number;
  yForValue(value: number): number;
  inDomain(day: string): boolean;
}

export function chartScales(
  width: number,
  domain: { start: string | null; end: string | null },
  largest: number,
): ChartScales {
  const { start, end } = domain;
  const axis = countAxis(largest);
  const longest = Math.max(...axis.ticks.map((tick) => formatInt(tick).length));
  const left = Math.max(28, Math.ceil(longest * 7) + 12);
  const plotWidth = Math.max(40, width - left - 16);
  const right = left + plotWidth;
  const first = start ? dayNumber(start) : 0;
  // Steps between days, not a count of them: 1 to 29 January gives 28. A single day or a missing
  // bound gives 0, which puts every day in the middle of the plot.
  const days = start && end ? dayNumber(end) - first : 0;
  const mostLabels = Math.max(1, Math.min(8, Math.floor(plotWidth / 84)));
  return {
    width,
    left,
    right,
    axis,
    dates: start && end ? dateTicks(start, end, mostLabels) : [],
    dayWidth: days > 0 ? plotWidth / days : plotWidth,
    xForDate(day) {
      if (days <= 0) return left + plotWidth / 2;
      const x = left + ((dayNumber(day) - first) / days) * plotWidth;
      // Days outside the range are held at the edges, so a caller that must leave them out has to
      // ask inDomain.
      return Math.min(right, Math.max(left, x));
    },
    yForValue: (value) => BASELINE - (value / axis.max) * PLOT_HEIGHT,
    inDomain: (day) => start !== null && end !== null && day >= start && day <= end,
  };
}
