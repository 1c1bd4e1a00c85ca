import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getCoverage } from '#engine/storage/warehouse/coverage.ts';
import { getDailyReconciliation } from '#engine/storage/warehouse/daily-figures.ts';
import { getPartitionLog } from '#engine/storage/warehouse/partition-log.ts';
import { getUnclassifiedQueries, type StoredQuery } from '#engine/storage/warehouse/query-classifications.ts';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { getWindowQueryPages } from '#engine/storage/warehouse/window-figures.ts';
import { getSite, listSites } from '#engine/storage/workspace/sites.ts';
import { HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { LONGEST_MS } from '#test/support/patience.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { everyDay, SearchConsole, type Searches } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { SOON } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import { collectFigures } from '../collect-figures.ts';
import { resumeHistories } from './resume-histories.ts';

const PROPERTY = 'sc-domain:northside.com.au';
const HOME = 'https://northside.com.au/';
const PRICES = 'https://northside.com.au/prices';
const SCOPE = 'country:aus';
/** A month that ends on 8 December, the last four days of which Google hasn't finished. */
const MONTH = { startDate: '2026-11-08', endDate: '2026-12-04' };

const plumber = { query: 'plumber geelong', page: HOME, clicks: 2, impressions: 10, position: 3 };

/** A site whose owner has signed in to Google, which knows these searches. */
async function worldWith(searches: Searches[], dueTasks: DueTask[] = [resumeHistories]) {
  const world = await startWorld({ dueTasks });
  await signInToGoogle(world);
  world.google.searchConsole.properties.push({ siteUrl: PROPERTY, searches });
  const { site } = await world.call('sites.create', {
    slug: 'northside',
    name: 'Northside Plumbing',
    domain: 'northside.com.au',
    url: HOME,
    gscProperty: PROPERTY,
    countryCode: 'aus',
  });
  const siteUid = site.site_uid;
  const { gsc } = world.service.context.stores;
  return {
    world,
    siteUid,
    gsc,
    load: () => world.call('runs.gscBackfill', { siteUid, months: 1 }),
    coverage: () => getCoverage(gsc, getCurrentSource(gsc, siteUid)!.source_id, SCOPE),
    totals: () =>
      getDailyReconciliation(gsc, siteUid, { ...MONTH, filterScope: SCOPE }).map((day) => [
        day.date,
        day.property_clicks,
        day.attributed_query_clicks,
        day.page_anchor_impressions,
      ]),
  };
}

test('a history is what Google counted, with hidden words in its totals and zeros where nobody searched', async () => {
  const { world, siteUid, gsc, load, coverage, totals } = await worldWith([
    { ...plumber, date: '2026-11-20', alsoPages: [PRICES] },
    { ...plumber, date: '2026-11-20', query: null, clicks: 1, impressions: 5 },
    { ...plumber, date: '2026-11-20', country: 'nzl', clicks: 7, impressions: 40 },
    // Other programs write such words, and people search for anything.
    { ...plumber, date: '2026-12-04', query: '__anonymised__' },
    { ...plumber, date: '2026-12-04', query: ' ' },
    { ...plumber, date: '2026-12-05' },
  ]);
  const { result } = await load();
  expect(result).toMatchObject({
    property: PROPERTY,
    ...MONTH,
    totalDays: 27,
    collectedDays: 27,
    skippedDays: 0,
    failedCount: 0,
    zeroRowDays: 25,
    truncatedDays: 0,
    outcome: 'ok',
  });
  expect(totals()).toEqual([
    ['2026-11-20', 3, 2, 10 + 10 + 5 + 40],
    ['2026-12-04', 4, 0, 20],
  ]);
  expect(getWindowQueryPages(gsc, siteUid, MONTH.startDate, MONTH.endDate)).toMatchObject([
    { query_text: 'plumber geelong', page_url: HOME, clicks: 9, impressions: 50 },
    { query_text: 'plumber geelong', page_url: PRICES, clicks: 2, impressions: 10 },
  ]);
  expect(coverage()).toMatchObject({
    coveredFrom: MONTH.startDate,
    dataThrough: MONTH.endDate,
    missingDays: 0,
  });

  const asked = world.google.asked.length;
  expect((await load()).result).toMatchObject({ collectedDays: 0, skippedDays: 27, zeroRowDays: 0 });
  // Only which day is the latest, and whether any total has changed.
  expect(world.google.asked).toHaveLength(asked + 3);
});

test('a day that can be read in part is stored not at all, and the coverage lists exactly the gaps', async () => {
  const { world, load, coverage, totals } = await worldWith(
    everyDay(MONTH.startDate, MONTH.endDate, [plumber]),
  );
  const { searchConsole } = world.google;
  const answer = searchConsole.answer.bind(searchConsole);
  const broken: Record<string, () => Response> = {
    '2026-11-15': refusals.unavailable,
    '2026-11-16': refusals.badGateway,
    '2026-11-29': () => new Response('{"rows":[{"keys":["plumber","/"],"clicks":1e300}]}'),
    '2026-11-30': () => new Response('{"rows":[{"keys":["plumber'),
  };
  let isWell = false;
  searchConsole.answer = (path, body) => {
    const { startDate, dimensions, startRow } = body as Record<string, string>;
    const isBroken = !isWell && String(dimensions) === 'query,page' && Number(startRow) === 0;
    return (isBroken && broken[startDate!]?.()) || answer(path, body);
  };
  const { result, job } = await load();
  expect(result).toMatchObject({ collectedDays: 23, failedCount: 4, outcome: 'partial' });
  expect(job.state).toBe('succeeded');
  expect(coverage()).toMatchObject({ missingDays: 4, missingDates: Object.keys(broken) });
  expect(totals().filter(([date]) => String(date) in broken)).toEqual([]);

  isWell = true;
  expect((await load()).result).toMatchObject({ collectedDays: 4, skippedDays: 23, outcome: 'ok' });
  expect(totals()).toHaveLength(27);
});

test('a day with more rows than Google shows is complete, and marked as cut', async () => {
  const many = Array.from({ length: 50_000 }, (_, number) => ({
    ...plumber,
    date: '2026-12-01',
    query: `plumber in suburb ${number}`,
    clicks: 0,
    impressions: 1,
  }));
  const { load, coverage, totals } = await worldWith([...many, { ...plumber, date: '2026-12-02' }]);
  expect((await load()).result).toMatchObject({ truncatedDays: 1, outcome: 'ok' });
  // By query, and by query and page.
  expect(coverage()).toMatchObject({
    missingDays: 0,
    truncatedPartitions: 2,
    truncatedDates: ['2026-12-01'],
  });
  expect(totals()).toHaveLength(2);
});

/** Has something else happen once so many requests were answered. Where it answers nothing, Google does. */
function after({ google: { searchConsole } }: World, requests: number, happens: () => Response | null): void {
  const answer = SearchConsole.prototype.answer.bind(searchConsole);
  let count = 0;
  searchConsole.answer = (...asked) => {
    count += 1;
    return (count > requests ? happens() : null) ?? answer(...asked);
  };
}

/** A job once it has ended again, after it was taken up. */
async function ended({ call }: World, jobId: string) {
  await expect.poll(async () => (await call('jobs.get', { jobId })).job.attempts, SOON).toBe(2);
  return (await call('jobs.wait', { jobId, timeoutMs: LONGEST_MS })).job;
}

test('it waits while the quota is used up, and then goes on by itself', async () => {
  const { world, siteUid, gsc, load, totals } = await worldWith(
    everyDay(MONTH.startDate, MONTH.endDate, [plumber]),
  );
  const unsorted: StoredQuery[] = [];
  after(world, 30, () => {
    const { gsc_ruleset_hash: rulesetHash } = getSite(world.service.context.stores.workspace, siteUid)!;
    unsorted.push(...getUnclassifiedQueries(gsc, siteUid, rulesetHash!));
    return refusals.searchQuota();
  });
  const { job } = await load();
  const resumeAfter = '2026-12-07T22:15:00Z';
  expect(job).toMatchObject({ state: 'interrupted', result: { paused: true, resumeAfter } });
  const { gscCoverage } = await world.call('site.timeline', { siteUid });
  expect(gscCoverage).toMatchObject({ state: 'stopped', resumeAfter });
  const before = totals().length;
  expect(before).toBeGreaterThan(0);
  expect(before).toBeLessThan(27);
  // Brand and other searches are told apart from the first days on.
  expect(unsorted).toEqual([]);

  after(world, 0, () => null);
  await world.clock.advance(16 * MINUTE_MS);
  const resumed = await world.call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS });
  const result = { collectedDays: 27, skippedDays: 0, failedCount: 0 };
  expect(resumed.job).toMatchObject({ state: 'succeeded', attempts: 2, result });
  const { runs } = await world.call('runs.list');
  expect(runs.map(({ run_kind, status }) => [run_kind, status])).toEqual([['gsc_backfill', 'ok']]);
});

test('it goes on by itself where the computer was offline for a while', async () => {
  const { world, load, totals } = await worldWith(everyDay(MONTH.startDate, MONTH.endDate, [plumber]));
  after(world, 30, () => Response.error());
  const { job } = await load();
  expect(job).toMatchObject({ state: 'interrupted', result: { paused: true } });
  after(world, 0, () => null);
  await world.clock.sleep(30 * MINUTE_MS);
  expect(await ended(world, job.id)).toMatchObject({ state: 'succeeded', result: { failedCount: 0 } });
  expect(totals()).toHaveLength(27);
});

test('it keeps what it had when the sign-in ends, and goes on by itself after the next one', async () => {
  const { world, load, totals } = await worldWith(everyDay(MONTH.startDate, MONTH.endDate, [plumber]));
  const { accounts } = world.google;
  after(world, 30, () => {
    accounts.withdrawAll();
    return null;
  });
  await world.clock.sleep(MINUTE_MS);
  const { job } = await load();
  expect(job).toMatchObject({
    state: 'failed',
    error: { message: 'Google access has expired.', next: expect.stringContaining('Sign in') },
  });
  const before = totals().length;
  expect(before).toBeGreaterThan(0);
  expect(before).toBeLessThan(27);

  after(world, 0, () => null);
  await world.clock.advance(5 * MINUTE_MS);
  expect((await world.call('jobs.get', { jobId: job.id })).job.state).toBe('failed');
  await signInToGoogle(world);
  // A token that ends before its time is renewed without a word.
  accounts.endTokens();
  await world.clock.advance(5 * MINUTE_MS);
  expect(await ended(world, job.id)).toMatchObject({ state: 'succeeded', result: { collectedDays: 27 } });
  expect(totals().map((day) => day.slice(1))).toEqual(Array(27).fill([2, 2, 10]));
});

test('a load whose client Google refuses is tried once with each client that is saved', async () => {
  const { world, load } = await worldWith(everyDay(MONTH.startDate, MONTH.endDate, [plumber]));
  const { call, clock, google } = world;
  const { client } = google.accounts;
  const clientSecret = 'GOCSPX-anothersecret0123456789';
  Object.assign(client, { clientSecret });
  google.accounts.endTokens();
  const { job } = await load();
  expect(job).toMatchObject({
    state: 'failed',
    error: { message: 'Google does not accept the OAuth client.' },
  });

  const { clientId } = client;
  await clock.sleep(MINUTE_MS);
  await call('auth.saveGoogleOAuthClient', { clientId, clientSecret: 'GOCSPX-mistypedsecret012345678' });
  const asked = google.askedFor('token').length;
  for (let pass = 0; pass < 12; pass += 1) {
    await clock.sleep(5 * MINUTE_MS);
    await call('runs.runDue');
    await call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS });
  }
  expect(google.askedFor('token').length - asked).toBeLessThan(4);
  await call('auth.saveGoogleOAuthClient', { clientId, clientSecret });
  await call('runs.runDue');
  const last = await call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS });
  expect(last.job).toMatchObject({ state: 'succeeded', attempts: 3, result: { collectedDays: 27 } });
});

test('a load that ended for want of access goes on once the property can be read again', async () => {
  const { world, siteUid, load } = await worldWith(everyDay('2026-10-01', '2026-12-07', [plumber]), [
    collectFigures,
    resumeHistories,
  ]);
  const [property] = world.google.searchConsole.properties;
  after(world, 30, () => {
    property!.permissionLevel = 'siteUnverifiedUser';
    return null;
  });
  const { job } = await load();
  expect(job).toMatchObject({ state: 'failed', error: { code: 'forbidden' } });
  after(world, 0, () => null);
  await world.clock.sleep(2 * HOUR_MS);
  await world.call('runs.runDue');
  expect((await world.call('jobs.get', { jobId: job.id })).job.state).toBe('failed');

  property!.permissionLevel = 'siteFullUser';
  await world.clock.sleep(3 * HOUR_MS);
  await world.call('runs.runDue');
  expect(await ended(world, job.id)).toMatchObject({ state: 'succeeded', result: { failedCount: 0 } });
  const { items } = await world.call('triage.list', { siteUid });
  expect(items.filter(({ kind }) => kind === 'job_failed')).toEqual([]);
});

test('killed while it loads, it leaves whole days, which the next one only adds to', async () => {
  const dataDir = temporaryFolder();
  const script = join(import.meta.dirname, '../../../../test/support/load-history-until-killed.ts');
  const now = '2026-12-07T22:00:00Z';
  const killed = spawn(process.execPath, [script, dataDir, now, PROPERTY], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await once(killed.stdout, 'data');
  killed.kill('SIGKILL');
  await once(killed, 'exit');

  const world = await startWorld({ dataDir, dueTasks: [] });
  const { stores } = world.service.context;
  const [site] = listSites(stores.workspace);
  const { source_id: sourceId } = getCurrentSource(stores.gsc, site!.site_uid)!;
  const partitions = () => Map.groupBy(getPartitionLog(stores.gsc, sourceId), ({ date }) => date);
  const before = partitions();
  expect(before.size).toBeGreaterThan(0);
  expect([...before.values()].every((day) => day.length === 5)).toBe(true);

  // It went on at once, but this computer's keyring knows no sign-in.
  const { jobs } = await world.call('jobs.list');
  await world.call('jobs.wait', { jobId: jobs[0]!.id, timeoutMs: LONGEST_MS });
  await signInToGoogle(world);
  const searches = everyDay('2025-01-01', '2026-12-07', [plumber]);
  world.google.searchConsole.properties.push({ siteUrl: PROPERTY, searches });
  const { job } = await world.call('runs.gscBackfill', { siteUid: site!.site_uid, async: true });
  // More than Google answers within a minute.
  const progress = async () => (await world.call('jobs.get', { jobId: job.id })).job.progress;
  await expect.poll(async () => (await progress())?.done, SOON).toBeGreaterThan(300);
  await world.clock.advance(MINUTE_MS);
  const { result } = (await world.call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS })).job;
  expect(result).toMatchObject({ startDate: '2025-08-08', skippedDays: before.size, outcome: 'ok' });
  expect(partitions().size).toBe(result!.totalDays);
  expect(getCurrentSource(stores.gsc, site!.site_uid)?.backfill_completed_at).not.toBeNull();
});
