import { expect, test } from 'vitest';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { searchScope } from '../../sites/search-scope.ts';
import { daysDue, startOfMonths } from './missing-days.ts';

const SITE = 'site';
const NOW = new Date('2026-12-08T01:00:00Z');
const LATEST = '2026-12-04';
const OLDEST = '2025-08-08';

test('due are new days, gaps since the first one, and what was fetched too early and is still kept by Google', () => {
  const gsc = temporaryWarehouse();
  const sourceId = activateSource(gsc, SITE, 'sc-domain:northside.com.au').source!.source_id;
  const source = { sourceId, filterScope: 'country:aus' };
  const store = (date: string, finalAtFetch = true, filterScope = source.filterScope) =>
    replaceDayBundle(gsc, {
      siteUid: SITE,
      date,
      dataState: 'final',
      finalAtFetch,
      propertyAnchor: { filterScope },
      queries: { filterScope, rows: [] },
      pageAnchor: {},
      pages: { rows: [] },
      queryPages: { rows: [] },
    });
  const due = () => daysDue(gsc, source, LATEST, NOW);
  const first = addDays(LATEST, -55);
  expect(due()).toEqual({ startDate: first, missing: datesBetween(first, LATEST).toReversed() });

  for (const date of datesBetween('2026-06-01', '2026-12-02')) if (date !== '2026-07-15') store(date);
  store('2026-03-01', false);
  store(addDays(OLDEST, -1), false);
  // From when the site had no country. It is complete as it is wanted now.
  store('2026-08-01', false, 'unfiltered');
  store('2026-08-01');
  expect(due()).toEqual({
    startDate: '2026-03-01',
    missing: ['2026-12-04', '2026-12-03', '2026-07-15', '2026-03-01'],
  });
});

test.each([
  [16, NOW, OLDEST],
  [40, NOW, OLDEST],
  // Still the 7th where Google is, and then the 8th.
  [1, NOW, '2026-11-08'],
  [1, new Date('2026-12-08T09:00:00Z'), '2026-11-09'],
])('%i months that end at %o begin on %s', (months, now, start) => {
  expect(startOfMonths(months, now)).toBe(start);
});

test.each([
  ['aus', 'country:aus'],
  ['aus', 'unfiltered', 'https://plumber.co.nz'],
  ['nzl', 'country:nzl', 'https://plumber.co.nz'],
  [' AUS ', 'country:aus'],
  // Google finds no searches at all under a name that it doesn't know.
  ['AU', 'country:aus'],
  ['uk', 'country:gbr'],
  ['New Zealand', 'country:nzl'],
  ['xx', 'unfiltered'],
  [null, 'unfiltered'],
])('a site of the country %o is collected as "%s"', (country_code, scope, url = 'https://plumber.com') => {
  expect(searchScope({ country_code, url })).toBe(scope);
});
