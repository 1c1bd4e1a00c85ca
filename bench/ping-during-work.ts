import { layoutFor } from '#engine/storage/data-dir.ts';
import { run } from '#engine/storage/query.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { writeTx } from '#engine/storage/write-tx.ts';
import { type Benchmark, benchFolder, median, microseconds, milliseconds } from './support/benchmark.ts';
import { runService } from './support/running-service.ts';

const PROPERTY = 'sc-domain:northside.example.com';
const QUERIES = 1_000_000;

export default {
  name: 'Ask the service while it sorts a million queries',
  aim: 'every answer within 50 ms',
  async measure() {
    using folder = benchFolder();
    const siteUid = await addSite(folder.path);
    addQueries(folder.path, siteUid);
    await using service = await runService(folder.path);
    const { client } = service;
    // The name of the brand decides which queries are sorted how, so all of them are sorted again.
    const { site } = await client.call('sites.update', { siteUid, brandExcludeRegex: 'northside' });
    const times: number[] = [];
    const isSorting = async () => {
      const { site: now } = await client.call('sites.get', { siteUid });
      return now.gsc_ruleset_hash === site.gsc_ruleset_hash;
    };
    while (times.length % 100 !== 0 || (await isSorting())) {
      const start = performance.now();
      await client.ping();
      times.push(performance.now() - start);
    }
    const slowest = times.reduce((longest, time) => Math.max(longest, time));
    return {
      figure: milliseconds(slowest),
      comparison: `${microseconds(median(times))} at the median of ${times.length} answers`,
      met: slowest < 50,
    };
  },
} satisfies Benchmark;

async function addSite(dataDir: string): Promise<string> {
  await using service = await runService(dataDir);
  const { site } = await service.client.call('sites.create', {
    slug: 'northside',
    name: 'Northside Plumbing',
    domain: 'northside.example.com',
    url: 'https://northside.example.com',
    gscProperty: PROPERTY,
  });
  return site.site_uid;
}

function addQueries(dataDir: string, siteUid: string): void {
  const store = new GscStore(layoutFor(dataDir).gscDb);
  const { source } = activateSource(store, siteUid, PROPERTY);
  writeTx(store.db, () => {
    run(
      store.db,
      `INSERT INTO gsc_queries (query_text)
       WITH RECURSIVE number (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < :queries)
       SELECT 'emergency plumber in suburb ' || n || ' near me' FROM number`,
      { queries: QUERIES },
    );
    run(
      store.db,
      `INSERT INTO gsc_daily_query
         (site_uid, source_id, date, filter_scope, query_id, clicks, impressions, position)
       SELECT :siteUid, :sourceId, '2026-01-01', 'unfiltered', query_id, 0, 1, 9 FROM gsc_queries`,
      { siteUid, sourceId: source!.source_id },
    );
  });
  store.close();
}
