import { expect, test } from 'vitest';
import { demandOrChoice } from './demand-or-choice.ts';
import { pageAdvice, siteAdvice } from './investigation-advice.ts';
import { isHardlyShown, lossCause } from './loss-cause.ts';

const figures = (clicks: number, impressions: number, position: number) => ({
  clicks,
  impressions,
  position,
});
const season = { yearBefore: null, isChristmas: false };
const previous = figures(60, 1000, 3);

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
    const loss = {
      ...{ ...all, worst, season, isOut: false },
      demandOrChoice: () => demandOrChoice({ ...all, searches: [worst], times: 1 }),
    };
    expect(pageAdvice(lossCause(loss), [worst], null)).toContain(ofPage);
    const cause = lossCause({ ...loss, isOut: isHardlyShown(all, season) });
    expect(siteAdvice(cause, worst, null)).toContain(ofSite);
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
  const queries = [
    search('drains', [60, 20], [2400, 800]),
    search('toilets', [52, 15], [900, 900], 9),
    search('hot water', [50, 15], [900, 900]),
  ];
  expect(pageAdvice('choice', queries, null)).toContain('beside it for “hot water”');
});

test("a site whose clicks are still low isn't told that it lost none, or few", () => {
  for (const cause of [null, 'chance'] as const) {
    expect(siteAdvice(cause, undefined, 'The clicks are still low.')).toBe('The clicks are still low.');
  }
  expect(siteAdvice('choice', undefined, 'The clicks are still low.')).toContain('titles');
});
