import { sum } from '#shared/sum.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import { CHART_HEIGHT, type ChartScales } from './chart-scales.ts';

type LineKey = 'clicks' | 'impressions' | 'ga4Sessions';

interface NamePlace {
  x: number;
  y: number;
}

/** What a name must not cover. Without a height it reaches from top to bottom. */
interface Mark {
  x: number;
  y: number | null;
}

/** From the middle of a name to the nearest point of a line. */
const GAP = 12;

/**
 * The place right above or below a line where a name is most clearly its own: close to it, and far from the other line.
 * Null where that one or its name is in the way or nearer everywhere.
 */
export function namePlace(
  name: string,
  points: readonly TimelinePoint[],
  key: LineKey,
  other: LineKey | false,
  otherName: NamePlace | false | null,
  scales: ChartScales,
  marks: readonly Mark[],
): NamePlace | null {
  const width = name.length * 6.4;
  let best: (NamePlace & { lead: number }) | null = null;
  for (const [index, { end }] of points.entries()) {
    const x = scales.xForDate(end);
    if (x + width > scales.right - 40) break;
    const near = marks.filter((mark) => mark.x > x - 14 && mark.x < x + width + 14);
    const after = points.slice(index).findIndex((point) => scales.xForDate(point.end) > x + width);
    const covered = points.slice(index, after === -1 ? undefined : index + after + 1);
    const heights = (line: LineKey) =>
      covered.flatMap((point) => (point[line] === null ? [] : scales.yForValue(point[line])));
    const own = heights(key);
    if (own.length < covered.length) continue;
    const beside = other ? heights(other) : [];
    for (const middle of [Math.min(...own) - GAP, Math.max(...own) + GAP]) {
      const y = middle + 4;
      const isCrossed = beside.some((at) => at > middle - GAP) && beside.some((at) => at < middle + GAP);
      const isMarked = near.some((mark) => mark.y === null || Math.abs(mark.y - middle) < 14);
      const isNamed = otherName && Math.abs(otherName.x - x) < 140 && Math.abs(otherName.y - y) < 16;
      const lead = meanDistance(beside, middle) - meanDistance(own, middle);
      if (isCrossed || isMarked || isNamed || lead < 0 || y <= 36 || y > 180) continue;
      if (!best || lead > best.lead) best = { x, y, lead };
    }
  }
  return best && { x: best.x, y: best.y };
}

/** A line that isn't there is farther away than any other. */
function meanDistance(heights: readonly number[], middle: number): number {
  if (heights.length === 0) return CHART_HEIGHT;
  return sum(heights.map((height) => Math.abs(height - middle))) / heights.length;
}
