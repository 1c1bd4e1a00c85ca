/*
 * Pins down which cause is named for a loss, using plain figures. The cases share a base that
 * answers 'choice' when asked last, so that result shows the earlier checks settled nothing.
 */
import { expect, test } from 'vitest';
import { isHardlyShown, lossCause } from './loss-cause.ts';

const figures = (clicks: number, impressions: number, position = 3) => ({ clicks, impressions, position });
const noSeason = { yearBefore: null, isChristmas: false };
const demandOrChoice = () => 'choice' as const;
const known = { worst: undefined, season: noSeason, isOut: false, demandOrChoice };

test.each([
  ['fell from place 1 to 5', [145, 36], [1.2, 5.1], 'position'],
  ['fell, and lost no more than chance brings', [60, 40], [1.2, 5.1], 'chance'],
  ['lost as much where it was', [145, 36], [1.2, 1.3], 'chance'],
  // Of many searches one often loses as much.
  ['fell, and brought few of the clicks', [55, 3], [1.2, 5.1], 'chance'],
] as const)('a page of 400 clicks whose main search %s lost them by: %s', (_what, clicks, places, cause) => {
  // The bar is 15% of 400 clicks, so 60: a loss of 109 passes it, while 20 and 52 don't. The third
  // row loses 109 too, but sinks by only 0.1 of a place, which counts as none.
  const [previous, current] = [figures(clicks[0], 900, places[0]), figures(clicks[1], 900, places[1])];
  const worst = { key: 'locksmith', clicksChange: clicks[1] - clicks[0], previous, current };
  const page = { previous: figures(400, 9000), current: figures(300, 9000) };
  expect(lossCause({ ...known, ...page, worst })).toBe(cause);
  // As each year.
  const season = { yearBefore: { previous: 380, current: 90 }, isChristmas: false };
  // Last year 380 fell to 90, about the same share as 145 to 36, so even the first row passes for
  // usual.
  expect(lossCause({ ...known, ...page, worst, season })).toBe('chance');
});

test.each([
  [{}, 'choice'],
  [{ isChristmas: true }, 'first Christmas'],
  [{ isChristmas: true, yearBefore: { previous: 20, current: 19 } }, 'chance'],
  [{ yearBefore: { previous: 880, current: 860 } }, 'choice'],
  [{ yearBefore: { previous: 880, current: 490 } }, 'chance'],
])('a fall that comes each year is not put down to titles: %j', (season, cause) => {
  const site = { previous: figures(900, 20000), current: figures(500, 20000) };
  expect(lossCause({ ...known, ...site, season: { ...noSeason, ...season } })).toBe(cause);
});

test('a site that all but vanished is told so over its first Christmas, too', () => {
  const site = { previous: figures(300, 6000), current: figures(15, 300) };
  // Clicks and impressions both fall to a twentieth, and the holiday flag is dropped before the
  // limit of a quarter is worked out.
  expect(isHardlyShown(site, { ...noSeason, isChristmas: true })).toBe(true);
});

test('a site that was never clicked is told as well that Google shows it no more', () => {
  const site = { previous: figures(0, 600), current: figures(0, 0) };
  // Impressions are checked before clicks, as 0 against 0 clicks would otherwise count as no loss
  // and give null.
  expect(lossCause({ ...known, ...site })).toBe('not shown');
});
