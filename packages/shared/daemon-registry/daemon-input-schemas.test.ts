/*
 * Runs the table of input schemas against sample inputs, looking each schema up by method name.
 * Three tables of rows cover inputs that must pass unchanged, inputs that must be refused, and
 * refusals whose message matters. Many rows sit on either side of a limit, so the accepted and
 * refused tables are best changed together. A last test compares the inferred input types, which
 * is the type checker's work and not done at run time.
 */
import { expect, expectTypeOf, test } from 'vitest';
import { daemonInputSchemas } from './daemon-input-schemas.ts';
import type { DaemonInput, DaemonMethod } from './daemon-method.ts';

/**
 * Spread into rows that need a site. On its own it is enough for 'verification.set' but too little
 * for 'geoGrid.run'.
 */
const site = { siteUid: 'site_1' };
/**
 * Used in both tables with only the scope added, so the accepted row shows that the rest of the
 * order is valid and the refused rows fail on their scope.
 */
const order = { kind: 'page_refresh', title: 'Refresh', targetUrls: [] };
const claim = { id: 'wo_1', action: 'claim' };
/**
 * The patch is typed as a bare object so that malformed settings still compile. The const
 * assertion keeps the pair a tuple, as the row type demands.
 */
const settings = (patch: object) => ['alerts.saveSettings', patch] as const;
/**
 * Builds lists to test limits on count and length: texts(50, 200) is 50 strings of 200 characters,
 * and texts(1, 201) is a single string one character longer.
 */
const texts = (count: number, length = 1) => Array<string>(count).fill('x'.repeat(length));
const text = (length: number) => 'x'.repeat(length);

// Null, empty and missing are different cases here: a null scope and an empty scope both pass,
// while the next table refuses a scope that is left out.
test.each<readonly [DaemonMethod, unknown]>([
  ['sites.get', {}],
  ['sites.update', { ...site, timeZone: text(64), monthlyBudgetMicros: 0 }],
  ['sites.update', { ...site, timeZone: null }],
  ['site.timeline', { siteUid: '' }],
  ['site.searchChanges', { ...site, days: 7 }],
  ['facts.upsert', { ...site, factKey: 'abn', value: null, sourceKind: 'owner_confirmed' }],
  ['jobs.list', { state: 'failed' }],
  ['jobs.list', { state: ['failed', 'interrupted'] }],
  ['import.legacy', { seoRoot: '/seo', siteGroups: { bakery: 'local_client' } }],
  ['workOrders.create', { ...order, scope: texts(50, 200) }],
  ['workOrders.claim', { ...claim, leaseHours: 0.5 }],
  ['workOrders.wait', { id: 'wo_1', timeoutMs: 0 }],
  ['workOrders.setScope', { id: 'wo_1', scope: null }],
  ['workOrders.setScope', { id: 'wo_1', scope: [] }],
  ['urlInspection.run', { ...site, urls: [], scheduleInHours: 1.5 }],
  ['leads.updateVerdict', { id: 'lead_1', verdict: 'qualified', jobValueCents: null }],
  ['reports.saveBranding', { siteUid: null, branding: null, expectedRevision: 'a1'.repeat(32) }],
  ['reports.saveNote', { ...site, month: '2026-01', note: '' }],
  ['verification.set', site],
  ['holidays.setRegion', { ...site, region: null }],
  settings({}),
  settings({ kinds: { dead_url: false }, quietHours: { start: '00:00', end: '23:59' } }),
])('%s takes the input of row %#', (method, value) => {
  // Comparing the data as well shows that parsing hands back what was sent: a single job state
  // stays a string and is not turned into a list, and no default is filled in.
  expect(daemonInputSchemas[method].safeParse(value)).toEqual({ success: true, data: value });
});

// Keep each row valid but for one fault, such as 65 characters where 64 pass, or 6 days where 7
// pass.
test.each<readonly [DaemonMethod, unknown]>([
  ['sites.purgePlan', { ...site, slug: 'bakery' }],
  ['sites.update', { ...site, timeZone: text(65) }],
  ['inbox.dismiss', { key: '' }],
  ['inbox.dismiss', { key: text(4_097) }],
  ['inbox.snooze', { key: 'x', until: text(65) }],
  ['site.searchChanges', { ...site, days: 6 }],
  ['site.searchChanges', { ...site, limit: 11 }],
  ['facts.upsert', { ...site, factKey: 'abn', sourceKind: 'owner_confirmed' }],
  ['auth.googleSignIn.begin', { timeoutMs: 999 }],
  ['auth.googleSignIn.begin', { loopbackPort: 1_023 }],
  ['mcp.tokens.create', { name: 'Agent', grants: ['owner'] }],
  ['import.legacy', { seoRoot: '/seo', overwriteSiteUids: texts(501) }],
  ['import.legacy', { seoRoot: '/seo', siteGroups: { '': 'local_client' } }],
  ['prospect.promote', { ...site, clientGroup: 'prospect' }],
  ['trackedQueries.add', { ...site, queries: [] }],
  ['trackedQueries.add', { ...site, queries: texts(201) }],
  ['trackedQueries.add', { ...site, queries: ['baker'], kinds: [] }],
  ['geoGrid.run', site],
  ['paid.confirm', { previewId: text(101) }],
  ['workOrders.create', { ...order, scope: texts(51) }],
  ['workOrders.create', { ...order, scope: texts(1, 201) }],
  ['workOrders.claim', { ...claim, leaseHours: 0 }],
  ['workOrders.setScope', { id: 'wo_1' }],
  ['urlInspection.run', { ...site, urls: [], scheduleInHours: -1 }],
  ['leads.updateVerdict', { id: 'lead_1', verdict: 'won', jobValueCents: 12.5 }],
  ['reports.saveBranding', {}],
  ['reports.saveBranding', { siteUid: '', branding: null }],
  ['reports.saveBranding', { branding: null, expectedRevision: 'A1'.repeat(32) }],
  ['reports.exportMonth', { month: '2026-01', sites: texts(501) }],
  ['enquiries.summary', { days: 367 }],
  ['verification.set', { ...site, timeoutMs: 0 }],
  ['facts.save', { mode: 'decision', status: 'active' }],
  ['alerts.list', { limit: 1_001 }],
  ['annotations.delete', { id: 0 }],
  ['holidays.setRegion', { ...site, region: 'nsw' }],
  ['holidays.add', { region: 'NSW', year: 2027, csv: text(20_001) }],
  ['facts.delete', { ...site, id: text(201) }],
  ['pagespeed.saveApiKey', { apiKey: text(513) }],
  ['spend.clearEstimate', { ledgerId: 0 }],
  settings({ rateLimitPerHour: 61 }),
  settings({ kinds: { dead_urls: true } }),
  settings({ webhook: { url: text(2_049) } }),
])('%s refuses the input of row %#', (method, value) => {
  // Only the refusal is compared, not its cause, so a second fault in a row would hide a rule that
  // had stopped working.
  expect(daemonInputSchemas[method].safeParse(value).success).toBe(false);
});

test.each<[method: DaemonMethod, value: unknown, message: string]>([
  ['alerts.saveSettings', { digest: { time: '24:00' } }, 'a 24-hour time such as 07:30'],
  ['alerts.saveSettings', { digest: { time: '7:30' } }, 'a 24-hour time such as 07:30'],
  ['reports.exportMonth', { month: '2026-13' }, 'Use YYYY-MM.'],
  ['reports.exportMonth', { month: '2026-1' }, 'Use YYYY-MM.'],
])('%s says what is wrong with %j', (method, value, message) => {
  // An array given to toMatchObject must match in length, so exactly one issue is expected. If the
  // input were accepted, the error would be undefined and the match would fail.
  expect(daemonInputSchemas[method].safeParse(value).error?.issues).toMatchObject([{ message }]);
});

test('types follow from the schemas', () => {
  // A method without input infers undefined, not an empty object.
  expectTypeOf<DaemonInput<'daemon.ping'>>().toEqualTypeOf<undefined>();
  expectTypeOf<DaemonInput<'sites.get'>>().toEqualTypeOf<{ siteUid?: string; slug?: string }>();
  // Here the whole input may be left out, whereas 'sites.get' above needs an object, even if it is
  // empty.
  expectTypeOf<DaemonInput<'sites.health'>>().toEqualTypeOf<{ siteUid?: string } | undefined>();
});
