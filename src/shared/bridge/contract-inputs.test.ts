/*
 * Checks the input side of the bridge contract, with tables of example requests for many calls.
 * The first table parses valid requests and compares them with what was sent plus the defaults,
 * the second names the fields that a refusal points at, and the third pins the wording that people
 * read. Rows spread a small valid fixture and then add or override fields, so a refusal comes from
 * the fields that the row changes. The last test compares the size guard in front of a call with
 * the call's own schema.
 */
import { expect, test } from 'vitest';
import { ipcInput } from '#shared/ipc-input.ts';
import type { BridgeCall } from './bridge-types.ts';
import { calls } from './contract.ts';

/**
 * The smallest input for calls that need a site and nothing more. The other fixtures for a site's
 * calls spread it.
 */
const site = { siteUid: 'site_1' };
/**
 * Complete but for the optional fields, so the first table can show that the commit and notes
 * become null and the prefixes an empty list.
 */
const release = { ...site, releaseDate: '2026-12-08', label: 'New menu' };
/**
 * Leaves out the grid size, which is then filled in as 5. Later keys win in a spread, so a row
 * such as `{ ...place, radiusKm: 81 }` breaks the radius alone.
 */
const place = { ...site, label: 'Shop', centerLat: -31.9, centerLng: 115.8, radiusKm: 1 };
/**
 * Has no group, tags or country, which is how the first table gets to see each of their defaults.
 */
const newSite = { name: 'Bakery', domain: 'a.example', url: 'https://a.example' };
/**
 * Its kind, title and one page are all that creating an order needs beside the site.
 */
const order = { ...site, kind: 'page_refresh', title: 'Refresh', targetUrls: ['/menu'] };
/**
 * Names no site, because a prospect is audited by address. The centre is left out too, and rows
 * add it to try the edges: latitude 90 passes and 90.1 doesn't.
 */
const audit = { url: 'a.example', trade: 'Baker', locality: 'Perth' };
/**
 * Has no citations, so parsing must add an empty list.
 */
const answer = { ...site, engine: 'claude', prompt: 'Best baker?', answerText: 'Them.' };
/**
 * Without logo and colour, which rows add: empty strings are accepted for both and come back as
 * they are.
 */
const branding = { enabled: true, agencyName: 'Agency' };
/**
 * Spread only into a refused row, which overrides the name and the kind. The `config` stays as it
 * is and must raise no issue of its own.
 */
const target = { name: 'Bucket', kind: 'sftp', config: { host: 'a.example' } };
/**
 * Leaves out `firstSiteUid`, so that one row can add a valid one and another an invalid one. The
 * steps needn't be complete: one finished step is enough.
 */
const progress = {
  version: 1,
  status: 'in_progress',
  currentStep: 'site',
  steps: { welcome: 'done' },
  origin: 'fresh_install',
  startedAt: 't',
  updatedAt: 't',
};
/**
 * In capitals on purpose: it has to be accepted and come back unchanged, not in small letters.
 */
const siteUid = '0190A7C2-1F4B-7D3A-8C55-0242AC120002';
/**
 * Makes a value of an exact length, mostly one character past a limit, such as 81 where 80 are
 * allowed.
 */
const text = (length: number) => 'x'.repeat(length);
/**
 * Tries the two limits of a list apart: `texts(201)` has too many entries of a fitting length, and
 * `texts(1, 121)` has a single entry that is too long.
 */
const texts = (count: number, length = 1) => Array<string>(count).fill(text(length));

// The third column holds what parsing adds or alters, so `{}` means that the input comes back as
// it was. An altered field is given whole: ' Shop ' becomes 'Shop', and the directory row repeats
// its list without the unknown field. The 'runs.dfs' row has 200 characters between two spaces,
// which fits only if the spaces are cut off before the length is checked.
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
  ['workOrders.create', order, { forceOverrideFreeze: false, status: 'ready' }],
  ['workOrders.bundlePr', { ...site, workOrderIds: ['wo_1'] }, { dryRun: true }],
  ['workOrders.setScope', { id: 'wo_1', scope: null }, {}],
  ['canary.verify', { ...site, url: 'https://a.example' }, { scheduleUrlInspection72h: true }],
  ['verification.set', { ...site, timeoutMs: 10_000, scripts: ['build:prod'], ciRepo: 'a/b.c' }, {}],
  ['alerts.list', {}, { state: 'all' }],
  ['alerts.saveSettings', { kinds: { dead_url: false }, webhook: { url: null } }, {}],
  ['alerts.saveSettings', { quietHours: { start: '00:00', end: '23:59' } }, {}],
  ['runs.gscBackfill', site, { months: 16 }],
  [
    'runs.dfs',
    { command: 'serp_aio', query: ` ${text(200)} ` },
    { query: text(200), mode: 'queued', dryRun: true },
  ],
  [
    'prospect.audit',
    { ...audit, centerLat: 90, centerLng: -180 },
    { mode: 'queued', dryRun: true, gridSize: 5, radiusKm: 10 },
  ],
  [
    'geoGrid.run',
    { ...site, queryText: ' baker ' },
    { gridSize: 7, radiusKm: 10, mode: 'queued', dryRun: true },
  ],
  [
    'directories.check',
    { ...site, directories: [{ name: 'Pages', url: 'a.example', unheardOf: 1 }] },
    { directories: [{ name: 'Pages', url: 'a.example' }] },
  ],
  [
    'visibility.runBatch',
    { ...site, prompts: ['Best baker?'] },
    { engines: ['chatgpt', 'gemini'], samples: 3, dryRun: true, isCostProofRun: false },
  ],
  ['visibility.importManual', answer, { citations: [] }],
  ['evidence.read', { sha256: 'A1'.repeat(32) }, { offset: 0, limit: 4_096 }],
  ['reports.export', { ...site, periodDays: 365 }, { format: 'html' }],
  ['reports.publish', { reportId: 'r', targetId: 't' }, { dryRun: true }],
  [
    'reports.saveBranding',
    { siteUid: null, branding: { ...branding, logoDataUri: '', accentColor: '', unheardOf: 1 } },
    { branding: { ...branding, logoDataUri: '', accentColor: '' } },
  ],
  [
    'reports.getBranding',
    { preview: { ...branding, logoDataUri: 'DATA:IMAGE/SVG+XML;BASE64,aGk=', accentColor: '#aB12c3' } },
    {},
  ],
  ['settings.update', {}, {}],
  ['settings.importLegacy', { seoRoot: '/seo' }, { dryRun: true, overwriteSiteUids: [], siteGroups: {} }],
  ['settings.googleSignInBegin', {}, { includeBusinessProfile: false }],
  ['mcp.tokens.create', { label: 'Agent' }, { role: 'profile' }],
  ['playbooks.saveAddendum', { slug: 's', addendumMarkdown: '' }, { siteUid: null }],
  ['setup.save', { progress: { ...progress, firstSiteUid: siteUid } }, {}],
  ['maintenance.compact', {}, { retainPreviousGenerations: 1, vacuum: true, dryRun: false }],
])('%s fills in only what row %# left out', (name, input, filledIn) => {
  // `filledIn` is spread last so that its trimmed values win over the raw ones. The strict
  // comparison also tells a missing key from one that is undefined, so an optional field that was
  // left out must not turn up in the result.
  expect(calls[name].input.parse(input)).toStrictEqual({ ...input, ...filledIn });
});

// The third column lists the paths of the issues. An entry of a list shows its position, as in
// 'queries.0', while an unknown key is reported at the object that holds it: a webhook with
// `secret` gives 'webhook'. An empty path stands for the input as a whole, as when `days` and
// `exactPaths` are sent together. 'geoGrid.run' doesn't trim, so a space and 200 characters count
// as 201 and are refused. The long pull request address has 18 + 483 = 501 characters, one over
// its limit.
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
  ['workOrders.create', { ...order, title: text(181), targetUrls: [] }, 'title,targetUrls'],
  ['workOrders.answer', { id: 'wo_1', answer: text(4_001) }, 'answer'],
  ['workOrders.attachPr', { id: 'wo_1', prUrl: 'a.example/pull/1' }, 'prUrl'],
  ['workOrders.attachPr', { id: 'wo_1', prUrl: `https://a.example/${text(483)}` }, 'prUrl'],
  ['workOrders.setScope', { id: 'wo_1' }, 'scope'],
  ['workOrders.setScope', { id: 'wo_1', scope: texts(51) }, 'scope'],
  ['urlInspection.run', { ...site, urls: [] }, 'urls'],
  ['urlInspection.run', { ...site, urls: Array(21).fill('https://a.example') }, 'urls'],
  ['verification.set', { ...site, timeoutMs: 9_999, scripts: ['rm -rf'] }, 'scripts.0,timeoutMs'],
  ['verification.set', { ...site, envAllowlist: ['path'], ciRepo: 'a/b/c' }, 'envAllowlist.0,ciRepo'],
  ['alerts.saveSettings', { kinds: { dead_urls: true } }, 'kinds'],
  ['alerts.saveSettings', { webhook: { secret: 's' }, rateLimitPerHour: 61 }, 'rateLimitPerHour,webhook'],
  ['runs.gscBackfill', { ...site, months: 17 }, 'months'],
  ['runs.snapshot', { group: 'clients' }, 'group'],
  ['runs.dfs', { command: 'serp_aio', query: '  ' }, 'query'],
  ['paid.confirm', { previewId: text(101) }, 'previewId'],
  ['prospect.audit', { ...audit, centerLat: 90.1, radiusKm: 0.5 }, 'centerLat,radiusKm'],
  ['geoGrid.run', { ...site, queryText: ` ${text(200)}`, gridSize: 6 }, 'queryText,gridSize'],
  ['gbp.sync', { ...site, days: 91 }, 'days'],
  [
    'visibility.runBatch',
    { ...site, prompts: texts(31), engines: [], samples: 6 },
    'prompts,engines,samples',
  ],
  ['visibility.importManual', { ...answer, citations: texts(1, 513) }, 'citations.0'],
  ['evidence.read', { sha256: text(64), limit: 63 }, 'sha256,limit'],
  ['spend.clearEstimate', { ledgerId: 0 }, 'ledgerId'],
  ['reports.preview', { ...site, periodDays: 6 }, 'periodDays'],
  ['reports.exportMonth', { month: '2026-01', siteUids: texts(501) }, 'siteUids'],
  ['reports.saveNote', { ...site, month: '2026-01', note: text(1_501) }, 'note'],
  ['reports.openExport', { ...site, exportId: text(201) }, 'exportId'],
  ['reports.saveBranding', { expectedRevision: 'A1'.repeat(32) }, 'branding,expectedRevision'],
  ['publishTargets.save', { ...target, name: text(81), kind: 'ftp' }, 'name,kind'],
  ['settings.update', { runCapMicros: 0, dailyCapMicros: 0.5 }, 'runCapMicros,dailyCapMicros'],
  ['settings.saveSecret', { kind: 'dfs_credentials', secret: '' }, 'secret'],
  ['settings.importLegacy', { seoRoot: '/seo', siteGroups: { bakery: 'clients' } }, 'siteGroups.bakery'],
  ['mcp.tokens.create', { label: text(81), role: 'owner' }, 'label,role'],
  ['playbooks.saveAddendum', { slug: 's', addendumMarkdown: text(64_001) }, 'addendumMarkdown'],
  [
    'setup.save',
    { progress: { ...progress, version: 2, steps: { end: 'done' } } },
    'progress.version,progress.steps',
  ],
  ['setup.save', { progress: { ...progress, firstSiteUid: 'a.example' } }, 'progress.firstSiteUid'],
  ['backup.export', { outputPath: '/b', passphrase: text(7) }, 'passphrase'],
  ['maintenance.compact', { retainPreviousGenerations: 11 }, 'retainPreviousGenerations'],
  ['recovery.reinitialiseStore', { store: 'control', confirmation: '' }, 'store'],
])('%s refuses the input of row %#', (name, input, fields) => {
  // `safeParse` collects the issues where `parse` would throw, so one row can check several fields
  // at once.
  const issues = calls[name].input.safeParse(input).error?.issues ?? [];
  // Path parts are joined by dots and the paths by commas. Their order is that of the schema's
  // fields, not of the input: the 'verification.set' row sends `timeoutMs` first but expects
  // 'scripts.0,timeoutMs'. Reordering a schema's fields can therefore break a row.
  expect(issues.map(({ path }) => path.join('.')).join()).toBe(fields);
});

/**
 * Expected for two different faults, an image type that isn't listed (gif) and content that isn't
 * base64 ('<hi>').
 */
const badLogo = 'Logo must be a base64 data:image/(png|jpeg|webp|svg+xml) URI.';
/**
 * The short form '#abc' is refused with this, while '#aB12c3' passes in the first table with its
 * mixed case kept.
 */
const badColour = 'Accent colour must be a #RRGGBB hex code.';
/**
 * Covers a time out of range ('24:00') and one without its leading zero ('7:30'). The edges
 * '00:00' and '23:59' pass in the first table.
 */
const badTime = 'Use a 24-hour time such as 07:30.';

// For refusals whose sentence is shown to people, so the text itself is part of what is tested.
// The month '2026-13' has the right form and fails only on its number.
test.each<readonly [BridgeCall, object, string]>([
  ['enquiries.summary', { ...site, month: '2026-13' }, 'Use YYYY-MM.'],
  ['alerts.saveSettings', { quietHours: { start: '24:00' } }, badTime],
  ['alerts.saveSettings', { digest: { time: '7:30' } }, badTime],
  ['reports.getBranding', { preview: { ...branding, logoDataUri: 'data:image/gif;base64,aGk=' } }, badLogo],
  ['reports.getBranding', { preview: { ...branding, logoDataUri: 'data:image/png;base64,<hi>' } }, badLogo],
  ['reports.getBranding', { preview: { ...branding, accentColor: '#abc' } }, badColour],
  [
    'verification.set',
    { ...site, ciRepo: 'https://github.com/tidewell/website' },
    'Enter the GitHub repository for CI checks as owner/name, such as tidewell/website, without the rest of its address.',
  ],
])('%s refuses row %# in words people read', (name, input, message) => {
  const { error } = calls[name].input.safeParse(input);
  // Compared as a list of one, so a second issue for the same input fails the row even if the
  // expected sentence is among them.
  expect(error?.issues.map((issue) => issue.message)).toEqual([message]);
});

// Two limits apply to a logo, the guard's on the request and the schema's on the field. If the
// guard's were the tighter one, a logo that the schema allows would be turned away before the
// schema saw it.
test('the largest logo gets past the guard, and a larger one not past the schema', () => {
  // The limits are declared with the call, so the test follows them when they change.
  const { input, inputLimits } = calls['reports.saveBranding'];
  const prefix = 'data:image/png;base64,';
  // The prefix counts towards the limit. It has 22 characters, so 2_097_152 − 22 = 2_097_130
  // letters fill the address up to exactly 2 MiB.
  const logo = prefix + 'A'.repeat(2_097_152 - prefix.length);
  // Wraps the logo in a whole request, because the guard is given the complete input and not the
  // single field.
  const save = (logoDataUri: string) => ({ ...site, branding: { ...branding, logoDataUri } });
  expect(ipcInput(save(logo), inputLimits).ok).toBe(true);
  expect(input.safeParse(save(logo)).success).toBe(true);
  // One more letter makes 2_097_153 characters, which shows that the logo above really is the
  // largest.
  expect(input.safeParse(save(`${logo}A`)).success).toBe(false);
});
