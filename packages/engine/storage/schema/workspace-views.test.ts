import { expect, test } from 'vitest';
import { HOUR_MS } from '#shared/durations.ts';
import { utcDay } from '#shared/stored-time.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { all, get, run } from '../query.ts';
import { upsertCrawlFinding } from '../workspace/crawl-findings.ts';
import type { WorkspaceStore } from '../workspace/workspace-store.ts';

function hoursFromNow(hours: number): string {
  return new Date(Date.now() + hours * HOUR_MS).toISOString();
}

function finding(store: WorkspaceStore, siteUid: string, findingKind: string, more: object = {}): void {
  upsertCrawlFinding(store, {
    siteUid,
    findingKind,
    pageUrl: 'https://bakery.example/',
    severity: 'medium',
    title: 'Title',
    detail: 'Detail',
    ...more,
  });
}

test('a site counts its open work and active freezes, and says null for what it never had', () => {
  const store = workspaceStore();
  const busy = siteIn(store, { slug: 'busy' });
  siteIn(store, { slug: 'quiet' });
  for (const status of ['needs_input', 'draft', 'held_freeze', 'merged']) {
    run(
      store.db,
      `INSERT INTO work_orders (id, site_uid, kind, title, playbook_slug, brief_md, status, created_at, updated_at)
       VALUES (:status, :busy, 'page_refresh', '', '', '', :status, '', '')`,
      { status, busy },
    );
  }
  run(
    store.db,
    `INSERT INTO site_releases (site_uid, release_date, label, freeze_active, post_crawl_read_date)
     VALUES (:busy, '', '', 1, :today), (:busy, '', '', 1, :later), (:busy, '', '', 1, '2026-08-01'),
       (:busy, '', '', 0, '9999-09-01')`,
    { busy, today: utcDay(), later: '9999-08-09' },
  );
  run(
    store.db,
    `INSERT INTO collection_runs (site_uid, run_kind, started_at, status)
     VALUES (:busy, 'canary', '2026-07-02', 'ok'), (:busy, 'canary', '2026-07-01', 'ok')`,
    { busy },
  );
  finding(store, busy, 'health', { severity: 'high' });
  finding(store, busy, 'health');
  const sites = all(
    store.db,
    `SELECT slug, last_run_at, active_freeze_count, active_freeze_until, open_work_orders, open_high_findings
     FROM v_sites ORDER BY slug`,
  );
  expect(sites.map((site) => Object.values(site as object))).toEqual([
    ['busy', '2026-07-02', 2, '9999-08-09', 2, 1],
    ['quiet', null, 0, null, 0, 0],
  ]);
  const releases = all<{ freeze_active: number }>(
    store.db,
    'SELECT freeze_active FROM v_releases ORDER BY id',
  );
  expect(releases.map((release) => release.freeze_active)).toEqual([1, 1, 0, 0]);
});

test.each<[what: string, kind: string, decision: object, hidden: boolean]>([
  ['dismissed', 'health', {}, true],
  ['dismissed while another occurrence', 'health', { occurrence: 'earlier' }, false],
  ['dismissed while less severe', 'health', { severity: 'info' }, false],
  ['dismissed while more severe', 'health', { severity: 'high' }, true],
  ['dismissed, but the site does not answer', 'site_unreachable', { occurrence: 'May' }, false],
  ['snoozed for an hour', 'site_unreachable', { occurrence: 'May', snoozed_until: hoursFromNow(1) }, true],
  ['snoozed until an hour ago', 'health', { snoozed_until: hoursFromNow(-1) }, false],
  ['snoozed until no readable time', 'health', { snoozed_until: 'some day' }, false],
  ['dismissed on as many pages', 'crawl', { occurrence: '2' }, true],
  ['dismissed on more pages', 'crawl', { occurrence: '10' }, true],
  ['dismissed on fewer pages', 'crawl', { occurrence: '1' }, false],
  ['dismissed on unknown pages', 'crawl', {}, false],
])('an entry %s', (_, kind, decision, hidden) => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const evidence = { firstSeenAt: 'May', rule: 'title' };
  finding(store, siteUid, kind, { evidence });
  finding(store, siteUid, 'crawl', { evidence, pageUrl: 'https://bakery.example/other', severity: 'info' });
  const inbox = `SELECT triage_id FROM v_triage_inbox WHERE triage_id LIKE '%:' || :kind || '%'`;
  const { triage_id } = get<{ triage_id: string }>(store.db, inbox, { kind })!;
  run(
    store.db,
    `INSERT INTO inbox_decisions (entry_key, kind, decision, snoozed_until, severity, occurrence, decided_at)
     VALUES (:triage_id, '', iif(:snoozed_until IS NULL, 'dismissed', 'snoozed'), :snoozed_until, :severity,
       :occurrence, '')`,
    { triage_id, snoozed_until: null, severity: 'medium', occurrence: null, ...decision },
  );
  expect(get(store.db, inbox, { kind }) === null).toBe(hidden);
});

test('a quick win says null for what was not estimated, and 0 only for not frozen', () => {
  const store = workspaceStore();
  finding(store, siteIn(store), 'quick_win', { evidence: { query: 'rye', clicks: 0 } });
  expect(get(store.db, 'SELECT * FROM v_quick_wins')).toMatchObject({
    query_text: 'rye',
    clicks: 0,
    impressions: null,
    est_monthly_clicks_gain_high: null,
    is_frozen: 0,
  });
});

test('a fact is expired from its instant on, in whichever form that is stored', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const expiries = {
    'a second ago': hoursFromNow(-1 / 3600),
    'in a minute': hoursFromNow(1 / 60),
    never: null,
    today: hoursFromNow(0).slice(0, 10),
    tomorrow: hoursFromNow(24).slice(0, 10),
  };
  for (const [key, expiresAt] of Object.entries(expiries)) {
    run(
      store.db,
      `INSERT INTO verified_facts (id, site_uid, fact_key, value_json, source_kind, verified_at, expires_at)
       VALUES (:key, :siteUid, :key, '1', 'owner_confirmed', '', :expiresAt)`,
      { key, siteUid, expiresAt },
    );
  }
  const expired = all<{ id: string }>(store.db, 'SELECT id FROM v_facts WHERE is_expired = 1 ORDER BY id');
  expect(expired.map(({ id }) => id)).toEqual(['a second ago', 'today']);
});

test.each([
  ['123', ['properties/123']],
  [' properties/123 ', ['properties/123']],
  [null, []],
])('the GA4 days of a site whose property is %j', (ga4_property_id, expected) => {
  const store = workspaceStore();
  const siteUid = siteIn(store, { ga4_property_id });
  run(
    store.db,
    `INSERT INTO ga4_daily (site_uid, property_id, date, reported, gbp_sessions_status, collected_at)
     VALUES (:siteUid, 'properties/123', '2026-08-01', 0, 'measured', ''),
       (:siteUid, 'properties/1234', '2026-08-01', 0, 'measured', '')`,
    { siteUid },
  );
  const days = all<{ property_id: string }>(store.db, 'SELECT property_id FROM v_ga4_daily');
  expect(days.map((day) => day.property_id)).toEqual(expected);
});
