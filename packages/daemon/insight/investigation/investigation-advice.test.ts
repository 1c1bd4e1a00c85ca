import { expect, test } from 'vitest';
import { STILL_LOW } from '../still-low.ts';
import type { SearchedClicks } from './demand-or-choice.ts';
import { pageAdvice, siteAdvice } from './investigation-advice.ts';
import { pageCause, siteCause } from './loss-cause.ts';
import { searchAutopsy } from './search-autopsy.ts';

const figures = (clicks: number, impressions: number, position: number) => ({
  clicks,
  impressions,
  position,
});
const known = { totalsStep: null, stillLow: null };
const season = { yearBefore: null, isChristmas: false };
const situation = { siteCause: null, season, isMissed: false, days: 28 };
const previous = figures(60, 1000, 3);

/** Without any search for its own name. */
const both = (compared: Omit<SearchedClicks, 'searches' | 'times'> & Partial<SearchedClicks>) => () => {
  const all = { searches: [], times: 1, ...compared };
  return { all, others: all };
};

test.each([
  ['chosen less often', figures(10, 1000, 3), 0, 'the results beside it for “menu”', 'titles and descr'],
  ['further down', figures(15, 1000, 6), 0, 'rank above this one for “menu”', 'above the site for “menu”'],
  [
    'further down and shown less often',
    figures(10, 300, 9),
    0,
    'rank above this one',
    'above the site for “menu”',
  ],
  ['shown less often', figures(10, 300, 3), 11, 'fewer people search for “menu”', 'fewer people search'],
  [
    'overtaken by another page',
    figures(10, 300, 9),
    11,
    'more people reach the home page',
    'above the site for “menu”',
  ],
  ['as it was but for chance', figures(40, 1000, 3), 0, 'by chance', 'by chance'],
  ['shown only now and then', figures(2, 12, 3), 0, 'fewer people search for “menu”', 'hardly shows them'],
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
    const ofPageAlone = pageCause(all, { ...situation, queries: [worst] });
    expect(pageAdvice(autopsy, ofPageAlone, known, [worst])).toContain(ofPage);
    const cause = siteCause(autopsy, all, worst, season, both({ ...all, searches: [worst] }));
    expect(siteAdvice(autopsy, cause, known, worst)).toContain(ofSite);
  },
);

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
  const autopsy = searchAutopsy({ previous: figures(300, 6400, 3), current: figures(120, 4800, 3) }, false);
  const queries = [
    search('drains', [60, 20], [2400, 800]),
    search('toilets', [52, 15], [900, 900], 9),
    search('hot water', [50, 15], [900, 900]),
  ];
  expect(pageAdvice(autopsy, 'choice', known, queries)).toContain('beside it for “hot water”');
});

test("a site whose clicks are still low isn't told that it lost none, or few", () => {
  for (const clicks of [60, 58]) {
    const all = { previous, current: figures(clicks, 1000, 3) };
    const finding = searchAutopsy(all, false);
    const cause = siteCause(finding, all, undefined, season, both(all));
    expect(siteAdvice(finding, cause, { ...known, stillLow: STILL_LOW.clicks }, undefined)).toContain(
      'still low',
    );
  }
});

test('a site that was never clicked is told as well that Google shows it no more', () => {
  const all = { previous: figures(0, 600, 5), current: figures(0, 0, 0) };
  const finding = searchAutopsy(all, false);
  const cause = siteCause(finding, all, undefined, season, both(all));
  expect(siteAdvice(finding, cause, known, undefined)).toContain('it showed none of them');
});
