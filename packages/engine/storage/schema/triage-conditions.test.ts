/*
 * Runs the SQL that triageConditionsSql builds against a workspace database and compares chosen
 * columns as joined text. The tests put rows in through upsertCrawlFinding or a plain insert, then
 * read them back through one helper that fixes the day at 2026-08-05. They cover findings by kind,
 * crawl problems grouped by rule, releases, work orders and expiring facts. The facts differ in
 * their clock: their expiries are set from the real time, not from the fixed day.
 */
import type { DatabaseSync, SQLInputValue } from 'node:sqlite';
import { expect, test } from 'vitest';
import { HOUR_MS } from '#shared/durations.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { all, run } from '../query.ts';
import { upsertCrawlFinding } from '../workspace/crawl-findings.ts';
import { triageConditionsSql } from './triage-conditions.ts';

const PAGE = 'https://bakery.example/bread';

/**
 * The day goes in as an SQL expression, hence the quotes inside the string. Joining turns null
 * into an empty string, so an empty place in an expected line can stand for either. Ordering by
 * triage_id keeps the lists stable.
 */
function conditions(db: DatabaseSync, columns: string): unknown[] {
  return all(db, `SELECT ${columns} FROM (${triageConditionsSql("'2026-08-05'")}) ORDER BY triage_id`).map(
    (row) => Object.values(row as object).join(' | '),
  );
}

function insert(db: DatabaseSync, table: string, row: Record<string, SQLInputValue>): void {
  // Table and column names go into the statement as text, while the values are bound by name. A
  // column missing from the row takes the table's default.
  const names = Object.keys(row);
  run(db, `INSERT INTO ${table} (${names.join()}) VALUES (${names.map((name) => `:${name}`).join()})`, row);
}

// The expected text is what follows the finding, site and kind prefix, so it starts with the rest
// of the id. Cases with empty or null evidence pin the fallbacks: site_settings uses the page,
// quick_win keeps an empty query before the page, and health becomes http_error. An unknown kind
// ends up as site_regression.
test.each<[kind: string, evidence: Record<string, unknown>, expected: string]>([
  ['site_unreachable', {}, ' | site_unreachable | Check Site | 2026-08-01T00:00:00Z | check:answering'],
  ['site_unreachable', { firstSeenAt: 'May' }, ' | site_unreachable | Check Site | May | check:answering'],
  ['site_settings', { setting: 'ga4' }, ':ga4 | site_settings | Fix Setting |  | setting:ga4'],
  ['site_settings', {}, `:${PAGE} | site_settings | Fix Setting |  | setting:`],
  [
    'gsc_coverage',
    { kind: 'gap', sourceId: 7 },
    ':gap:7 | gsc_coverage | Review Coverage |  | check:search_console',
  ],
  ['gsc_coverage', {}, ':: | gsc_coverage | Review Coverage |  | check:search_console'],
  ['quick_win', { query: 'rye' }, `:rye@${PAGE} | quick_win | Open Quick Win |  | quick-win:rye@${PAGE}`],
  ['quick_win', { query: null }, `:@${PAGE} | quick_win | Open Quick Win |  | quick-win:@${PAGE}`],
  ['cannibalisation', { query: 'rye' }, `:rye | cannibalisation | Inspect Pages |  | page:${PAGE}`],
  ['cannibalisation', {}, `:@${PAGE} | cannibalisation | Inspect Pages |  | page:${PAGE}`],
  ['link_starvation', {}, `@${PAGE} | link_starvation | Inspect Page |  | page:${PAGE}`],
  ['url_inspection', {}, `@${PAGE} | index_problem | Inspect Page |  | page:${PAGE}`],
  ['competitor_diff', {}, `@${PAGE} | competitor_change | Inspect Change |  | page:${PAGE}`],
  ['health', { metaRobots: 'noindex' }, `:noindex | site_regression | Inspect Finding |  | page:${PAGE}`],
  ['health', {}, `:http_error | site_regression | Inspect Finding |  | page:${PAGE}`],
  ['anything_else', {}, `@${PAGE} | site_regression | Inspect Finding |  | page:${PAGE}`],
])('a %s finding with %j', (findingKind, evidence, expected) => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const finding = { siteUid, findingKind, evidence, pageUrl: PAGE, title: 'Title', detail: 'Detail' };
  upsertCrawlFinding(store, { ...finding, severity: 'medium', detectedAt: '2026-08-01T00:00:00Z' });
  // The same finding again, with a lower severity and no time of its own. One entry is still
  // expected, and for site_unreachable without firstSeenAt its occurrence remains the time given
  // in the first call.
  upsertCrawlFinding(store, { ...finding, severity: 'low' });
  expect(conditions(store.db, 'triage_id, kind, action_label, occurrence, focus')).toEqual([
    `finding:${siteUid}:${findingKind}${expected}`,
  ]);
});

test('one crawl problem is one entry, however many pages have it', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const found = (page: string, severity: 'high' | 'medium' | 'info', title: string, rule?: string) =>
    upsertCrawlFinding(store, {
      siteUid,
      findingKind: 'crawl',
      pageUrl: `https://bakery.example/${page}`,
      severity,
      title,
      detail: 'Detail',
      evidence: { rule },
    });
  // The rule in the evidence wins over the bracketed prefix, so this falls under title and not
  // under ignored.
  found('a', 'info', '[ignored] No title', 'title');
  found('a', 'medium', 'No title', 'title');
  found('b', 'info', 'No title', 'title');
  // A rule with nothing above info gets no entry, yet the info finding on page b still counts
  // towards the two pages of title.
  found('a', 'info', 'Only informs', 'hint');
  // Without a rule, the text in the brackets names the problem. Empty or unclosed brackets, as in
  // the next two, fall together into other.
  found('a', 'high', '[h1] Two headings');
  found('a', 'medium', '[] Empty');
  found('b', 'medium', '[never closed');
  expect(conditions(store.db, 'focus, severity, occurrence, title')).toEqual([
    'crawl:h1 | high | 1 | Site crawl: one problem on 1 page',
    'crawl:other | medium | 2 | Site crawl: one problem on 2 pages',
    'crawl:title | medium | 2 | Site crawl: one problem on 2 pages',
  ]);
});

test('releases are listed from their ready day until judged, and for as long as they freeze routes', () => {
  const store = workspaceStore();
  const site_uid = siteIn(store);
  const release = { site_uid, release_date: '2026-07-01', post_crawl_read_date: '2026-08-09' };
  insert(store.db, 'site_releases', {
    ...release,
    id: 1,
    label: 'Menu',
    verdict_ready_date: '2026-08-05',
    freeze_active: 1,
    affected_prefixes_json: '["/menu"]',
  });
  // Ready one day after the fixed day, so not listed yet, while release 1 is ready on the day
  // itself and is.
  insert(store.db, 'site_releases', { ...release, id: 2, label: 'Soon', verdict_ready_date: '2026-08-06' });
  insert(store.db, 'site_releases', {
    ...release,
    id: 3,
    label: 'Judged',
    verdict_ready_date: '2026-08-01',
    verdict: 'worked',
  });
  // Release 1 gives two entries with different due dates: the freeze takes post_crawl_read_date,
  // the verdict its own ready date.
  expect(conditions(store.db, 'triage_id, severity, title, detail, due_date, focus')).toEqual([
    'freeze:1 | info | Route freeze active: Menu | Frozen prefixes: ["/menu"] | 2026-08-09 | release:1',
    'verdict:1 | high | Read-back verdict ready: Menu | ' +
      'Release from 2026-07-01 could be read back from 2026-08-05 | 2026-08-05 | release:1',
  ]);
});

test('Work Orders are listed while they wait for the owner', () => {
  const store = workspaceStore();
  const site_uid = siteIn(store);
  // The status doubles as the id, so the expected ids show which statuses are listed: claimed and
  // merged are absent.
  for (const status of ['claimed', 'submitted', 'needs_input', 'merged']) {
    insert(store.db, 'work_orders', {
      id: status,
      site_uid,
      kind: 'page_refresh',
      title: 'Bread',
      playbook_slug: 'refresh',
      priority_score: 7,
      brief_md: '',
      status,
      created_at: '',
      updated_at: '',
    });
  }
  // The occurrence repeats the status, so it changes when the order moves to another one.
  expect(conditions(store.db, 'triage_id, severity, title, detail, occurrence, focus')).toEqual([
    'wo:needs_input | high | Work Order (needs_input): Bread | Playbook refresh · priority 7' +
      ' | needs_input | work-order:needs_input',
    'wo:submitted | medium | Work Order (submitted): Bread | Playbook refresh · priority 7' +
      ' | submitted | work-order:submitted',
  ]);
});

test('facts are listed from 30 days before they expire, to the hour', () => {
  const store = workspaceStore();
  const site_uid = siteIn(store);
  const inHours = (hours: number) => new Date(Date.now() + hours * HOUR_MS).toISOString();
  // Thirty days are 720 hours: licence expires in 719 and is listed, phone in 721 and is not. The
  // hour to spare keeps the result steady while the test runs. A fact that expired a year ago is
  // still listed, and one without an expiry is not.
  const expiries = {
    abn: inHours(-365 * 24),
    licence: inHours(30 * 24 - 1),
    phone: inHours(30 * 24 + 1),
    name: null,
  };
  for (const [fact_key, expires_at] of Object.entries(expiries)) {
    insert(store.db, 'verified_facts', {
      id: fact_key,
      site_uid,
      fact_key,
      value_json: '1',
      source_kind: 'owner_confirmed',
      verified_at: '',
      expires_at,
    });
  }
  expect(conditions(store.db, 'triage_id, occurrence')).toEqual([
    `fact:${site_uid}:abn | ${expiries.abn}`,
    `fact:${site_uid}:licence | ${expiries.licence}`,
  ]);
});
