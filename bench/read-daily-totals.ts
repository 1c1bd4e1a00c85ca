import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { getDailySiteTotals } from '#engine/storage/warehouse/daily-figures.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { type Benchmark, benchFolder, compare, speedOutcome } from './support/benchmark.ts';
import { MadeUpFigures } from './support/made-up-figures.ts';
import { onWarehouse, SITE } from './support/warehouse.ts';

const RANGE = { startDate: '2025-01-01', endDate: '2026-04-30' };

export default {
  name: "Read a site's 16 months of daily totals",
  aim: "at least 70% of a plain query's speed",
  async measure() {
    using folder = benchFolder();
    const file = join(folder.path, 'gsc.db');
    fill(file);
    const medians = await compare(
      () => onWarehouse(file, (store) => getDailySiteTotals(store, SITE, RANGE)),
      () => onWarehouse(file, (store) => readPlainly(store.db)),
    );
    return speedOutcome(medians, 'a plain query');
  },
} satisfies Benchmark;

function fill(file: string): void {
  const store = new GscStore(file);
  const figures = new MadeUpFigures();
  for (const siteUid of ['another-site', SITE, 'one-more-site']) {
    for (const date of datesBetween(RANGE.startDate, RANGE.endDate)) {
      replaceDayBundle(store, {
        siteUid,
        date,
        dataState: 'final',
        propertyAnchor: { filterScope: 'unfiltered', row: figures.metrics() },
        pageAnchor: { row: figures.metrics() },
      });
    }
  }
  store.close();
}

function readPlainly(db: DatabaseSync): void {
  db.prepare(
    `SELECT * FROM gsc_daily_site
     WHERE site_uid = ? AND source_id = 2 AND date BETWEEN ? AND ? ORDER BY date, anchor_kind`,
  ).all(SITE, RANGE.startDate, RANGE.endDate);
}
