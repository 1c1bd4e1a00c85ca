import { expect, test } from 'vitest';
import { demandOrChoice } from './demand-or-choice.ts';

const change = (
  clicks: readonly [number, number],
  impressions: readonly [number, number],
  positions: readonly [number, number] = [5, 5],
) => ({
  previous: { clicks: clicks[0], impressions: impressions[0], position: positions[0] },
  current: { clicks: clicks[1], impressions: impressions[1], position: positions[1] },
});
const NAME = change([500, 500], [800, 800]);

test.each([
  [
    'each search is chosen half as often',
    [900, 450],
    [20000, 20000],
    [change([300, 150], [4000, 4000])],
    'choice',
  ],
  [
    'it is chosen half as often, and programs no longer read one of its searches',
    [900, 450],
    [60000, 20000],
    [change([300, 150], [4000, 4000]), change([10, 5], [40000, 200])],
    'choice',
  ],
  [
    'half as many people search, and programs began to read one of the searches',
    [900, 450],
    [20000, 49900],
    [change([300, 150], [4000, 2000]), change([90, 45], [200, 40000])],
    'demand',
  ],
  [
    'its name is searched for less, which few see and most choose',
    [900, 600],
    [20000, 19600],
    [change([500, 200], [800, 330]), change([100, 100], [9000, 9000])],
    'demand',
  ],
  [
    'the search that brought most isn’t found any more',
    [900, 400],
    [20000, 15000],
    [change([300, 290], [9000, 9000])],
    'demand',
  ],
  ['Google names no searches, and it is shown half as often', [900, 450], [20000, 10000], [], 'demand'],
  [
    'its searches lead to it further down',
    [900, 450],
    [20000, 20000],
    [change([600, 280], [9000, 9000], [3, 7])],
    null,
  ],
  ['it lost what rates drift by themselves', [900, 760], [20000, 20000], [NAME], null],
  ['it lost nothing', [900, 910], [20000, 9000], [NAME], null],
] as const)('where %s', (_what, clicks, impressions, searches, cause) => {
  expect(demandOrChoice({ ...change(clicks, impressions), searches, times: 1 })).toBe(cause);
});

test('against the mean of several periods, a small loss tells more', () => {
  const loss = change([80, 40], [2000, 2000]);
  const causes = [1, 3].map((times) => demandOrChoice({ ...loss, searches: [loss], times }));
  expect(causes).toEqual([null, 'choice']);
});
