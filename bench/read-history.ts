import type { DatabaseSync } from 'node:sqlite';
import type { DaemonClient } from '#engine/socket/daemon-client.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { type Benchmark, benchFolder, compare, milliseconds, timed } from './support/benchmark.ts';
import { MadeUpFigures, pageUrl, queryText } from './support/made-up-figures.ts';
import { runService } from './support/running-service.ts';

const PROPERTY = 'sc-domain:example.com.au';
const ROWS_A_DAY = 5000;
const PAGES = 400;
const LAST = addDays(pacificDateOf(new Date()), -3);

export default {
  name: `Ask for a site's history and what it lost, with 16 months of ${ROWS_A_DAY} rows a day`,
  aim: 'at most twice as long as plain queries, every other answer within 50 ms',
  async measure() {
    using folder = benchFolder();
    const siteUid = await fill(folder.path);
    await using service = await runService(folder.path);
    const { client } = service;
    const store = new GscStore(layoutFor(folder.path).gscDb, true);
    let slowest = 0;
    const ask = async (call: () => Promise<unknown>) => {
      const started = performance.now();
      const answer = call().then(() => performance.now() - started);
      slowest = Math.max(slowest, await slowestPing(client, answer));
      return answer;
    };
    const history = await compare(
      () => ask(() => client.call('site.history', { siteUid, days: 90 })),
      () => timed(() => comparePlainly(store.db, 90, ['query', 'page'])),
    );
    const investigation = await compare(
      () => ask(() => client.call('site.investigation', { siteUid, days: 28 })),
      () => timed(() => comparePlainly(store.db, 28, ['query', 'page', 'query_page'])),
    );
    store.close();
    const isFast = [history, investigation].every(({ ours, plain }) => ours <= 2 * plain);
    return {
      figure: `${milliseconds(history.ours)} and ${milliseconds(investigation.ours)}`,
      comparison: `${milliseconds(history.plain)} and ${milliseconds(investigation.plain)} with plain queries; others waited ${milliseconds(slowest)} at most`,
      met: isFast && slowest < 50,
    };
  },
} satisfies Benchmark;

async function fill(dataDir: string): Promise<string> {
  await using service = await runService(dataDir);
  const { site } = await service.client.call('sites.create', {
    slug: 'example',
    name: 'Example',
    domain: 'example.com.au',
    url: 'https://www.example.com.au',
    gscProperty: PROPERTY,
  });
  const siteUid = site.site_uid;
  const store = new GscStore(layoutFor(dataDir).gscDb);
  activateSource(store, siteUid, PROPERTY);
  const figures = new MadeUpFigures();
  const filterScope = 'unfiltered';
  for (const date of datesBetween(addDays(LAST, -490), LAST)) {
    const queries = figures.distinct(ROWS_A_DAY, 20_000);
    replaceDayBundle(store, {
      siteUid,
      date,
      dataState: 'final',
      propertyAnchor: { filterScope, row: figures.metrics() },
      pageAnchor: { row: figures.metrics() },
      queries: {
        filterScope,
        rows: queries.map((number) => ({ query: queryText(number), ...figures.metrics() })),
      },
      pages: {
        rows: figures
          .distinct(PAGES, 1000)
          .map((number) => ({ page: pageUrl(number), ...figures.metrics() })),
      },
      queryPages: {
        rows: queries.map((number) => ({
          query: queryText(number),
          page: pageUrl(number % 1000),
          ...figures.metrics(),
        })),
      },
    });
  }
  store.close();
  return siteUid;
}

/** How long the service takes for anything else until the answer is there. */
async function slowestPing(client: DaemonClient, answer: Promise<unknown>): Promise<number> {
  let isAnswered = false;
  void answer.finally(() => {
    isAnswered = true;
  });
  let slowest = 0;
  while (!isAnswered) {
    const started = performance.now();
    await client.ping();
    slowest = Math.max(slowest, performance.now() - started);
  }
  return slowest;
}

/** What one would write first: the sums of everything in both windows, and then the largest changes. */
function comparePlainly(db: DatabaseSync, days: number, grains: ('query' | 'page' | 'query_page')[]): void {
  for (const grain of grains) {
    const key = grain === 'query_page' ? 'query_id, page_id' : `${grain}_id`;
    db.prepare(
      `SELECT ${key},
         sum(clicks) FILTER (WHERE date < $current) AS previous_clicks,
         sum(impressions) FILTER (WHERE date < $current) AS previous_impressions,
         sum(position * impressions) FILTER (WHERE date < $current) AS previous_position,
         sum(clicks) FILTER (WHERE date >= $current) AS current_clicks,
         sum(impressions) FILTER (WHERE date >= $current) AS current_impressions,
         sum(position * impressions) FILTER (WHERE date >= $current) AS current_position
       FROM gsc_daily_${grain} WHERE date BETWEEN $start AND $end
       GROUP BY ${key} HAVING previous_clicks <> current_clicks
       ORDER BY abs(current_clicks - previous_clicks) DESC LIMIT 40`,
    ).all({ $start: addDays(LAST, 1 - 2 * days), $current: addDays(LAST, 1 - days), $end: LAST });
  }
}
