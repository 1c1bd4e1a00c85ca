import { inOneWay, NUMBERS, stem } from './words.ts';

/** How many of what: two bedrooms, 6.6 kW. Times are minutes, and what a number counts may not be said. "Per" has a time. */
export type Sizes = ReadonlyMap<string, ReadonlySet<number | string>>;

const NUMBER = `\\d{1,3}(?:,\\d{3})+|\\d+(?:\\.\\d+)?|(?:${NUMBERS.slice(1).join('|')})\\b`;
const SIZE = new RegExp(
  `(?<![\\w$.,]|\\d/)(${NUMBER})(?:\\s?(-|to|or|x)\\s?(${NUMBER}))?(?:[\\s-]*(?!(?:${NUMBERS.slice(1).join('|')})\\b)([a-z]+3?))?(?! ?[ap]m\\b|/\\d)`,
  'g',
);
const MINUTES: Readonly<Record<string, number>> = { minut: 1, hour: 60, h: 60, day: 1440 };
const NO_UNIT = /^(?:or|and|of|to|x|for|in|is|are|at|on|a|the|from|with|per|if|under|over)$/;

export function sizesIn(text: string): Sizes {
  const sizes = new Map<string, Set<number>>();
  for (const [, first, sign, last, thing = ''] of inOneWay(text).matchAll(SIZE)) {
    // A skip of 2 m³ is one of 2 m.
    const unit = NO_UNIT.test(thing) ? '' : stem(thing).replace(/^(?:sqm|m3)$/, 'm');
    const minutes = MINUTES[unit];
    const numbers = [first, last].filter((each) => each !== undefined).map(numberOf);
    const add = (unit: string, count: number) => sizes.getOrInsertComputed(unit, () => new Set()).add(count);
    // "3 m × 1.5 m" is smaller than "3 m × 3 m".
    if (sign === 'x' && !minutes) add('area', numbers[0]! * numbers[1]!);
    else for (const number of numbers) add(minutes ? 'minute' : unit, number * (minutes ?? 1));
  }
  return sizes;
}

function numberOf(written: string): number {
  const at = NUMBERS.indexOf(written);
  return at === -1 ? Number(written.replaceAll(',', '')) : at;
}

/** Both name how much they are for, in the same unit, and differ. */
export function areOfOtherSize(sizes: Sizes, others: Sizes): boolean {
  return sizes.entries().some(([unit, counts]) => unit !== '' && others.get(unit)?.isDisjointFrom(counts));
}
