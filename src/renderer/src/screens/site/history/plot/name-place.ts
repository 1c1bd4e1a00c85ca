import type { Known } from '#shared/timeline/known-values.ts';
import { BASELINE } from './plot-scale.ts';

export interface NamePlace {
  day: number;
  /** Where the name's upper edge is */
  top: number;
}

/** A name takes about this share of the drawing. */
const NAME_SHARE = 0.14;
const NAME_HEIGHT = 14;
const GAP = 4;

/** Lines that lie upon each other have room for one name only: that of the selected period, which is drawn on top. */
export function namePlaces(
  now: readonly Known[],
  then: readonly Known[],
  y: (value: number) => number,
  marked: readonly number[],
): { selected: NamePlace | null; comparison: NamePlace | null } {
  const selected = namePlace(now, then, y, marked);
  const comparison = namePlace(then, now, y, marked);
  const isCovered =
    selected !== null &&
    comparison !== null &&
    Math.abs(selected.day - comparison.day) <= nameDays(now) &&
    Math.abs(selected.top - comparison.top) < NAME_HEIGHT;
  return { selected, comparison: isCovered ? null : comparison };
}

/** Where a line's name stands free of both lines and of the marked days: where they are farthest apart. */
function namePlace(
  own: readonly Known[],
  other: readonly Known[],
  y: (value: number) => number,
  marked: readonly number[],
): NamePlace | null {
  const span = nameDays(own);
  let best: (NamePlace & { room: number }) | null = null;
  for (let day = 1; day + span < own.length; day++) {
    const covered = own.slice(day, day + span);
    const isMarked = marked.some((mark) => mark >= day - 1 && mark <= day + span);
    if (isMarked || covered.includes(null)) continue;
    const line = edges(covered, y)!;
    const beside = edges(other.slice(day, day + span), y) ?? { top: BASELINE, foot: line.foot };
    const isAbove = beside.top - line.top >= line.foot - beside.foot;
    const room = isAbove ? beside.top - line.top : line.foot - beside.foot;
    const top = isAbove
      ? Math.min(line.top, beside.top) - NAME_HEIGHT - GAP
      : Math.max(line.foot, beside.foot) + GAP;
    if (top < 0 || top + NAME_HEIGHT > BASELINE) continue;
    if (!best || room > best.room) best = { day, top, room };
  }
  return best && { day: best.day, top: best.top };
}

function nameDays({ length }: readonly Known[]): number {
  return Math.max(2, Math.ceil(length * NAME_SHARE));
}

function edges(values: readonly Known[], y: (value: number) => number) {
  const heights = values.filter((value) => value !== null).map(y);
  return heights.length === 0 ? null : { top: Math.min(...heights), foot: Math.max(...heights) };
}
