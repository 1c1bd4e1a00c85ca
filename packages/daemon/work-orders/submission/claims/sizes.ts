import { inOneWay, NUMBERS, stem } from './words.ts';

/** How many of what: two bedrooms, 6.6 kW. Times are minutes, and what a number counts may not be said. */
export type Sizes = ReadonlyMap<string, ReadonlySet<number>>;

const NUMBER = `\\d{1,3}(?:,\\d{3})+|\\d+(?:\\.\\d+)?|(?:${NUMBERS.slice(1).join('|')})\\b`;
const SIZE = new RegExp(
  `(?<![\\w$.,]|\\d/)(${NUMBER})(?:\\s?(?:-|to|or|x|×)\\s?(${NUMBER}))?(?:[\\s-]*(?!(?:${NUMBERS.slice(1).join('|')})\\b)([a-z]+3?))?(?! ?[ap]m\\b|/\\d)`,
  'g',
);
const MINUTES: Readonly<Record<string, number>> = { minut: 1, hour: 60, h: 60, day: 1440 };
const NO_UNIT = /^(?:or|and|of|to|x|for|in|is|are|at|on|a|the|from|with|per|if|under|over)$/;

export function sizesIn(text: string): Sizes {
  const sizes = new Map<string, Set<number>>();
  for (const [, first, last, thing = ''] of inOneWay(text).matchAll(SIZE)) {
    const unit = NO_UNIT.test(thing) ? '' : stem(thing);
    const minutes = MINUTES[unit];
    const counts = sizes.getOrInsertComputed(minutes ? 'minute' : unit, () => new Set());
    for (const number of [first, last]) {
      if (number === undefined) continue;
      const at = NUMBERS.indexOf(number);
      counts.add((at === -1 ? Number(number.replaceAll(',', '')) : at) * (minutes ?? 1));
    }
  }
  return sizes;
}
