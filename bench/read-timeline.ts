import type { DatabaseSync } from 'node:sqlite';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { run } from '#engine/storage/query.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { addDays } from '#shared/calendar-day.ts';
import { type Benchmark, benchFolder, compare, milliseconds, timed } from './support/benchmark.ts';
import { addLargeSite, type LargeSite, ROWS_A_DAY } from './support/large-site.ts';
import { runService } from './support/running-service.ts';

const DAYS = 485;

export default {
  name: `Answer the timeline of ${DAYS} days with ${ROWS_A_DAY} rows each, after a change of the warehouse`,
  aim: 'at most twice as long as plain queries',
  async measure() {
    using folder = benchFolder();
    const site = await addLargeSite(folder.path);
    const { siteUid } = site;
    const store = new GscStore(layoutFor(folder.path).gscDb);
    await using service = await runService(folder.path);
    const { client } = service;
    const medians = await compare(
      async () => {
        // Nothing that was worked out before it is answered after it.
        writeTx(store.db, () => run(store.db, 'UPDATE gsc_sources SET property = property'));
        const started = performance.now();
        await client.call('site.timeline', { siteUid, rangeDays: DAYS });
        return performance.now() - started;
      },
      () => timed(() => readPlainly(store.db, site)),
    );
    store.close();
    return {
      figure: milliseconds(medians.ours),
      comparison: `${milliseconds(medians.plain)} with plain queries`,
      met: medians.ours <= 2 * medians.plain,
    };
  },
} satisfies Benchmark;

/** What one would write first: the totals day by day, and the listed queries by day and by kind of search. */
function readPlainly(db: DatabaseSync, { siteUid, latest }: LargeSite): void {
  const days = { $site: siteUid, $start: addDays(latest, 1 - DAYS), $end: latest };
  db.prepare(
    `SELECT date, anchor_kind, clicks, impressions, position FROM gsc_daily_site
     WHERE site_uid = $site AND source_id = 1 AND date BETWEEN $start AND $end`,
  ).all(days);
  for (const key of ['date', 'primary_segment']) {
    db.prepare(
      `SELECT ${key}, sum(clicks), sum(impressions), sum(clicks) FILTER (WHERE NOT is_brand)
       FROM gsc_daily_query JOIN gsc_query_classifications USING (site_uid, query_id)
       WHERE site_uid = $site AND source_id = 1 AND date BETWEEN $start AND $end AND filter_scope = 'unfiltered'
         AND ruleset_hash = (SELECT max(ruleset_hash) FROM gsc_query_classifications)
       GROUP BY ${key}`,
    ).all(days);
  }
}
