import { expect, test } from 'vitest';
import type { z } from 'zod';
import { ALL_ALERT_KINDS_ON } from '../alert-kinds.ts';
import { daemonOutputSchemas as answers } from './daemon-output-schemas.ts';
import { DAEMON_METHOD_NAMES } from './method-names.ts';
import { alertSettingsSchema } from './outputs/alert-delivery.ts';
import type { AuAbnLookupResult } from './outputs/business-numbers.ts';
import type { VerifiedFactRow } from './outputs/facts.ts';
import { inboxTargetSchema } from './outputs/inbox.ts';
import type { JobView } from './outputs/jobs.ts';
import { portfolioRowSchema } from './outputs/portfolio.ts';
import { siteHealthCheckSchema, siteHealthSchema } from './outputs/site-health.ts';

const job: JobView = {
  id: 'job_1',
  kind: 'crawl',
  siteUid: 'site_1',
  siteSlug: 'bakery',
  state: 'queued',
  terminal: false,
  actor: 'owner',
  idempotencyKey: null,
  paid: false,
  resumable: false,
  progress: { done: null, total: null, label: null },
  result: null,
  error: null,
  attempts: 0,
  cancelRequested: false,
  parentJobId: null,
  createdAt: '2026-03-02T08:00:00Z',
  startedAt: null,
  finishedAt: null,
  heartbeatAt: null,
};
const start = { job, deduplicated: false, result: null };
const confirmation = { previewId: 'preview_1', method: 'runs.dfs', deduplicated: true };

const fact: VerifiedFactRow = {
  id: 'fact_1',
  site_uid: 'site_1',
  fact_key: 'abn',
  value_json: '"51824753556"',
  source_kind: 'abr_lookup',
  source_ref: null,
  verified_at: '2026-03-02T08:00:00Z',
  expires_at: null,
};
const abrLookup: AuAbnLookupResult = {
  abn: '51824753556',
  formatted: '51 824 753 556',
  checksumValid: true,
  abrQueried: false,
  entityName: null,
  abnStatus: null,
  gstRegistered: null,
  state: null,
  postcode: null,
  savedFact: null,
};
const saved = { mode: 'fact', syncedFile: null };

const trend = portfolioRowSchema.shape.gsc_property_trend;
const clicks = [null, ...Array<number>(55).fill(3)];
const switches = alertSettingsSchema.shape.kinds;
const siteLens = { view: 'site', siteUid: 'site_1', focus: null };

test('every method has an answer, and nothing else has', () => {
  expect(Object.keys(answers).sort()).toEqual([...DAEMON_METHOD_NAMES].sort());
});

test.each<[what: string, schema: z.ZodType, value: unknown, fits: boolean]>([
  ['a started job', answers['crawl.run'], start, true],
  ['a start without a job', answers['crawl.run'], { ...start, job: null }, false],
  ['a dry run without a job', answers['runs.dfs'], { ...start, job: null }, true],
  ['a confirmation', answers['paid.confirm'], { ...confirmation, job }, true],
  ['a confirmation without a job', answers['paid.confirm'], { ...confirmation, job: null }, false],

  ['a saved fact', answers['facts.save'], { ...saved, fact, isExpired: false }, true],
  ['a saved fact that is null', answers['facts.save'], { ...saved, fact: null, isExpired: false }, false],
  ['a refused business number', answers['facts.save'], { ...saved, fact: null, abrLookup }, true],
  ['a fact in both forms', answers['facts.save'], { ...saved, fact, isExpired: false, abrLookup }, false],

  ['no icon', answers['sites.favicon'], null, true],
  ['an empty icon', answers['sites.favicon'], {}, false],

  ['56 days of clicks', trend, { through: '2026-03-02', clicks }, true],
  ['57 days of clicks', trend, { through: '2026-03-02', clicks: [...clicks, 0] }, false],
  ['clicks up to no real day', trend, { through: '2026-02-30', clicks }, false],

  ['a switch for every alert', switches, ALL_ALERT_KINDS_ON, true],
  ['a switch for one alert', switches, { site_down: true }, false],
  ['a switch for no alert', switches, { ...ALL_ALERT_KINDS_ON, dead_urls: true }, false],

  ['a lens', inboxTargetSchema, { ...siteLens, lens: 'ai' }, true],
  ['a settings tab as a lens', inboxTargetSchema, { ...siteLens, lens: 'facts' }, false],
  ['a check that is off', siteHealthCheckSchema.shape.state, 'off', true],
  ['a site that is off', siteHealthSchema.shape.state, 'off', false],
])('%s', (_what, schema, value, fits) => {
  expect(schema.safeParse(value).success).toBe(fits);
});

test.each<[method: keyof typeof answers, closed: boolean]>([
  ['workOrders.submit', true],
  ['crawl.run', false],
  ['runs.snapshot', false],
  ['reports.recordPdf', true],
  ['releases.acceptProposal', false],
  ['daemon.shutdown', true],
  ['auth.saveDfsCredentials', false],
])('the answer of %s is closed: %s', (method, closed) => {
  const issues = answers[method].safeParse({ unheardOf: 1 }).error!.issues;
  expect(issues.some(({ code }) => code === 'unrecognized_keys')).toBe(closed);
});
