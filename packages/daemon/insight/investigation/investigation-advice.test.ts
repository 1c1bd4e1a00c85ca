import { expect, test } from 'vitest';
import { pageAdvice } from './investigation-advice.ts';
import { searchAutopsy } from './search-autopsy.ts';

const figures = (clicks: number, impressions: number, position: number) => ({
  clicks,
  impressions,
  position,
});
const before = figures(40, 1000, 5);

test.each([
  ['chosen less often', figures(10, 1000, 5), 0, 'the results beside it for “menu”'],
  ['further down', figures(10, 300, 9), 0, 'rank above this one for “menu”'],
  ['shown less often', figures(10, 300, 5), 0, 'fewer people search for “menu”'],
  ['overtaken by another page of the site', figures(10, 300, 9), 11, 'more people reach the home page'],
])('a page that is %s is to be looked at for that', (_what, current, others, advice) => {
  const competing = [{ url: 'https://north.example/', ...figures(others, 100, 4) }];
  const query = { key: 'menu', clicksChange: -30, previous: before, current, competing };
  const autopsy = searchAutopsy(before, current, false);
  const page = { queries: [query], autopsy, freeze: { active: false, until: null } };
  expect(pageAdvice(page, '2026-12-04')).toContain(advice);
});
