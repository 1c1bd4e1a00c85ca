import { expect, test } from 'vitest';
import { pageAdvice, siteAdvice } from './investigation-advice.ts';
import { searchAutopsy } from './search-autopsy.ts';

const figures = (clicks: number, impressions: number, position: number) => ({
  clicks,
  impressions,
  position,
});
const known = { through: '2026-12-04', fellBefore: false };
const previous = figures(40, 1000, 3);

test.each([
  ['chosen less often', figures(10, 1000, 3), 0, 'the results beside it for “menu”', 'titles and descr'],
  ['further down', figures(15, 1000, 6), 0, 'rank above this one for “menu”', 'rank lower'],
  ['further down and shown less often', figures(10, 300, 9), 0, 'rank above this one', 'rank lower'],
  ['shown less often', figures(10, 300, 3), 11, 'fewer people search for “menu”', 'fewer people search'],
  ['overtaken by another page', figures(10, 300, 9), 11, 'more people reach the home page', 'rank lower'],
  ['as it was but for chance', figures(26, 1000, 3), 0, 'by chance', 'by chance'],
  ['hardly shown any more', figures(2, 12, 3), 0, 'hardly shows them', 'hardly shows them'],
  [
    'further down, and lost little',
    figures(26, 1000, 6),
    0,
    'by chance, but the page stands lower',
    'rank lower',
  ],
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
    expect(pageAdvice(page, known)).toContain(ofPage);
    expect(siteAdvice(autopsy, all, worst, known)).toContain(ofSite);
  },
);

const BY_CHANCE = 'can happen by chance';
const OF_TITLES = 'titles and descriptions';
const OF_DEMAND = 'fewer people search';

test.each([
  [
    'of dozens of searches one was chosen less by chance',
    [figures(900, 20000, 6), figures(820, 19000, 6)],
    [figures(24, 240, 4), figures(10, 250, 4)],
    BY_CHANCE,
  ],
  [
    'its name is searched for less, which few see and most choose',
    [figures(900, 20000, 6), figures(600, 19600, 6)],
    [figures(500, 800, 1), figures(200, 330, 1)],
    OF_DEMAND,
  ],
  [
    'programs no longer read the results, and it is chosen half as often',
    [figures(900, 60000, 6), figures(450, 20000, 6)],
    [figures(500, 800, 1), figures(250, 810, 1)],
    OF_TITLES,
  ],
  [
    'each search is chosen less often, none of them by much',
    [figures(900, 20000, 6), figures(500, 20000, 6)],
    [figures(24, 240, 4), figures(14, 240, 4)],
    OF_TITLES,
  ],
  [
    'programs began to read the results while it lost a third',
    [figures(900, 20000, 6), figures(600, 40000, 7)],
    [figures(24, 240, 4), figures(14, 480, 4)],
    'No one cause stands out',
  ],
] as const)('where %s, the site is told so', (_what, [before, after], [wasChosen, isChosen], told) => {
  const all = { previous: before, current: after };
  const worst = {
    ...{ key: 'menu', clicksChange: isChosen.clicks - wasChosen.clicks },
    ...{ previous: wasChosen, current: isChosen },
  };
  expect(siteAdvice(searchAutopsy(all, false), all, worst, known)).toContain(told);
});

test("a site whose clicks fell before isn't told that it lost none, or few", () => {
  for (const clicks of [40, 38]) {
    const all = { previous, current: figures(clicks, 1000, 3) };
    const advice = siteAdvice(searchAutopsy(all, false), all, undefined, { ...known, fellBefore: true });
    expect(advice).toContain('fell before these periods');
  }
});
