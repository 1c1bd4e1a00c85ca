/*
 * Fills a warehouse with a million made-up query rows over 56 days, and times the engine's search
 * movements between the two halves against one plain SQL query. Both sides open the same file
 * through the same helper, so its cost falls on each alike. The dates, the site and the filter
 * scope are shared by the filling and both readings, and have to agree for the rows to be found.
 */
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getSearchMovements } from '#engine/storage/warehouse/movements.ts';
import { replaceQueryPartition } from '#engine/storage/warehouse/partitions.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { type Benchmark, benchFolder, compare, milliseconds } from './support/benchmark.ts';
import { MadeUpFigures, queryText } from './support/made-up-figures.ts';
import { onWarehouse, SITE } from './support/warehouse.ts';

const startDate = '2026-01-01';
/**
 * Both ends of a window are included: the earlier one runs from 1 to 28 January, and the later one
 * from 29 January to 25 February, which is 27 days after its start.
 */
const currentStartDate = addDays(startDate, 28);
const endDate = addDays(currentStartDate, 27);
/**
 * Rounded up to 17,858 rows, so that 56 days hold 1,000,048 and not slightly less than a million.
 */
const ROWS_A_DAY = Math.ceil(1_000_000 / 56);

export default {
  name: 'Compare two 28-day windows over a million query rows',
  aim: 'under a second',
  async measure() {
    using folder = benchFolder();
    const file = join(folder.path, 'gsc.db');
    fill(file);
    const options = { startDate, currentStartDate, endDate, filterScope: 'unfiltered', limit: 20 };
    const { ours, plain } = await compare(
      () => onWarehouse(file, (store) => getSearchMovements(store, SITE, 'query', options)),
      () => onWarehouse(file, (store) => comparePlainly(store.db)),
    );
    return {
      figure: milliseconds(ours),
      comparison: `${milliseconds(plain)} with one plain query`,
      met: ours < 1000,
    };
  },
} satisfies Benchmark;

function fill(file: string): void {
  const store = new GscStore(file);
  const figures = new MadeUpFigures();
  // Each day is written as a partition of its own, in the order of the calendar, with freshly
  // drawn queries and figures. The store is closed at the end, before the timed readings open the
  // file.
  for (const date of datesBetween(startDate, endDate)) {
    const queries = figures.distinct(ROWS_A_DAY, 100_000);
    const rows = queries.map((number) => ({ query: queryText(number), ...figures.metrics() }));
    replaceQueryPartition(store, {
      siteUid: SITE,
      date,
      dataState: 'final',
      filterScope: 'unfiltered',
      rows,
    });
  }
  store.close();
}

/** What one would write first: the sums of every query in both windows, and then the largest changes. */
function comparePlainly(db: DatabaseSync): void {
  // Positions are weighted by impressions, since averages of single days cannot simply be
  // averaged. For 10 impressions at place 2 and 30 at place 6 the sum is 200, which divided by 40
  // impressions gives place 5. The query returns the sums and leaves that division out.
  db.prepare(
    `SELECT query_text,
       sum(clicks) FILTER (WHERE date < $current) AS previous_clicks,
       sum(impressions) FILTER (WHERE date < $current) AS previous_impressions,
       sum(position * impressions) FILTER (WHERE date < $current) AS previous_position,
       sum(clicks) FILTER (WHERE date >= $current) AS current_clicks,
       sum(impressions) FILTER (WHERE date >= $current) AS current_impressions,
       sum(position * impressions) FILTER (WHERE date >= $current) AS current_position
     FROM gsc_daily_query JOIN gsc_queries USING (query_id)
     WHERE site_uid = $site AND source_id = 1 AND date BETWEEN $start AND $end AND filter_scope = 'unfiltered'
     GROUP BY query_id HAVING previous_clicks <> current_clicks
     ORDER BY abs(current_clicks - previous_clicks) DESC LIMIT 40`,
  ).all({ $site: SITE, $start: startDate, $current: currentStartDate, $end: endDate });
}
