/*
 * Checks the bridge contract as a whole: that the tables of calls and the contract name the same
 * calls, that inputs are strict, and that answers and events are cut down to what their schemas
 * name. The broad tests walk over all the calls, so a new call is covered without a new row, and
 * they collect the names of offenders so that a failure shows which ones to look at. Sample
 * answers such as `row` and `price` are valid as they stand, and the table rows change one part at
 * a time. The last test concerns types and matters to the type checker.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, expectTypeOf, test } from 'vitest';
import { z } from 'zod';
import { ALL_ALERT_KINDS_ON } from '#shared/alert-kinds.ts';
import type { BridgeCall, BridgeHandlers, BridgeInput, BridgeRequest, BridgeResult } from './bridge-types.ts';
import { calls, events } from './contract.ts';

const site = { siteUid: 'site_1' };

test('every table of calls is part of the contract, and no two declare the same call', async () => {
  // Reads the folder and not a fixed list, so a new file of calls that nobody added to the
  // contract makes the test fail.
  const files = readdirSync(join(import.meta.dirname, 'calls'));
  const modules = await Promise.all(
    files.map((file): Promise<object> => import(`./calls/${file.replace('.ts', '')}.ts`)),
  );
  // Only exports whose name ends in 'Calls' count as tables. Schemas and types exported beside
  // them are passed over, so a table under another kind of name would be missed.
  const tables = modules.flatMap((module) =>
    Object.entries(module).flatMap(([name, table]) => (name.endsWith('Calls') ? [Object.keys(table)] : [])),
  );
  // Duplicates are kept on the left. A call declared in two tables appears there twice, while the
  // contract object can hold its key just once, so the lists differ. Both are sorted because files
  // and contract follow different orders.
  expect(tables.flat().toSorted()).toEqual(Object.keys(calls).toSorted());
});

test('every call refuses a field it does not know', () => {
  // Sends nothing but an unknown field, so missing required fields raise issues too and a refusal
  // alone proves nothing. What counts is an unknown-key issue with an empty path, which means that
  // the input itself is strict and not merely an object inside it.
  const open = Object.entries(calls).filter(([, { input }]) => {
    const issues = input.safeParse({ unheardOf: 1 }).error?.issues ?? [];
    return !issues.some(({ code, path }) => code === 'unrecognized_keys' && path.length === 0);
  });
  expect(open.map(([name]) => name)).toEqual([]);
});

/**
 * Leaves out the fields that have defaults, and shows that figures may be null, even single days
 * of the sparkline.
 */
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

// `secret` sits in a row and `total` beside the rows, so stripping is checked on both levels. Of
// the fields left out, `tags` becomes an empty list, the flags become false and the figures null.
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

// `price` is declared further down. That works because the test's callback runs after the whole
// module has been evaluated; the rows of a `test.each` table are built at once and have to stand
// below the constants they use.
test('a price without anything to confirm says so', () => {
  expect(calls['runs.dfs'].output.parse(price)).toStrictEqual({ ...price, preview: null });
});

// Stripping is the rule for answers, and this list holds the exceptions. A call whose answer
// becomes strict, or stops being so, has to be added or removed here.
test('only what the service answers word for word refuses fields it does not know', () => {
  const closed = Object.entries(calls).filter(([, { output }]) => {
    // The input side is needed to tell the two kinds apart. For the output side Zod writes
    // `additionalProperties: false` for stripping objects as well, since their unknown keys are
    // gone by then.
    const schema = z.toJSONSchema(output, { io: 'input' });
    // Searching the text finds a strict object at any depth, so an open answer with one strict
    // part is listed too.
    return JSON.stringify(schema).includes('"additionalProperties":false');
  });
  // Not sorted: the names stand in the order of the contract, so moving a table there changes this
  // list.
  expect(closed.map(([name]) => name)).toEqual([
    'briefing.weekly',
    'briefing.daily',
    'site.rivalMonitor',
    'site.history',
    'site.watches',
    'site.watchSave',
    'site.watchRemove',
    'site.experiments',
    'site.experimentSave',
    'site.opportunityReview',
    'site.investigation',
    'site.pageChanges',
    'site.competitorHistory',
    'site.organicTraffic',
    'site.opportunities',
    'workOrders.confirmDeployment',
    'site.verificationTrail',
    'site.weeklyDigest',
    'site.setWeeklyDigest',
    'site.revealWeeklyDigest',
  ]);
});

/**
 * Has 56 entries, all of them null, and is accepted. The row that cuts `clicks` to one entry is
 * refused, so the length is part of the schema.
 */
const trend = { through: '2026-12-08', clicks: Array(56).fill(null) };
/**
 * Empty lists are a valid answer, but null in place of the `findings` list is not.
 */
const opportunities = { ...site, quickWins: [], quickWinBasis: null, cannibalisation: [], findings: [] };
const competitors = { ...site, timeZone: 'UTC', total: 0, rankWindowLimited: false, pages: [] };
/**
 * An estimate over the cap is still a valid answer. What remains may be zero or negative (−1
 * here), while a negative `estimatedMicros` is refused.
 */
const price = {
  dryRun: true,
  command: 'keywords',
  job: null,
  estimatedMicros: 75_000,
  cacheHits: 0,
  cacheMisses: 1,
  dailyRemainingMicros: 0,
  monthlyRemainingMicros: -1,
  allowed: false,
  reason: 'Exceeds daily workspace spend cap.',
};
/**
 * The figures agree with each other: 75_000 is under the run cap of 100_000, but 100_000 of the
 * day's 100_000 are spent, so 0 remain and `exceeds` names only 'daily'.
 */
const preview = {
  previewId: 'p',
  method: 'runs.dfs',
  siteUid: null,
  payload: { kind: 'keywords', keywords: ['baker'], locationCode: 2036, languageCode: 'en' },
  estimatedMicros: 75_000,
  createdAt: 't',
  expiresAt: 't',
  caps: {
    runCapMicros: 100_000,
    dailyCapMicros: 100_000,
    dailySpentMicros: 100_000,
    dailyRemainingMicros: 0,
    siteMonthlyCapMicros: null,
    siteMonthSpentMicros: null,
    siteMonthlyRemainingMicros: null,
    exceeds: ['daily'],
  },
};
/**
 * Varies only the alert kinds. An answer has to carry the full set, so `{ dead_url: true }` alone
 * is refused here, although saving settings accepts a single kind.
 */
const notifications = (kinds: object) => ({
  settings: {
    desktop: { enabled: true },
    kinds,
    quietHours: { enabled: false, start: '22:00', end: '07:00' },
    rateLimitPerHour: 6,
    digest: { enabled: true, time: '08:00' },
    timeZone: 'Australia/Perth',
    webhook: { enabled: false, url: null, hasSecret: false },
  },
  notifier: 'available',
  webhookSecret: null,
});

// Valid answers stand next to near copies that fail, so that a refusal can be put down to the
// changed field. The half micros show that amounts must be whole numbers.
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
  ['runs.dfs', { ...price, preview }, true],
  ['runs.dfs', { ...price, preview: { ...preview, estimatedMicros: 0.5 } }, false],
  ['runs.dfs', { ...price, estimatedMicros: -1 }, false],
  ['alerts.settings', notifications(ALL_ALERT_KINDS_ON), true],
  ['alerts.settings', notifications({ dead_url: true }), false],
  ['mcp.testConnection', { state: 'unverified', endpoint: null }, true],
  ['mcp.testConnection', { state: 'verified', endpoint: 'http://127.0.0.1:43287/mcp' }, false],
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
  [{ type: 'open', target: 'x'.repeat(2_049), ts: 't' }, undefined],
  [{ type: 'open' }, undefined],
])('the event %j reaches the window as %j', (payload, received) => {
  // `data` is undefined when parsing fails, so one comparison covers both outcomes: a known event
  // arrives without its unknown field, and a bad one doesn't arrive at all.
  expect(events['daemon.event'].payload.safeParse(payload).data).toEqual(received);
});

test('the types tell what each side writes and reads', () => {
  // The caller's side: a field with a default may be left out.
  expectTypeOf<BridgeInput<'jobs.wait'>>().toEqualTypeOf<{ jobId: string; timeoutMs?: number | undefined }>();
  // The handler's side, after parsing: the default has been filled in, so `timeoutMs` is there for
  // certain.
  expectTypeOf<BridgeRequest<'jobs.wait'>>().toEqualTypeOf<{ jobId: string; timeoutMs: number }>();
  expectTypeOf<BridgeResult<'preview.close'>>().toEqualTypeOf<{ closed: boolean }>();

  // A set of handlers that lacks one call must not pass for a complete one.
  expectTypeOf<Omit<BridgeHandlers, 'sites.create'>>().not.toExtend<BridgeHandlers>();
  // A handler under the right name but with the wrong result must be refused as well.
  expectTypeOf<
    Omit<BridgeHandlers, 'jobs.get'> & { 'jobs.get': () => Promise<{ id: number }> }
  >().not.toExtend<BridgeHandlers>();
  // An empty object that only claims the type, which is enough because no handler is called. The
  // line marked as an expected error works the other way round: type checking fails if the
  // misspelt name is ever accepted.
  const handlers = {} as BridgeHandlers;
  // @ts-expect-error No call has this name.
  ({ ...handlers, 'sites.creat': handlers['sites.create'] }) satisfies BridgeHandlers;
});
