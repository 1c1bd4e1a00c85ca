import { expect, test } from 'vitest';
import { pageCause, siteCause } from './loss-cause.ts';
import { searchAutopsy } from './search-autopsy.ts';

const figures = (clicks: number, impressions: number, position = 3) => ({ clicks, impressions, position });
const noSeason = { yearBefore: null, isChristmas: false };
const known = { queries: [], siteCause: null, season: noSeason, isMissed: false, days: 28 };

test.each([
  ['fell from place 1 to 5', [145, 36], [1.2, 5.1], 'position'],
  ['fell, and lost no more than chance brings', [60, 40], [1.2, 5.1], 'chance'],
  ['lost as much where it was', [145, 36], [1.2, 1.3], 'chance'],
  // Of many searches one often loses as much.
  ['fell, and brought few of the clicks', [55, 3], [1.2, 5.1], 'chance'],
] as const)('a page of 400 clicks whose main search %s lost them by: %s', (_what, clicks, places, cause) => {
  const [previous, current] = [figures(clicks[0], 900, places[0]), figures(clicks[1], 900, places[1])];
  const search = { key: 'locksmith', clicksChange: clicks[1] - clicks[0], previous, current };
  const page = { previous: figures(400, 9000), current: figures(300, 9000) };
  expect(pageCause(page, { ...known, queries: [search] })).toBe(cause);
  // As each year.
  const season = { yearBefore: { previous: 380, current: 90 }, isChristmas: false };
  expect(pageCause(page, { ...known, queries: [search], season })).toBe('chance');
});

test.each([
  [28, 24, null, 'hardly shown'],
  [90, 24, null, 'chance'],
  [28, 16, null, 'chance'],
  // It is searched for before Christmas.
  [28, 24, { previous: 60, current: 20 }, 'chance'],
])(
  'in %i days with %i clicks, a page that a week went by without lost them by: %s',
  (days, clicks, yearBefore, cause) => {
    const page = { previous: figures(clicks, 600), current: figures(clicks - 8, 400) };
    const season = { yearBefore, isChristmas: true };
    expect(pageCause(page, { ...known, days, season, isMissed: true })).toBe(cause);
    expect(pageCause(page, { ...known, days, season })).toBe('chance');
  },
);

test('a page whose season is over is still shown for its searches, other than one that dropped out', () => {
  const page = { previous: figures(18, 400), current: figures(1, 30) };
  const search = { key: 'christmas lunch', clicksChange: -17, ...page };
  const causeWhere = (more: object) => pageCause(page, { ...known, queries: [search], ...more });
  expect(causeWhere({})).toBe('demand');
  expect(causeWhere({ isMissed: true })).toBe('hardly shown');
  expect(causeWhere({ siteCause: 'hardly shown' })).toBe('hardly shown');
  const readByPrograms = { ...page, current: figures(0, 30, 35) };
  expect(pageCause(readByPrograms, { ...known, isMissed: true })).toBe('hardly shown');
  // Another page took over its searches, and it has clicks from rarer ones.
  expect(pageCause({ ...page, previous: figures(160, 900) }, known)).toBe('demand');
});

test('a page too small to tell by itself is chosen less often where its whole site is', () => {
  const causeWhere = (siteCause: 'unclear' | 'choice', impressions = 1000) =>
    pageCause({ previous: figures(60, 1000), current: figures(35, impressions) }, { ...known, siteCause });
  expect(causeWhere('unclear')).toBe('chance');
  expect(causeWhere('choice')).toBe('choice');
  // It was shown less often.
  expect(causeWhere('choice', 580)).toBe('chance');
});

const causeOfSite = (
  clicks: [number, number],
  impressions: [number, number],
  season: typeof noSeason | object,
) => {
  const all = { previous: figures(clicks[0], impressions[0]), current: figures(clicks[1], impressions[1]) };
  const searched = { ...all, searches: [], times: 1 };
  const compare = () => ({ all: searched, others: searched });
  return siteCause(searchAutopsy(all, false), all, undefined, { ...noSeason, ...season }, compare);
};

test.each([
  [{}, 'choice'],
  [{ isChristmas: true }, 'first Christmas'],
  [{ isChristmas: true, yearBefore: { previous: 20, current: 19 } }, 'chance'],
  [{ yearBefore: { previous: 880, current: 860 } }, 'choice'],
  [{ yearBefore: { previous: 880, current: 490 } }, 'chance'],
])('a fall that comes each year is not put down to titles: %j', (season, cause) => {
  expect(causeOfSite([900, 500], [20000, 20000], season)).toBe(cause);
});

test('a site that all but vanished is told so over its first Christmas, too', () => {
  expect(causeOfSite([300, 15], [6000, 300], { isChristmas: true })).toBe('hardly shown');
});
