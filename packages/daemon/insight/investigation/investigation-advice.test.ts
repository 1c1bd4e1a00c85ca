import { expect, test } from 'vitest';
import { STILL_LOW } from '../still-low.ts';
import type { SearchedClicks } from './demand-or-choice.ts';
import { adviceOn, pageAdvice, siteCause } from './investigation-advice.ts';
import { searchAutopsy } from './search-autopsy.ts';

const figures = (clicks: number, impressions: number, position: number) => ({
  clicks,
  impressions,
  position,
});
const known = { totalsStep: null, stillLow: null, season: { yearBefore: null, isChristmas: false } };
const previous = figures(60, 1000, 3);

/** Without any search for its own name. */
const both = (compared: Omit<SearchedClicks, 'searches' | 'times'> & Partial<SearchedClicks>) => () => {
  const all = { searches: [], times: 1, ...compared };
  return { all, others: all };
};

test.each([
  ['chosen less often', figures(10, 1000, 3), 0, 'the results beside it for “menu”', 'titles and descr'],
  ['further down', figures(15, 1000, 6), 0, 'rank above this one for “menu”', 'rank lower'],
  ['further down and shown less often', figures(10, 300, 9), 0, 'rank above this one', 'rank lower'],
  ['shown less often', figures(10, 300, 3), 11, 'fewer people search for “menu”', 'fewer people search'],
  ['overtaken by another page', figures(10, 300, 9), 11, 'more people reach the home page', 'rank lower'],
  ['as it was but for chance', figures(40, 1000, 3), 0, 'by chance', 'by chance'],
  ['hardly shown any more', figures(2, 12, 3), 0, 'hardly shows them', 'hardly shows them'],
  ['further down, and lost little', figures(40, 1000, 6), 0, 'by chance', 'by chance'],
  [
    'ranked anew a little, and chosen less often',
    figures(10, 1000, 4),
    0,
    'the results beside',
    'titles and',
  ],
])(
  'a page that is %s is to be looked at for that, and so is its site',
  (_what, current, others, ofPage, ofSite) => {
    const competing = [{ url: 'https://north.example/', ...figures(others, 100, 4) }];
    const worst = { key: 'menu', clicksChange: -30, previous, current, competing };
    // New searches, for which it is found far down, pull the average of all down.
    const all = { previous, current: { ...current, position: 11 } };
    const autopsy = searchAutopsy(all, false);
    const page = { ...all, queries: [worst], autopsy, freeze: { active: false, until: null } };
    expect(pageAdvice(page, { ...known, siteCause: null })).toContain(ofPage);
    const cause = siteCause(autopsy, all, worst, known, both({ ...all, searches: [worst] }));
    expect(adviceOn(autopsy, cause, known)).toContain(ofSite);
  },
);

test('a page too small to tell by itself is chosen less often where its whole site is', () => {
  const adviceOnPage = (impressions: number, siteCause: 'unclear' | 'choice') => {
    const all = { previous, current: figures(35, impressions, 3) };
    const autopsy = searchAutopsy(all, false);
    const page = { ...all, queries: [], autopsy, freeze: { active: false, until: null } };
    return pageAdvice(page, { ...known, siteCause });
  };
  expect(adviceOnPage(1000, 'unclear')).toContain('by chance');
  expect(adviceOnPage(1000, 'choice')).toContain('titles and descriptions');
  // It was shown less often.
  expect(adviceOnPage(580, 'choice')).toContain('by chance');
});

test('a page is told of the search that its cause cost most', () => {
  const search = (
    key: string,
    clicks: readonly [number, number],
    shown: readonly [number, number],
    position = 3,
  ) => ({
    ...{ key, clicksChange: clicks[1] - clicks[0], competing: [] },
    ...{ previous: figures(clicks[0], shown[0], 3), current: figures(clicks[1], shown[1], position) },
  });
  const all = { previous: figures(300, 6400, 3), current: figures(120, 4800, 3) };
  const page = {
    ...{ ...all, autopsy: searchAutopsy(all, false), freeze: { active: false, until: null } },
    queries: [
      search('drains', [60, 20], [2400, 800]),
      search('toilets', [52, 15], [900, 900], 9),
      search('hot water', [50, 15], [900, 900]),
    ],
  };
  expect(pageAdvice(page, { ...known, siteCause: null })).toContain('beside it for “hot water”');
});

test('a fall that comes each year is not put down to titles', () => {
  const all = { previous: figures(900, 20000, 6), current: figures(500, 20000, 6) };
  const causeIn = (yearBefore: { previous: number; current: number } | null, isChristmas = false) =>
    siteCause(
      searchAutopsy(all, false),
      all,
      undefined,
      { ...known, season: { yearBefore, isChristmas } },
      both(all),
    );
  expect(causeIn(null)).toBe('choice');
  expect(causeIn(null, true)).toBe('first Christmas');
  expect(causeIn({ previous: 20, current: 19 }, true)).toBe('chance');
  expect(causeIn({ previous: 880, current: 860 })).toBe('choice');
  expect(causeIn({ previous: 880, current: 490 })).toBe('chance');
});

test('a site that all but vanished is told so over its first Christmas, too', () => {
  const all = { previous: figures(300, 6000, 5), current: figures(15, 300, 5) };
  const season = { yearBefore: null, isChristmas: true };
  expect(siteCause(searchAutopsy(all, false), all, undefined, { ...known, season }, both(all))).toBe(
    'hardly shown',
  );
});

test("a site whose clicks are still low isn't told that it lost none, or few", () => {
  for (const clicks of [60, 58]) {
    const all = { previous, current: figures(clicks, 1000, 3) };
    const finding = searchAutopsy(all, false);
    const cause = siteCause(finding, all, undefined, known, both(all));
    expect(adviceOn(finding, cause, { ...known, stillLow: STILL_LOW.clicks })).toContain('still low');
  }
});

test('a site that was never clicked is told as well that Google shows it no more', () => {
  const all = { previous: figures(0, 600, 5), current: figures(0, 0, 0) };
  const finding = searchAutopsy(all, false);
  const cause = siteCause(finding, all, undefined, known, both(all));
  expect(adviceOn(finding, cause, known)).toContain('it showed none of them');
});
