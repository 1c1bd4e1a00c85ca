import { sum } from '#shared/sum.ts';
import { stretchesOf } from './stretches-of.ts';

/** How far a day may be from the usual one: at most half as much again or two clicks more, at least half. */
const MOST = 1.5;
const MORE = 2;
const LEAST = 0.5;
/** What is usual can change over the months in which people find a new page. */
const STRETCH = 14;
/** The usual day is the average of those in the middle, without this part of the busiest and of the quietest. */
const SET_ASIDE = 0.25;

/** Days far apart from the usual one count only in part, so that a storm of a few days doesn't look like a lasting change. */
export function temperedDays<Day extends { clicks: number }>(days: readonly Day[]): Day[] {
  return stretchesOf(days, STRETCH).flatMap((stretch) => {
    const usual = usualOf(stretch.map(({ clicks }) => clicks));
    return stretch.map((day) => ({
      ...day,
      clicks: Math.min(Math.max(MOST * usual, usual + MORE), Math.max(LEAST * usual, day.clicks)),
    }));
  });
}

function usualOf(counts: readonly number[]): number {
  const aside = Math.floor(SET_ASIDE * counts.length);
  const middle = counts.toSorted((a, b) => a - b).slice(aside, counts.length - aside);
  return middle.length === 0 ? 0 : sum(middle) / middle.length;
}
