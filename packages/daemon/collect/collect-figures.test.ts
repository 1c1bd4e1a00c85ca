import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { getCoverage } from '#engine/storage/warehouse/coverage.ts';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { addSiteCheck } from '#engine/storage/workspace/site-checks.ts';
import { DAY_MS, MINUTE_MS } from '#shared/durations.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { everyDay } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { SOON } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { keyringRefusal } from '../secrets/keyring-refusal.ts';
import { collectFigures } from './collect-figures.ts';

async function addSite({ call, google }: World, name: string, isInReach: boolean): Promise<string> {
  const domain = `${name}.com.au`;
  const gscProperty = `sc-domain:${domain}`;
  const search = { query: 'plumber', page: `https://${domain}/`, clicks: 1, impressions: 5, position: 2 };
  if (isInReach) {
    const searches = everyDay('2026-09-01', '2026-12-31', [search]);
    google.searchConsole.properties.push({ siteUrl: gscProperty, searches });
  }
  const url = `https://${domain}/`;
  const { site } = await call('sites.create', { slug: name, name, domain, url, gscProperty });
  return site.site_uid;
}

test('two passes at once are one, a site without access keeps back no other, and new days follow by themselves', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const { call, clock, google, service } = world;
  const closed = await addSite(world, 'closed', false);
  const open = await addSite(world, 'open', true);
  const coverage = () => {
    const { gsc } = service.context.stores;
    return getCoverage(gsc, getCurrentSource(gsc, open)!.source_id, 'unfiltered');
  };

  const [first, second] = await Promise.all([call('runs.runDue'), call('runs.runDue')]);
  expect(second.job.id).toBe(first.job.id);
  expect(first.result).toMatchObject({
    sitesSnapshotted: [open],
    errors: [{ siteUid: closed, message: expect.stringContaining('no access') }],
  });
  const { gscCoverage } = await call('site.timeline', { siteUid: closed });
  expect(gscCoverage).toMatchObject({
    state: 'stopped',
    label: 'Nothing collected yet · Stopped',
    stoppedReason: expect.stringContaining('no access'),
  });
  // What is compared everywhere: two times 28 days.
  expect(coverage()).toMatchObject({ coveredFrom: '2026-10-10', dataThrough: '2026-12-04', missingDays: 0 });
  const days = google.askedFor('searchAnalytics').filter(({ body }) => String(body.dimensions) === 'page');
  // The pages add up to the day's total, so there is no need to ask for more of them.
  expect(days).toHaveLength(56);

  await clock.advance(DAY_MS);
  await expect.poll(coverage, SOON).toMatchObject({ dataThrough: '2026-12-05', missingDays: 0 });
});

test('a country that is changed while days are collected leaves no gaps', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const siteUid = await addSite(world, 'open', true);
  const { searchConsole } = world.google;
  const { workspace } = world.service.context.stores;
  const answer = searchConsole.answer.bind(searchConsole);
  let asked = 0;
  searchConsole.answer = (path, body) => {
    asked += 1;
    if (asked === 12) {
      run(workspace.db, `UPDATE sites SET country_code = 'aus' WHERE site_uid = :siteUid`, { siteUid });
    }
    return answer(path, body);
  };
  expect((await world.call('runs.runDue')).result).toMatchObject({ sitesSnapshotted: [siteUid], errors: [] });
});

test('what was in the way of a source is not held against it once it is put right', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  const { call, google } = world;
  const siteUid = await addSite(world, 'open', true);
  google.analytics.properties.push({ propertyId: '2000' });
  const collect = async () => (await call('runs.runDue')).result!;
  const failed = { sitesSnapshotted: [], errors: [{ siteUid }] };
  const collected = { sitesSnapshotted: [siteUid], errors: [] };
  const state = async () => (await call('portfolio.list')).rows[0]!.gsc_coverage!.state;
  expect(await collect()).toMatchObject(failed);
  expect(await state()).toBe('connect_google');
  expect(await collect()).toMatchObject({ sitesSnapshotted: [], errors: [] });
  await signInToGoogle(world);
  expect(await state()).toBe('waiting');
  const { read } = world.secrets;
  world.secrets.read = () => Promise.reject(keyringRefusal('locked'));
  expect(await collect()).toMatchObject(failed);
  world.secrets.read = read;
  expect(await collect()).toMatchObject(collected);
  await call('sites.update', { siteUid, ga4PropertyId: 'G-12345' });
  expect(await collect()).toMatchObject(failed);
  await call('sites.update', { siteUid, ga4PropertyId: '2000' });
  expect(await collect()).toMatchObject(collected);
});

test('figures come again as soon as the client, the key or the account that Google refused is replaced', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  const { call, clock, google } = world;
  const { accounts } = google;
  const siteUid = await addSite(world, 'open', true);
  // By now a source that is out of reach is asked once a day.
  const missDays = async () => {
    for (let day = 0; day < 10; day += 1) {
      await clock.sleep(DAY_MS);
      await call('runs.runDue');
    }
  };
  const collect = async () => (await call('runs.runDue')).result!;
  const collected = { sitesSnapshotted: [siteUid], errors: [] };

  await call('auth.saveGoogleServiceAccount', { json: accounts.serviceAccount() });
  const json = accounts.serviceAccount();
  await missDays();
  await call('auth.saveGoogleServiceAccount', { json });
  expect(await collect()).toMatchObject(collected);

  await signInToGoogle(world);
  Object.assign(accounts.client, { clientSecret: 'GOCSPX-anothersecret0123456789' });
  await missDays();
  await call('auth.saveGoogleOAuthClient', accounts.client);
  expect(await collect()).toMatchObject(collected);

  accounts.withdrawAll();
  await missDays();
  await call('auth.clearCredentials', { provider: 'google_oauth' });
  expect(await collect()).toMatchObject(collected);
});

test('a property without access is told of also after a sign-in by a clock that was ahead', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  const { call, clock, google } = world;
  const now = new Date();
  clock.set('2027-06-01T09:00:00Z');
  await signInToGoogle(world);
  clock.set(now);
  const siteUid = await addSite(world, 'closed', false);
  await call('runs.runDue');
  const asked = google.askedFor('searchAnalytics').length;
  await clock.sleep(5 * MINUTE_MS);
  await call('runs.runDue');
  expect(google.askedFor('searchAnalytics')).toHaveLength(asked);
  const { checks } = (await call('sites.health', { siteUid })).sites[0]!;
  expect(checks.find(({ key }) => key === 'search_console')).toMatchObject({ state: 'stopped' });
});

test('a computer that goes offline has nothing to say of a source, and makes up for it', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const { call, clock, internet } = world;
  const siteUid = await addSite(world, 'open', true);
  await call('runs.runDue');
  const told = async () => {
    const { sites } = await call('sites.health', { siteUid });
    return sites[0]!.checks.find(({ key }) => key === 'search_console');
  };
  const before = await told();
  expect(before).toMatchObject({ state: 'ok' });

  await clock.sleep(DAY_MS);
  addSiteCheck(world.service.context.stores.workspace, {
    siteUid,
    checkedAt: new Date().toISOString(),
    vantage: 'this_computer',
    outcome: 'ok',
  });
  for (const name of ['www', 'searchconsole', 'oauth2']) internet.remove(`${name}.googleapis.com`);
  const message = expect.stringContaining('This computer has no internet connection.');
  expect((await call('runs.runDue')).result!.errors).toEqual([{ siteUid: null, message }]);
  expect(await told()).toEqual(before);
});

test.each([
  ['https://Open.com.au', 'https://open.com.au/'],
  ['HTTPS://open.com.au/Shop', 'https://open.com.au/Shop/'],
  ['SC-Domain:Open.com.au', 'sc-domain:open.com.au'],
])('a property typed as %s is read as Google spells it', async (gscProperty, siteUrl) => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const siteUid = await addSite(world, 'open', false);
  world.google.searchConsole.properties.push({ siteUrl });
  await world.call('sites.update', { siteUid, gscProperty });
  expect((await world.call('runs.runDue')).result).toMatchObject({ errors: [] });
});

test('sources that bring nothing are asked less and less often, and a limit is waited for as long as it lasts', async () => {
  const world = await startWorld({ dueTasks: [collectFigures] });
  await signInToGoogle(world);
  const { call, clock, google } = world;
  const closed = await addSite(world, 'closed', false);
  const visits = [{ date: '2026-12-01', sessions: 3, engagedSessions: 1 }];
  google.analytics.properties.push({ propertyId: '2000', visits });
  const pass = async (minutes: number) => {
    await clock.sleep(minutes * MINUTE_MS);
    await call('runs.runDue');
  };
  const askedOnDay = async () => {
    const before = google.askedFor('searchAnalytics').length;
    for (let hour = 0; hour < 24; hour += 1) await pass(60);
    return google.askedFor('searchAnalytics').length - before;
  };
  await call('runs.runDue');
  const days = [await askedOnDay(), await askedOnDay(), await askedOnDay()];
  expect(days[0]).toBeLessThanOrEqual(20);
  expect(days[1]).toBeLessThan(days[0]! / 2);
  expect(days[2]).toBeLessThanOrEqual(4);

  // Half of a site's visits are read when Analytics has had enough for an hour.
  await call('sites.update', { siteUid: closed, ga4PropertyId: '2000' });
  const reports = () => google.askedFor('runReport').length;
  const { answerData } = google.analytics;
  google.analytics.answerData = (path, body) =>
    JSON.stringify(body).includes('landingPage')
      ? refusals.hourlyTokens()
      : answerData.call(google.analytics, path, body);
  await call('runs.runDue');
  const first = reports();
  google.analytics.answerData = answerData;
  await pass(50);
  expect(reports()).toBe(first);
  await pass(15);
  expect(reports()).toBeGreaterThan(first);
  expect((await call('site.organicTraffic', { siteUid: closed })).landingPages.rows).toMatchObject([
    { key: '/', sessions: 3 },
  ]);
});
