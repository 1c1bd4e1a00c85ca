import { expect, test } from 'vitest';
import { pageAdvice, siteAdvice } from './investigation-advice.ts';
import { searchAutopsy } from './search-autopsy.ts';

const figures = (clicks: number, impressions: number, position: number) => ({
  clicks,
  impressions,
  position,
});
const previous = figures(40, 1000, 3);

test.each([
  ['chosen less often', figures(10, 1000, 3), 0, 'the results beside it for “menu”', 'titles and descr'],
  ['further down', figures(15, 1000, 6), 0, 'rank above this one for “menu”', 'rank lower'],
  ['further down and shown less often', figures(10, 300, 9), 0, 'rank above this one', 'rank lower'],
  ['shown less often', figures(10, 300, 3), 11, 'fewer people search for “menu”', 'fewer people search'],
  ['overtaken by another page', figures(10, 300, 9), 11, 'more people reach the home page', 'rank lower'],
  ['as it was but for chance', figures(26, 1000, 3), 0, 'by chance', 'by chance'],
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
    expect(pageAdvice(page, '2026-12-04')).toContain(ofPage);
    expect(siteAdvice(autopsy, all, worst, '2026-12-04')).toContain(ofSite);
  },
);
