import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { spendStore } from '#test/support/spend-store.ts';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { all, run } from '../storage/query.ts';
import { replaceDayBundle } from '../storage/warehouse/day-bundle.ts';
import { upsertQueryClassifications } from '../storage/warehouse/query-classifications.ts';
import { activateSource } from '../storage/warehouse/sources.ts';
import { upsertCrawlFinding } from '../storage/workspace/crawl-findings.ts';
import { upsertVerifiedFact } from '../storage/workspace/verified-facts.ts';
import { createWorkOrder } from '../storage/workspace/work-orders.ts';
import { QueryDatabase } from './query-database.ts';
import { describeQueryViews } from './query-schema.ts';
import { ALLOWED_QUERY_VIEWS, QUERY_VIEW_DOCS, UNTRUSTED_COLUMNS } from './query-views.ts';

/** New stores, and a way to ask them as an agent does. */
function stores() {
  const workspace = workspaceStore();
  const gsc = temporaryWarehouse();
  const spend = spendStore();
  const database = new QueryDatabase({
    workspace: workspace.db.location()!,
    gsc: gsc.db.location()!,
    dfs: spend.db.location()!,
  });
  onTestFinished(() => database.close());
  const ask = (sql: string) =>
    database
      .prepare(sql)
      .all()
      .map((row) => ({ ...row }));
  return { workspace, gsc, spend, database, ask };
}

test('every view has exactly the columns that agents are told of', () => {
  const { database, workspace } = stores();
  const described = describeQueryViews(database);
  expect(described.map(({ view }) => view)).toEqual(ALLOWED_QUERY_VIEWS);
  expect(ALLOWED_QUERY_VIEWS).toHaveLength(19);
  for (const { view, columns } of described) {
    const noted = Object.keys(QUERY_VIEW_DOCS[view].columns);
    const own = all<{ name: string }>(workspace.db, 'SELECT name FROM pragma_table_info(:view)', { view });
    expect(columns.map(({ name }) => name)).toEqual(noted);
    if (own.length > 0) expect(own.map(({ name }) => name)).toEqual(noted);
  }
  expect(described[0]!.columns[0]).toEqual({
    name: 'site_uid',
    type: 'TEXT',
    kind: 'text',
    meaning: expect.any(String),
  });
  expect(UNTRUSTED_COLUMNS.size).toBe(22);
});

test.each([
  'SELECT * FROM sites',
  'SELECT * FROM main.v_sites',
  'SELECT * FROM gsc.gsc_pages',
  'SELECT * FROM open_page_findings',
  'WITH v_sites AS (SELECT * FROM sites) SELECT * FROM v_sites',
  'SELECT * FROM v_sites WHERE EXISTS (SELECT 1 FROM agent_activity_events)',
  'SELECT * FROM sqlite_schema',
  `SELECT * FROM pragma_table_info('sites')`,
  `INSERT INTO v_sites (slug) VALUES ('a') RETURNING slug`,
  `ATTACH 'control.db' AS control`,
  `VACUUM INTO 'copy.db'`,
  'SELECT 1; SELECT 2',
  '',
  `SELECT file FROM (SELECT 'x' AS file) FULL JOIN pragma_database_list USING (file)`,
  `SELECT sql FROM (SELECT 'x' AS sql) NATURAL FULL JOIN main."SQLite_Schema"`,
  'SELECT name FROM (SELECT 1 AS name) FULL JOIN [dbstat] USING (name)',
  'SELECT rowid FROM v_sites',
  'EXPLAIN QUERY PLAN SELECT * FROM v_sites',
])('agents cannot run %j', (sql) => {
  const { ask } = stores();
  expect(() => ask(sql)).toThrow(expect.objectContaining({ code: 'invalid_input' }));
});

test.each([
  ['SELECT slug, site_uid AS uid FROM v_sites', []],
  ['SELECT title, site_uid, title AS slug, count(*) FROM v_triage_inbox', [0, 2, 3]],
  ['WITH t AS (SELECT title AS a, slug AS b FROM v_triage_inbox, v_sites) SELECT b, a FROM t', [1]],
  ['SELECT slug FROM v_sites UNION ALL SELECT title FROM v_triage_inbox', [0]],
  ['SELECT site_uid, value FROM v_sites, json_each(tags_json)', [1]],
])('what may come from outside in %j', (sql, untrusted) => {
  expect(stores().database.untrustedColumns(sql)).toEqual(untrusted);
});

test('agents can combine the views and take JSON apart', () => {
  const { workspace, ask } = stores();
  siteIn(workspace, { slug: 'bakery', tags: ['bread', 'cafe'] });
  const sql = `
    WITH tagged AS (SELECT slug, tag.value AS tag FROM v_sites, json_each(tags_json) AS tag)
    SELECT slug, group_concat(tag) AS tags FROM tagged GROUP BY slug;`;
  expect(ask(sql)).toEqual([{ slug: 'bakery', tags: 'bread,cafe' }]);
});

test('agents see no path of this computer in full', () => {
  const { workspace, ask } = stores();
  const siteUid = siteIn(workspace, { repo_path: '/srv/clients/bakery' });
  siteIn(workspace, { repo_path: join(homedir(), 'sites', 'cafe') });
  createWorkOrder(workspace, { siteUid, kind: 'new_content', title: '', playbookSlug: '', briefMd: '' });
  expect(ask(`SELECT repo_path FROM v_sites UNION ALL SELECT repo_path || '' FROM v_work_orders`)).toEqual([
    { repo_path: 'bakery' },
    { repo_path: join('~', 'sites', 'cafe') },
    { repo_path: 'bakery' },
  ]);
});

test('what is due at an instant is due on that day', () => {
  const { workspace, ask } = stores();
  const fact = { factKey: 'insurance', value: 'Yes', sourceKind: 'owner_confirmed' } as const;
  upsertVerifiedFact(workspace, { ...fact, siteUid: siteIn(workspace), expiresAt: '2026-01-02T10:30:00Z' });
  expect(ask('SELECT due_date FROM v_triage_inbox')).toEqual([{ due_date: '2026-01-02' }]);
});

test('Search Console figures are those of the current property, and null where nothing was collected', () => {
  const { workspace, gsc, ask } = stores();
  const siteUid = siteIn(workspace, { slug: 'bakery' });
  const day = { siteUid, dataState: 'final' };
  const total = (clicks: number) => ({
    filterScope: 'unfiltered',
    row: { clicks, impressions: 100, position: 3 },
  });
  activateSource(gsc, siteUid, 'sc-domain:old.example');
  replaceDayBundle(gsc, { ...day, date: '2026-08-01', propertyAnchor: total(99) });
  activateSource(gsc, siteUid, 'sc-domain:bakery.example');
  replaceDayBundle(gsc, { ...day, date: '2026-08-01', propertyAnchor: total(8) });
  replaceDayBundle(gsc, {
    ...day,
    date: '2026-08-02',
    propertyAnchor: total(3),
    queries: {
      filterScope: 'unfiltered',
      rows: [
        { query: 'rye', clicks: 1, impressions: 30, position: 2 },
        { query: 'the bakery', clicks: 1, impressions: 0, position: 1 },
      ],
    },
  });
  replaceDayBundle(gsc, {
    ...day,
    date: '2026-08-03',
    propertyAnchor: total(0),
    queries: { filterScope: 'unfiltered', rows: [] },
  });
  run(workspace.db, `UPDATE sites SET gsc_ruleset_hash = 'now'`);
  const classified = { query: 'the bakery', isBrand: true, primarySegment: 'brand' } as const;
  upsertQueryClassifications(gsc, siteUid, 'now', [classified]);
  upsertQueryClassifications(gsc, siteUid, 'before', [{ ...classified, query: 'rye' }]);

  expect(ask('SELECT site_slug, property, date, clicks FROM v_gsc_daily')).toEqual([
    { site_slug: 'bakery', property: 'sc-domain:bakery.example', date: '2026-08-01', clicks: 8 },
    { site_slug: 'bakery', property: 'sc-domain:bakery.example', date: '2026-08-02', clicks: 3 },
    { site_slug: 'bakery', property: 'sc-domain:bakery.example', date: '2026-08-03', clicks: 0 },
  ]);
  const rest = 'attributed_clicks, unattributed_clicks, unattributed_clicks_pct';
  expect(ask(`SELECT ${rest} FROM v_gsc_reconciliation ORDER BY date`)).toEqual([
    { attributed_clicks: null, unattributed_clicks: null, unattributed_clicks_pct: null },
    { attributed_clicks: 2, unattributed_clicks: 1, unattributed_clicks_pct: 33.33 },
    { attributed_clicks: 0, unattributed_clicks: 0, unattributed_clicks_pct: null },
  ]);
  expect(ask('SELECT primary_segment, is_brand, avg_position FROM v_gsc_segments')).toEqual([
    { primary_segment: 'brand', is_brand: 1, avg_position: null },
    { primary_segment: 'general_service_guide', is_brand: 0, avg_position: 2 },
  ]);
});

test('a page of a Work Order gathers what is known of it, however its address is written', () => {
  const { workspace, gsc, ask } = stores();
  const siteUid = siteIn(workspace, { url: 'https://bakery.example/' });
  const finding = { siteUid, findingKind: 'crawl', title: 'No heading', detail: 'It has none' };
  upsertCrawlFinding(workspace, { ...finding, severity: 'high', pageUrl: 'https://bakery.example/rye/' });
  upsertCrawlFinding(workspace, { ...finding, severity: 'low', pageUrl: '/rye?utm_source=mail' });
  upsertCrawlFinding(workspace, { ...finding, severity: 'high', pageUrl: 'https://bakery.example/spelt' });
  const order = { siteUid, kind: 'page_refresh', title: '', playbookSlug: '', briefMd: '' } as const;
  const { id } = createWorkOrder(workspace, {
    ...order,
    targetUrls: ['/rye', 'http://www.bakery.example/new'],
  });
  const checks = [
    { name: 'h1Present', passed: false, detail: 'No h1.' },
    { name: 'navPresent', passed: true, detail: 'Found.' },
  ];
  run(
    workspace.db,
    'UPDATE work_orders SET canary_result_json = :canary, url_inspection_json = :inspection WHERE id = :id',
    {
      id,
      canary: JSON.stringify({
        url: 'https://bakery.example/rye',
        passed: false,
        httpStatus: 200,
        checkedAtUtc: '2026-08-03T00:00:00Z',
        checks,
      }),
      inspection: JSON.stringify({
        results: [
          { url: 'https://bakery.example/rye', verdict: 'PASS', coverageState: 'Submitted and indexed' },
          { url: 'https://bakery.example/new', verdict: null, coverageState: null, error: 'Quota used up' },
        ],
      }),
    },
  );
  const queryDay = (date: string, page: string) =>
    replaceDayBundle(gsc, {
      siteUid,
      date,
      dataState: 'final',
      queryPages: { rows: [{ query: 'rye bread', page, clicks: 1, impressions: 10, position: 4 }] },
    });
  queryDay('2026-07-04', 'https://bakery.example/rye');
  queryDay('2026-07-05', 'https://bakery.example/rye');
  queryDay('2026-08-01', 'https://bakery.example/rye/?gclid=1');

  const pages = `
    SELECT page_index, page_url, open_findings, open_high_findings, canary_passed, canary_http_status,
      url_inspection_verdict
    FROM v_work_order_pages ORDER BY page_index`;
  expect(ask(pages).map((page) => Object.values(page))).toEqual([
    [0, 'https://bakery.example/rye', 2, 1, 0, 200, 'PASS'],
    [1, 'http://www.bakery.example/new', 0, 0, null, null, null],
  ]);
  const evidence = `
    SELECT page_index, evidence_kind, item_kind, severity, detail FROM v_work_order_page_evidence
    ORDER BY page_index, evidence_kind, severity`;
  expect(ask(evidence).map((item) => Object.values(item))).toEqual([
    [0, 'canary', 'failed', 'high', 'No h1.'],
    [0, 'finding', 'crawl', 'high', 'It has none'],
    [0, 'finding', 'crawl', 'low', 'It has none'],
    [0, 'url_inspection', 'PASS', 'info', ''],
    [1, 'url_inspection', 'error', 'medium', 'Quota used up'],
  ]);
  expect(ask('SELECT * FROM v_work_order_page_queries')).toMatchObject([
    {
      query_text: 'rye bread',
      clicks: 2,
      days_with_impressions: 2,
      window_start: '2026-07-05',
      window_end: '2026-08-01',
    },
  ]);
});

test('spend keeps the id of a removed site, without its names', () => {
  const { workspace, spend, ask } = stores();
  const siteUid = siteIn(workspace, { slug: 'bakery' });
  for (const spender of [siteUid, 'gone', null]) {
    run(
      spend.db,
      `INSERT INTO dfs_spend_ledger (ts_utc, day_utc, month_utc, site_uid, command, endpoint, estimated_micros, status)
       VALUES ('', '', '', :spender, 'serp', '', 5, 'reserved')`,
      { spender },
    );
  }
  expect(ask('SELECT site_uid, site_slug FROM v_spend_ledger ORDER BY id')).toEqual([
    { site_uid: siteUid, site_slug: 'bakery' },
    { site_uid: 'gone', site_slug: null },
    { site_uid: null, site_slug: null },
  ]);
});
