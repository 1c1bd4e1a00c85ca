import { expect, test } from 'vitest';
import { addDays } from '#shared/calendar-day.ts';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import {
  activeScope,
  getCoverage,
  getLatestFinalDate,
  nonFinalDates,
  requiredGscPartitions,
} from './coverage.ts';
import type { GscStore } from './gsc-store.ts';
import { type GscGrain, logPartitionInTx } from './partition-log.ts';
import { activateSource } from './sources.ts';

const AUSTRALIA = 'country:aus';

function warehouse(): { store: GscStore; sourceId: number } {
  const store = temporaryWarehouse();
  return { store, sourceId: activateSource(store, 'site', 'sc-domain:example.com.au').source!.source_id };
}

/** Logs the partitions a day needs, of which some can be early, cut short or left out. */
function collect(
  { store, sourceId }: ReturnType<typeof warehouse>,
  date: string,
  {
    scope = AUSTRALIA,
    early = [],
    truncated = [],
    without = [],
  }: Partial<{ scope: string } & Record<'early' | 'truncated' | 'without', GscGrain[]>> = {},
): void {
  for (const { grain, filterScope } of requiredGscPartitions(scope)) {
    if (without.includes(grain)) continue;
    logPartitionInTx(store, {
      sourceId,
      date,
      filterScope,
      grain,
      rowCount: 0,
      truncated: truncated.includes(grain),
      pagesRead: null,
      fetchedAt: '2026-02-01T00:00:00Z',
      finalAtFetch: !early.includes(grain),
    });
  }
}

test('coverage counts the days between the first and last final total that miss some partition', () => {
  const source = warehouse();
  const { store, sourceId } = source;
  const nothing = {
    dataThrough: null,
    coveredFrom: null,
    missingDays: null,
    missingDates: [],
    truncatedPartitions: null,
    truncatedDates: [],
  };
  collect(source, '2026-01-01', { early: ['property_anchor'] });
  expect(getCoverage(store, sourceId, AUSTRALIA)).toEqual(nothing);

  collect(source, '2026-01-02', { truncated: ['query', 'query_page'] });
  // 3 January is never collected.
  collect(source, '2026-01-04', { scope: 'unfiltered', truncated: ['query'] });
  collect(source, '2026-01-05', { early: ['page'] });
  collect(source, '2026-01-06', { without: ['query'] });
  collect(source, '2026-01-07');
  collect(source, '2026-01-08', { early: ['property_anchor'], truncated: ['page'] });
  expect(getCoverage(store, sourceId, AUSTRALIA)).toEqual({
    dataThrough: '2026-01-07',
    coveredFrom: '2026-01-02',
    missingDays: 4,
    missingDates: ['2026-01-03', '2026-01-04', '2026-01-05', '2026-01-06'],
    truncatedPartitions: 2,
    truncatedDates: ['2026-01-02'],
  });
  expect(nonFinalDates(store, sourceId, '2026-01-07')).toEqual(['2026-01-01', '2026-01-05']);
});

test('a long gap is counted whole and listed from its start', () => {
  const source = warehouse();
  collect(source, '2026-01-01');
  collect(source, addDays('2026-01-01', 76));
  const { missingDays, missingDates } = getCoverage(source.store, source.sourceId, AUSTRALIA);
  expect([missingDays, missingDates.length, missingDates[0], missingDates.at(-1)]).toEqual([
    75,
    60,
    '2026-01-02',
    addDays('2026-01-01', 60),
  ]);
});

test('reads fall back to unfiltered figures only while none were collected at the preferred scope', () => {
  const source = warehouse();
  const { store, sourceId } = source;
  expect(activeScope(store, sourceId, AUSTRALIA)).toBe(AUSTRALIA);
  collect(source, '2026-01-02', { scope: 'unfiltered' });
  expect(activeScope(store, sourceId, AUSTRALIA)).toBe('unfiltered');
  collect(source, '2026-01-01');
  expect(activeScope(store, sourceId, AUSTRALIA)).toBe(AUSTRALIA);

  expect(getLatestFinalDate(store, 'site')).toBe('2026-01-02');
  expect(getLatestFinalDate(store, 'site', AUSTRALIA)).toBe('2026-01-01');
  expect(getLatestFinalDate(store, 'site', 'country:nzl')).toBeNull();
  expect(getLatestFinalDate(store, 'unknown')).toBeNull();
});
