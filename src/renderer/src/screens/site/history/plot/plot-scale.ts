import type { HistoryMetricKey } from '#shared/history/history-metrics.ts';
import { niceCeiling } from '#shared/timeline/count-axis.ts';
import type { Known } from '#shared/timeline/known-values.ts';

/** The drawing is stretched to its place. Upwards a unit is a pixel. */
export const WIDTH = 720;
export const HEIGHT = 154;
const TOP = 8;
const GRAPH_HEIGHT = 138;
export const BASELINE = TOP + GRAPH_HEIGHT;

export interface PlotScale {
  max: number;
  /** Grid lines, from the top down */
  ticks: { y: number; value: number }[];
  y(value: number): number;
}

/** One scale for both periods. The best position stands on top. */
export function plotScale(key: HistoryMetricKey, values: readonly Known[]): PlotScale {
  const ceiling = niceCeiling(Math.max(0, ...values.filter((value) => value !== null)));
  const isPosition = key === 'position';
  const [top, foot] = isPosition ? [1, Math.max(2, ceiling)] : [ceiling, 0];
  return {
    max: isPosition ? foot : top,
    ticks: [0, 0.5, 1].map((share) => ({
      y: TOP + GRAPH_HEIGHT * share,
      value: top + (foot - top) * share,
    })),
    y: (value) => TOP + (GRAPH_HEIGHT * (value - top)) / (foot - top),
  };
}
