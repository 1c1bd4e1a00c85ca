/*
 * Times the service's history and investigation of a large site against plain SQL over the same
 * two periods. Before each timed call the benchmark writes to the warehouse through a store of its
 * own, so that the service has to work the answer out anew. During the call it pings the service
 * without pause, and the longest of those answers shows whether the work holds up others. The same
 * number of days goes to the service and to the plain queries.
 */
import type { DatabaseSync } from 'node:sqlite';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { run } from '#engine/storage/query.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import { type Benchmark, benchFolder, compare, median, milliseconds, timed } from './support/benchmark.ts';
import { addLargeSite, ROWS_A_DAY } from './support/large-site.ts';
import { type BenchService, runService } from './support/running-service.ts';

const DAYS = 90;

export default {
  name: `Compare two quarters of 16 months with ${ROWS_A_DAY} rows a day, in the history and the investigation`,
  aim: 'at most twice as long as plain queries, and others answered within 50 ms',
  async measure() {
    using folder = benchFolder();
    const { siteUid, latest } = await addLargeSite(folder.path);
    const periods = periodsEnding(latest, DAYS);

    const store = new GscStore(layoutFor(folder.path).gscDb);
    await using service = await runService(folder.path);
    const { client } = service;
    // This first answer is neither timed nor kept, so what the service does just once falls
    // outside the measurement.
    await client.call('site.investigation', { siteUid, days: DAYS });
    const longestWaits: number[] = [];
    // Wraps a call so that `compare` can run it repeatedly. The write comes before the clock
    // starts and is not part of the measured time.
    const answered = (work: () => Promise<unknown>) => async () => {
      // Nothing that was worked out before a change of the warehouse is answered after it.
      writeTx(store.db, () => run(store.db, 'UPDATE gsc_sources SET property = property'));
      const started = performance.now();
      const waits = waitsDuring(service, work());
      // The pings end only after the work does, so this waits for both. The time is taken from
      // `done`, which holds the moment the work finished, and a last ping still on its way does
      // not lengthen it.
      longestWaits.push(await waits.longest);
      return (await waits.done) - started;
    };
    const history = await compare(
      answered(() => client.call('site.history', { siteUid, days: DAYS })),
      () => timed(() => comparePlainly(store.db, siteUid, periods)),
    );
    // The investigation also looks into the queries of single pages, so its plain counterpart runs
    // both sets of queries.
    const investigation = await compare(
      answered(() => client.call('site.investigation', { siteUid, days: DAYS })),
      () =>
        timed(() => {
          comparePlainly(store.db, siteUid, periods);
          pairPlainly(store.db, siteUid, periods);
        }),
    );
    store.close();
    const told = [history, investigation];
    // Something that holds up the service does so in every run, and a busy computer only in some.
    const longestWait = median(longestWaits);
    // Both pairs have to keep within the limit by themselves: 900 ms against 500 ms passes, 1100
    // ms does not, however fast the other pair was.
    return {
      figure: `${told.map(({ ours }) => milliseconds(ours)).join(' and ')}, others within ${milliseconds(longestWait)}`,
      comparison: `${told.map(({ plain }) => milliseconds(plain)).join(' and ')} with plain queries`,
      met: told.every(({ ours, plain }) => ours <= 2 * plain) && longestWait < 50,
    };
  },
} satisfies Benchmark;

/** Asks the service for something small again and again until the work is done. */
function waitsDuring({ client }: BenchService, work: Promise<unknown>) {
  let isDone = false;
  const done = work.then(() => {
    isDone = true;
    return performance.now();
  });
  // One ping follows another, so `longest` is the longest single answer and not a sum. A ping that
  // is under way when the work ends still counts.
  const ask = async () => {
    let longest = 0;
    while (!isDone) {
      const start = performance.now();
      await client.ping();
      longest = Math.max(longest, performance.now() - start);
    }
    return longest;
  };
  return { done, longest: ask() };
}

/**
 * Splits one scan into two periods at `$current`, the first day of the later one. Each query that
 * includes this text has to bind `$current`.
 */
const CHANGE = `
  sum(clicks) FILTER (WHERE date < $current) AS previous_clicks,
  sum(clicks) FILTER (WHERE date >= $current) AS current_clicks,
  sum(impressions) FILTER (WHERE date < $current) AS previous_impressions,
  sum(impressions) FILTER (WHERE date >= $current) AS current_impressions`;

/** What one would write first: the totals day by day, and the pages and queries that changed most. */
function comparePlainly(db: DatabaseSync, siteUid: string, { previous, current }: TwoPeriods): void {
  const days = { $site: siteUid, $start: previous.startDate, $end: current.endDate };
  db.prepare(
    `SELECT date, clicks, impressions, position FROM gsc_daily_site
     WHERE site_uid = $site AND source_id = 1 AND date BETWEEN $start AND $end AND anchor_kind = 'property'`,
  ).all(days);
  // Names of tables and columns cannot be bound as parameters, so they are put into the text from
  // this fixed list.
  for (const [table, texts, key] of [
    ['gsc_daily_page', 'gsc_pages', 'page'],
    ['gsc_daily_query', 'gsc_queries', 'query'],
  ]) {
    db.prepare(
      `SELECT ${key}_id, ${CHANGE} FROM ${table} JOIN ${texts} USING (${key}_id)
       WHERE site_uid = $site AND source_id = 1 AND date BETWEEN $start AND $end AND filter_scope = 'unfiltered'
       GROUP BY ${key}_id ORDER BY abs(current_clicks - previous_clicks) DESC LIMIT 10`,
    ).all({ ...days, $current: current.startDate });
  }
}

/** The same for the queries of the five pages that lost most. */
function pairPlainly(db: DatabaseSync, siteUid: string, { previous, current }: TwoPeriods): void {
  // Clicks before `$current` count as negative and later ones as positive, so the sum is the
  // change: 50 clicks before and 20 after give -30. Ascending order therefore puts the largest
  // losses first, and `lost` keeps five pages, whose queries are then compared in the same way.
  db.prepare(
    `WITH lost AS (
       SELECT page_id FROM gsc_daily_page
       WHERE site_uid = $site AND source_id = 1 AND date BETWEEN $start AND $end
       GROUP BY page_id
       ORDER BY sum(iif(date < $current, -clicks, clicks)) LIMIT 5
     )
     SELECT page_id, query_text, ${CHANGE} FROM gsc_daily_query_page JOIN gsc_queries USING (query_id)
     WHERE site_uid = $site AND source_id = 1 AND date BETWEEN $start AND $end AND page_id IN lost
     GROUP BY page_id, query_id ORDER BY current_clicks - previous_clicks LIMIT 15`,
  ).all({
    $site: siteUid,
    $start: previous.startDate,
    $current: current.startDate,
    $end: current.endDate,
  });
}
