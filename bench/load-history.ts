import { fork } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { waitForDaemon } from '#engine/daemon/await-daemon.ts';
import { DaemonClient } from '#engine/socket/daemon-client.ts';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { Accounts } from '#test/world/google/accounts.ts';
import { Internet } from '#test/world/internet/internet.ts';
import { build } from '../scripts/build.ts';
import { type Benchmark, benchFolder, timed } from './support/benchmark.ts';
import { MadeUpFigures, pageUrl, queryText } from './support/made-up-figures.ts';
import { SITE } from './support/warehouse.ts';

const PROPERTY = 'sc-domain:northside.example.com';
const ROWS_A_DAY = 5000;
const PAGES = 400;
const TOTAL = { clicks: 500, impressions: 90_000, position: 9 };

interface Row {
  keys: string[];
  clicks: number;
  impressions: number;
  position: number;
}

interface SearchRequest {
  startDate: string;
  dimensions: string[];
  startRow: number;
}

/** What Google answers of a day, by the dimensions that it is asked for. */
type Answers = Record<string, Buffer<ArrayBuffer>>;

export default {
  name: `Load 16 months of searches with ${ROWS_A_DAY} rows a day`,
  aim: 'at most 1.2 times as long as plain statements, under 200 MB',
  async measure() {
    const latest = addDays(pacificDateOf(new Date()), -3);
    const figures = new MadeUpFigures();
    const days = new Map(
      datesBetween(addDays(latest, -490), latest).map((date) => [date, answersOf(date, figures)]),
    );
    const { ms, megabytes, loaded } = await loadHistory(days);
    const plainMs = writePlainly([...days].slice(-loaded));
    return {
      figure: `${seconds(ms)}, ${Math.round(megabytes)} MB`,
      comparison: `${seconds(plainMs)} with plain statements`,
      met: ms <= 1.2 * plainMs && megabytes < 200,
    };
  },
} satisfies Benchmark;

async function loadHistory(days: Map<string, Answers>) {
  const internet = new Internet();
  const accounts = new Accounts();
  internet.host('oauth2.googleapis.com', async (request) =>
    accounts.answer('/token', Object.fromEntries(new URLSearchParams(await request.text()))),
  );
  internet.host('searchconsole.googleapis.com', async (request) => {
    const { startDate, dimensions, startRow } = (await request.json()) as SearchRequest;
    if (startRow > 0) return Response.json({});
    const answer = days.get(startDate)?.[String(dimensions)];
    if (answer) return new Response(answer);
    return Response.json({ rows: [...days.keys()].map((date) => ({ keys: [date], ...TOTAL })) });
  });
  const hosts = ['oauth2.googleapis.com', 'searchconsole.googleapis.com'];
  const routes = await Promise.all(
    hosts.map(async (host) => [host, await internet.findRoute(new URL(`https://${host}`))]),
  );

  using folder = benchFolder();
  const dataDir = folder.path;
  const service = fork(await buildService(), [dataDir, JSON.stringify(Object.fromEntries(routes))]);
  if (!(await waitForDaemon({ dataDir }))) throw new Error('The service did not start.');
  const client = new DaemonClient({ dataDir });
  await client.call('auth.saveGoogleServiceAccount', { json: accounts.serviceAccount() });
  const { site } = await client.call('sites.create', {
    slug: 'northside',
    name: 'Northside Plumbing',
    domain: 'northside.example.com',
    url: 'https://northside.example.com',
    gscProperty: PROPERTY,
  });
  const start = performance.now();
  const { result, job } = await client.call('runs.gscBackfill', { siteUid: site.site_uid }, 600_000);
  const ms = performance.now() - start;
  if (result?.outcome !== 'ok') throw new Error(JSON.stringify(job));
  service.send('memory');
  const [megabytes] = (await once(service, 'message')) as [number];
  client.close();
  service.kill();
  await once(service, 'exit');
  await internet.stop();
  return { ms, megabytes, loaded: result.collectedDays };
}

/** The service as people run it, bundled, but with another internet. */
function buildService(): Promise<string> {
  return build({
    dist: join(import.meta.dirname, '../dist/bench'),
    source: 'bench/support/serve-with-google.ts',
    workers: ['packages/daemon/**/*-worker.ts'],
  });
}

function answersOf(date: string, figures: MadeUpFigures): Answers {
  const rows = figures.distinct(ROWS_A_DAY, 12_000 * PAGES).map((pair) => ({
    keys: [queryText(Math.floor(pair / PAGES)), pageUrl(pair % PAGES)],
    ...figures.metrics(),
  }));
  const by = (key: number) => [
    ...new Map(rows.map((row) => [row.keys[key], { ...row, keys: [row.keys[key]!] }])).values(),
  ];
  const answer = (rows: Row[]) => Buffer.from(JSON.stringify({ rows, date }));
  return { query: answer(by(0)), page: answer(by(1)), 'query,page': answer(rows) };
}

/** The least that writes the same texts and rows: one statement for each table, in one transaction a day. */
function writePlainly(days: [string, Answers][]): number {
  using folder = benchFolder();
  const store = new GscStore(join(folder.path, 'gsc.db'));
  activateSource(store, SITE, PROPERTY);
  const insertQuery = store.db.prepare('INSERT INTO gsc_queries (query_text) VALUES (?)');
  const insertPage = store.db.prepare('INSERT INTO gsc_pages (page_url) VALUES (?)');
  const insert = {
    query: store.db.prepare('INSERT INTO gsc_daily_query VALUES (?, ?, ?, ?, ?, ?, ?, ?)'),
    page: store.db.prepare('INSERT INTO gsc_daily_page VALUES (?, ?, ?, ?, ?, ?, ?, ?)'),
    both: store.db.prepare('INSERT INTO gsc_daily_query_page VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)'),
  };
  const ids = { query: new Map<string, number | bigint>(), page: new Map<string, number | bigint>() };
  const queryId = (text: string) =>
    ids.query.getOrInsertComputed(text, () => insertQuery.run(text).lastInsertRowid);
  const pageId = (url: string) =>
    ids.page.getOrInsertComputed(url, () => insertPage.run(url).lastInsertRowid);
  let ms = 0;
  for (const [date, answers] of days) {
    const rowsBy = (dimensions: string): Row[] => JSON.parse(String(answers[dimensions])).rows;
    const [queries, pages, both] = [rowsBy('query'), rowsBy('page'), rowsBy('query,page')];
    ms += timed(() => {
      store.db.exec('BEGIN IMMEDIATE');
      const day = [SITE, 1, date, 'unfiltered'] as const;
      for (const { keys, clicks, impressions, position } of queries) {
        insert.query.run(...day, queryId(keys[0]!), clicks, impressions, position);
      }
      for (const { keys, clicks, impressions, position } of pages) {
        insert.page.run(...day, pageId(keys[0]!), clicks, impressions, position);
      }
      for (const { keys, clicks, impressions, position } of both) {
        insert.both.run(...day, queryId(keys[0]!), pageId(keys[1]!), clicks, impressions, position);
      }
      store.db.exec('COMMIT');
    });
  }
  store.close();
  return ms;
}

function seconds(ms: number): string {
  return `${(ms / 1000).toFixed(1)} s`;
}
