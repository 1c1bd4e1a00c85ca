import { sum } from '#shared/sum.ts';
import type { TimelinePoint } from '#shared/timeline/timeline-points.ts';
import type { ChartScales } from './chart-scales.ts';

type LineKey = 'clicks' | 'impressions' | 'ga4Sessions';

interface NamePlace {
  x: number;
  y: number;
}

/** Where a line's name has the most room: above both lines, or below them. Null when nothing is free. */
export function namePlace(
  name: string,
  points: readonly TimelinePoint[],
  key: LineKey,
  other: LineKey | null,
  side: 'above' | 'below',
  scales: ChartScales,
  taken: readonly number[],
): NamePlace | null {
  const width = name.length * 6.4;
  let best: (NamePlace & { distance: number }) | null = null;
  for (const [index, { end }] of points.entries()) {
    const x = scales.xForDate(end);
    if (x + width > scales.right - 40) break;
    if (taken.some((mark) => mark > x - 14 && mark < x + width + 14)) continue;
    const after = points.slice(index).findIndex((point) => scales.xForDate(point.end) > x + width);
    const covered = points.slice(index, after === -1 ? undefined : index + after + 1);
    const own = covered.map((point) => point[key]).filter((value) => value !== null);
    if (own.length < covered.length || own.length === 0) continue;
    const all = other ? [...own, ...covered.map((point) => point[other] ?? own[0]!)] : own;
    const edge = side === 'above' ? Math.max(...all) : Math.min(...all);
    const y = scales.yForValue(edge) + (side === 'above' ? -8 : 17);
    const distance = Math.abs(edge - sum(own) / own.length);
    if (y > 36 && y < 180 && (!best || distance < best.distance)) best = { x, y, distance };
  }
  return best && { x: best.x, y: best.y };
}
