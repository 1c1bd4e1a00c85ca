import type { Known } from '#shared/timeline/known-values.ts';
import { BASELINE } from './plot-scale.ts';

interface NamePlace {
  day: number;
  /** Of the name's upper edge */
  top: number;
}

/** A name takes about this share of the drawing. */
const NAME_SHARE = 0.14;
const NAME_HEIGHT = 14;
const GAP = 4;

/** Where a line's name stands free of both lines and of the marked days: where they are farthest apart. */
export function namePlace(
  own: readonly Known[],
  other: readonly Known[],
  y: (value: number) => number,
  marked: readonly number[],
): NamePlace | null {
  const span = Math.max(2, Math.ceil(own.length * NAME_SHARE));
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

function edges(values: readonly Known[], y: (value: number) => number) {
  const heights = values.filter((value) => value !== null).map(y);
  return heights.length === 0 ? null : { top: Math.min(...heights), foot: Math.max(...heights) };
}
