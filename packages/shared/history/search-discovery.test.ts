/*
 * Runs searchDiscovery on small made-up reports and checks which searches it picks, for which
 * pattern, and which state it gives. The cases sit on both sides of each limit, so moving a
 * threshold or reordering the patterns shows up here.
 */
import { expect, test } from 'vitest';
import type { SearchMetrics } from '../search/search-changes.ts';
import { searchDiscovery } from './search-discovery.ts';
import type { SiteHistory } from './site-history.ts';

/**
 * A position left out becomes null, which keeps the search from matching near_ten.
 */
type Side = [clicks: number, impressions: number, position?: number | null];
type Movement = [key: string, previous: Side, current: Side];

const sideOf = ([clicks, impressions, position = null]: Side): SearchMetrics => ({
  clicks,
  impressions,
  position,
});

/**
 * The change is worked out from the two sides, because a candidate whose clicksChange disagrees
 * with them is dropped. Losses may sit among the gains here, as both lists are joined before the
 * patterns are tried.
 */
function discover(movements: Movement[], coverage: object = {}, property: string | null = 'sc-domain:acme') {
  const gains = movements.map(([key, previous, current]) => ({
    key,
    clicksChange: current[0] - previous[0],
    previous: sideOf(previous),
    current: sideOf(current),
  }));
  const queries = {
    filterScope: 'country:aus',
    previousDays: 28,
    currentDays: 28,
    truncatedDays: 0,
    gains,
    losses: [],
    ...coverage,
  };
  return searchDiscovery({
    property,
    filterScope: 'country:aus',
    days: 28,
    queries,
  } as unknown as SiteHistory);
}

// From 10 to 30 impressions is just the growth needed; 29 is one short. "new" had no impressions
// before, so it has no earlier rate and drops out. "both" is the heavier match for near_ten too,
// but emerging has taken it.
test.each<[Movement[], string]>([
  [[['a', [1, 10], [4, 30]]], 'emerging a'],
  [[['a', [1, 10], [4, 29]]], ''],
  [[['new', [0, 0], [9, 90]]], ''],
  [[['a', [9, 20], [6, 20]]], 'ctr_loss a'],
  [[['a', [9, 20], [6, 19]]], ''],
  [[['a', [1, 30, 24], [2, 20, 20]]], 'near_ten a'],
  [[['a', [1, 30, 24], [2, 20, 10]]], ''],
  [[['a', [1, 30, 24], [2, 20, 20.01]]], ''],
  [[['a', [1, 30, 12], [2, 20, 12.1]]], ''],
  // One search never stands for two patterns.
  [
    [
      ['both', [1, 10, 24], [9, 90, 11]],
      ['next', [1, 30, 24], [2, 20, 15]],
    ],
    'emerging both, near_ten next',
  ],
  [
    [
      ['b', [1, 10], [4, 30]],
      ['a', [1, 10], [4, 30]],
    ],
    'emerging a',
  ],
  [[['q'.repeat(513), [1, 10], [4, 30]]], ''],
  [[['more clicks than impressions', [1, 10], [40, 39]]], ''],
])('%j shows %s', (movements, found) => {
  const { state, items } = discover(movements);
  expect(items.map(({ kind, query }) => `${kind} ${query}`).join(', ')).toBe(found);
  expect(state).toBe(found ? 'ready' : 'no_matches');
});

// These figures alone would give an emerging search, so the empty list is due to the coverage.
test.each([
  [{ currentDays: 27 }, 'incomplete'],
  [{ truncatedDays: 1 }, 'incomplete'],
  [{ filterScope: 'unfiltered' }, 'incomplete'],
])('with %o the searches are %s', (coverage, state) => {
  expect(discover([['a', [1, 10], [4, 30]]], coverage)).toMatchObject({ state, items: [] });
});

test('without a property there are no searches', () => {
  expect(discover([['a', [1, 10], [4, 30]]], {}, null).state).toBe('unlinked');
});
