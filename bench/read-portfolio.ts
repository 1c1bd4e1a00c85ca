import { layoutFor } from '#engine/storage/data-dir.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { type Benchmark, benchFolder, compare, milliseconds, timed } from './support/benchmark.ts';
import { MadeUpFigures, queryText } from './support/made-up-figures.ts';
import { runService } from './support/running-service.ts';

const SITES = 60;
const QUERIES = 100;

export default {
  name: `Ask the service for a portfolio of ${SITES} sites`,
  aim: 'under 150 ms',
  async measure() {
    using folder = benchFolder();
    await fill(folder.path);
    await using service = await runService(folder.path);
    const ask = async () => {
      const started = performance.now();
      await service.client.call('portfolio.list');
      return performance.now() - started;
    };
    const store = new GscStore(layoutFor(folder.path).gscDb, true);
    const { ours, plain } = await compare(ask, () => timed(() => readPlainly(store)));
    store.close();
    return {
      figure: milliseconds(ours),
      comparison: `${milliseconds(plain)} to add up the same clicks in plain SQLite`,
      met: ours < 150,
    };
  },
} satisfies Benchmark;

async function fill(dataDir: string): Promise<void> {
  await using service = await runService(dataDir);
  const figures = new MadeUpFigures();
  const store = new GscStore(layoutFor(dataDir).gscDb);
  for (let number = 0; number < SITES; number += 1) {
    const domain = `site-${number}.example`;
    const gscProperty = `sc-domain:${domain}`;
    const { site } = await service.client.call('sites.create', {
      slug: `site-${number}`,
      name: domain,
      domain,
      url: `https://${domain}/`,
      gscProperty,
      brandExcludeRegex: 'suburb 1',
    });
    activateSource(store, site.site_uid, gscProperty);
    for (const date of datesBetween('2026-10-01', '2026-11-30')) {
      const rows = figures
        .distinct(QUERIES, 1000)
        .map((query) => ({ query: queryText(query), ...figures.metrics() }));
      replaceDayBundle(store, {
        siteUid: site.site_uid,
        date,
        dataState: 'final',
        propertyAnchor: { filterScope: 'unfiltered', row: figures.metrics() },
        queries: { filterScope: 'unfiltered', rows },
      });
    }
  }
  store.close();
}

function readPlainly(store: GscStore): void {
  store.db
    .prepare(
      `SELECT site_uid, date, sum(clicks) FROM gsc_daily_query
       WHERE date BETWEEN '2026-11-03' AND '2026-11-30' GROUP BY site_uid, date`,
    )
    .all();
}
