import { expect, expectTypeOf, test } from 'vitest';
import type { BridgeCall, BridgeHandlers, BridgeInput, BridgeRequest, BridgeResult } from './bridge-types.ts';
import { calls, events } from './contract.ts';

const site = { siteUid: 'site_1' };
const release = { ...site, releaseDate: '2026-12-08', label: 'New menu' };
const place = { ...site, label: 'Shop', centerLat: -31.9, centerLng: 115.8, radiusKm: 1 };
const newSite = { name: 'Bakery', domain: 'a.example', url: 'https://a.example' };
const text = (length: number) => 'x'.repeat(length);
const texts = (count: number, length = 1) => Array<string>(count).fill(text(length));

test('no two tables declare the same call', () => {
  expect(Object.keys(calls)).toHaveLength(192);
});

test('every call refuses a field it does not know', () => {
  const open = Object.entries(calls).filter(([, { input }]) => {
    const issues = input.safeParse({ unheardOf: 1 }).error?.issues ?? [];
    return !issues.some(({ code, path }) => code === 'unrecognized_keys' && path.length === 0);
  });
  expect(open.map(([name]) => name)).toEqual([]);
});

test.each<readonly [BridgeCall, object, object]>([
  ['jobs.list', {}, { recentLimit: 50 }],
  ['jobs.wait', { jobId: 'j' }, { timeoutMs: 25_000 }],
  ['activity.list', {}, { limit: 100 }],
  ['inbox.list', {}, { view: 'open' }],
  ['triage.list', {}, { severity: 'all' }],
  ['portfolio.list', { group: 'prospect' }, {}],
  [
    'sites.create',
    newSite,
    {
      client_group: 'local_client',
      tags: [],
      has_gbp: false,
      has_local_grid: false,
      repo_path: null,
      gsc_property: null,
      ga4_property_id: null,
      country_code: 'aus',
      monthly_budget_micros: 2_000_000,
    },
  ],
  ['sites.update', { ...site, monthly_budget_micros: null, service_terms: [] }, {}],
  ['site.investigation', { ...site, exactPaths: ['/menu'] }, {}],
  [
    'site.saveFact',
    { ...site, factKey: 'k', valueText: 'v' },
    { sourceKind: 'owner_confirmed', sourceRef: null },
  ],
  [
    'site.addProof',
    { ...site, locality: 'Perth', jobDate: '2026', summary: 'Tap' },
    { postcode: '', serviceSlug: '', reviewExcerpt: null },
  ],
  ['facts.delete', { ...site, id: 'f' }, { dryRun: false }],
  [
    'locations.save',
    { ...place, label: ' Shop ', languageCode: ' zh-Hant ' },
    { label: 'Shop', languageCode: 'zh-Hant', gridSize: 5, isSabHiddenAddress: false },
  ],
  [
    'trackedQueries.add',
    { ...site, queries: [' baker '] },
    { queries: ['baker'], kinds: ['serp_google', 'maps_grid'], locationCode: null, locationName: null },
  ],
  ['leads.updateVerdict', { id: 'l', verdict: 'qualified', jobValueCents: null }, {}],
  ['site.timeline', site, { range: '28d' }],
  ['crawl.run', site, { maxPages: 25 }],
  ['releases.create', release, { commitSha: null, affectedPrefixes: [], notes: null }],
  ['releases.scanGit', {}, {}],
  ['annotations.save', { id: 1, siteUid: null }, {}],
  ['holidays.setRegion', { ...site, region: null }, {}],
])('%s fills in only what row %# left out', (name, input, filledIn) => {
  expect(calls[name].input.parse(input)).toStrictEqual({ ...input, ...filledIn });
});

test.each<readonly [BridgeCall, object, string]>([
  ['jobs.list', { recentLimit: 201 }, 'recentLimit'],
  ['jobs.get', { jobId: text(81) }, 'jobId'],
  ['jobs.wait', { jobId: 'j', timeoutMs: 30_001 }, 'timeoutMs'],
  ['preview.open', { url: 'http://127.0.0.1:3000', label: text(121) }, 'label'],
  ['inbox.list', { siteUid: '' }, 'siteUid'],
  ['inbox.list', { limit: 501 }, 'limit'],
  ['inbox.dismiss', { key: text(4_097) }, 'key'],
  ['inbox.snooze', { key: 'k', until: text(65) }, 'until'],
  ['sites.create', { ...newSite, monthly_budget_micros: -1 }, 'monthly_budget_micros'],
  ['sites.update', { ...site, service_area_terms: texts(201) }, 'service_area_terms'],
  ['sites.update', { ...site, service_area_terms: texts(1, 121) }, 'service_area_terms.0'],
  ['sites.update', { ...site, time_zone: text(65) }, 'time_zone'],
  ['sites.matchRepos', { scanDirs: [] }, 'scanDirs'],
  ['sites.delete', { ...site, confirm: '' }, 'confirm'],
  ['site.investigation', { ...site, days: 7, exactPaths: ['/menu'] }, ''],
  ['site.addProof', { ...site, locality: 'Perth', jobDate: '202', summary: 'Tap' }, 'jobDate'],
  ['proof.delete', { ...site, id: text(201) }, 'id'],
  ['facts.saveDecision', { ...site, category: 'c', title: '  ', rationale: 'r' }, 'title'],
  ['locations.save', { ...place, label: ' ' }, 'label'],
  ['locations.save', { ...place, radiusKm: 81 }, 'radiusKm'],
  ['locations.save', { ...place, gridSize: 6 }, 'gridSize'],
  ['locations.save', { ...place, languageCode: 'EN' }, 'languageCode'],
  ['locations.save', { ...place, languageCode: 'en-' }, 'languageCode'],
  ['trackedQueries.add', { ...site, queries: texts(201) }, 'queries'],
  ['trackedQueries.add', { ...site, queries: [' '] }, 'queries.0'],
  ['trackedQueries.delete', { id: 0 }, 'id'],
  ['leads.updateVerdict', { id: 'l', verdict: 'won', jobValueCents: -1 }, 'jobValueCents'],
  ['enquiries.summary', { ...site, days: 367 }, 'days'],
  ['site.timeline', { ...site, range: '7d' }, 'range'],
  ['crawl.run', { ...site, maxPages: 2.5 }, 'maxPages'],
  ['releases.create', { ...release, releaseDate: '8 Dec' }, 'releaseDate'],
  ['releases.signOff', { releaseId: 1, verdict: 'good' }, 'verdict'],
  ['releases.acceptProposal', { proposalKey: 'k', affectedPrefixes: texts(51) }, 'affectedPrefixes'],
  ['releases.acceptProposal', { proposalKey: 'k', affectedPrefixes: texts(1, 301) }, 'affectedPrefixes.0'],
  ['annotations.save', { text: text(401) }, 'text'],
  ['holidays.add', { region: 'WA', year: 2027, csv: text(20_001) }, 'csv'],
  ['holidays.setRegion', { siteUid: '', region: 'NZ' }, 'siteUid,region'],
])('%s refuses the input of row %#', (name, input, fields) => {
  const issues = calls[name].input.safeParse(input).error?.issues ?? [];
  expect(issues.map(({ path }) => path.join('.')).join()).toBe(fields);
});

test('a month is refused in the words people read', () => {
  const { error } = calls['enquiries.summary'].input.safeParse({ ...site, month: '2026-13' });
  expect(error?.issues[0]?.message).toBe('Use YYYY-MM.');
});

const row = {
  site_uid: 'site_1',
  slug: 'bakery',
  name: 'Bakery',
  domain: 'a.example',
  client_group: 'local_client',
  has_repo: false,
  repo_path: null,
  gsc_clicks_28d: 12.5,
  gsc_clicks_prev_28d: null,
  gsc_impressions_28d: null,
  gsc_avg_position_28d: null,
  gsc_daily_sparkline: [1, null],
  ga4_organic_sessions_28d: null,
  ga4_key_events_raw_28d: null,
  home_http_status: 200,
  active_freeze_until: null,
  pending_actions: 0,
  mtd_spend_micros: 0,
  last_run_at: null,
};

test('an answer gains what has a default and loses what no schema names', () => {
  const answer = { rows: [{ ...row, secret: 1 }], availableTags: [], total: 1 };
  expect(calls['portfolio.list'].output.parse(answer)).toStrictEqual({
    rows: [
      {
        ...row,
        tags: [],
        has_gbp: false,
        has_local_grid: false,
        has_lead_receipts: false,
        has_active_freeze: false,
        verified_enquiries_28d: null,
        verified_won_28d: null,
        verified_pending_28d: null,
        verified_lost_28d: null,
        gsc_coverage: null,
      },
    ],
    availableTags: [],
  });
});

const trend = { through: '2026-12-08', clicks: Array(56).fill(null) };
const opportunities = { ...site, quickWins: [], quickWinBasis: null, cannibalisation: [], findings: [] };
const competitors = { ...site, timeZone: 'UTC', total: 0, rankWindowLimited: false, pages: [] };

test.each<readonly [BridgeCall, object, boolean]>([
  ['portfolio.list', { rows: [{ ...row, gsc_property_trend: trend }], availableTags: [] }, true],
  [
    'portfolio.list',
    { rows: [{ ...row, gsc_property_trend: { ...trend, clicks: [1] } }], availableTags: [] },
    false,
  ],
  ['portfolio.list', { rows: [{ ...row, mtd_spend_micros: 0.5 }], availableTags: [] }, false],
  ['site.opportunities', opportunities, true],
  ['site.opportunities', { ...opportunities, findings: null }, false],
  ['site.competitorHistory', competitors, true],
  ['site.competitorHistory', { ...competitors, unheardOf: 1 }, false],
])('an answer to %s fits as row %# says', (name, answer, fits) => {
  expect(calls[name].output.safeParse(answer).success).toBe(fits);
});

test.each([
  [
    { type: 'invalidate', domain: 'runs', ts: 't', unheardOf: 1 },
    { type: 'invalidate', domain: 'runs', ts: 't' },
  ],
  [{ type: 'job', progress: 1.5, ts: 't' }, undefined],
  [{ type: 'invalidate', domain: 'jobs', ts: 't' }, undefined],
  [{ type: 'ping', ts: 't' }, undefined],
  [{ type: 'open', target: text(2_049), ts: 't' }, undefined],
  [{ type: 'open' }, undefined],
])('the event %j reaches the window as %j', (payload, received) => {
  expect(events['daemon.event'].payload.safeParse(payload).data).toEqual(received);
});

test('the types tell what each side writes and reads', () => {
  expectTypeOf<BridgeInput<'jobs.wait'>>().toEqualTypeOf<{ jobId: string; timeoutMs?: number | undefined }>();
  expectTypeOf<BridgeRequest<'jobs.wait'>>().toEqualTypeOf<{ jobId: string; timeoutMs: number }>();
  expectTypeOf<BridgeResult<'preview.close'>>().toEqualTypeOf<{ closed: boolean }>();

  type Handlers = BridgeHandlers<null>;
  expectTypeOf<Omit<Handlers, 'sites.create'>>().not.toExtend<Handlers>();
  expectTypeOf<
    Omit<Handlers, 'jobs.get'> & { 'jobs.get': () => Promise<{ id: number }> }
  >().not.toExtend<Handlers>();
  const handlers = {} as Handlers;
  // @ts-expect-error No call has this name.
  ({ ...handlers, 'sites.creat': handlers['sites.create'] }) satisfies Handlers;
});
