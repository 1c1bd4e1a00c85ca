/*
 * Tests snapshots from the outside: each test starts a world with a clock, an internet and Google
 * services of its own, sets up sites in it, and calls the service as a client would. What a
 * snapshot did is then read from its result, the list of runs, the site's health or the Inbox.
 * Tests that depend on the time move the world's clock, and those about failures swap the answer
 * of a host or of Google before the next call, so the order of the steps matters.
 */
import { expect, test } from 'vitest';
import { replaceDayBundle } from '#engine/storage/warehouse/day-bundle.ts';
import { getCurrentSource } from '#engine/storage/warehouse/sources.ts';
import { startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { getLatestMetrics } from '#engine/storage/workspace/metric-observations.ts';
import type { SiteInput } from '#engine/storage/workspace/upsert-site.ts';
import type { SiteHealthCheck } from '#shared/daemon-registry/outputs/site-health.ts';
import { DAY_MS, HOUR_MS } from '#shared/durations.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { everyDay } from '#test/world/google/search-console.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { nextRound, SOON, watchingWorld } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { dailySnapshots } from './daily-snapshots.ts';
import { SNAPSHOT_RUN } from './snapshot-site.ts';

const PROPERTY = 'sc-domain:north.example';

/**
 * Sets up a site whose host answers only its home page and gives 404 for any other path, as a site
 * in good order does. Calling it again with the same slug puts this plain host back in place of
 * one that a test has swapped.
 */
function site({ service, internet }: World, slug: string, more: Partial<SiteInput> = {}): string {
  internet.host(`${slug}.example`, ({ url }) =>
    new URL(url).pathname === '/' ? new Response('<p>Hello</p>') : new Response('', { status: 404 }),
  );
  return siteIn(service.context.stores.workspace, { slug, ...more });
}

/**
 * The call is narrowed to one site, so the first entry is the one asked for. A key without a check
 * gives undefined, at which the expectation of the caller fails.
 */
async function checkOf({ call }: World, siteUid: string, key: SiteHealthCheck['key']) {
  const { sites } = await call('sites.health', { siteUid });
  return sites[0]!.checks.find((check) => check.key === key)!;
}

/** Without the pass of its own that the service would begin meanwhile. */
function letPass({ clock }: World, milliseconds: number): void {
  // Counts from the present time of the world, so that several steps add up: 21 hours and then 3
  // make a full day.
  clock.set(new Date(Date.now() + milliseconds));
}

test('one site that fails leaves the others alone, and who asks again joins in', async () => {
  const world = await startWorld();
  const { workspace } = world.service.context.stores;
  const north = site(world, 'north', { client_group: 'own_agency' });
  // No host is set up for this one, so its name leads nowhere and its snapshot fails.
  const gone = siteIn(workspace, { slug: 'gone', client_group: 'own_agency' });
  site(world, 'other', { client_group: 'local_client' });

  // With async the answer comes before the job is done, hence the null result. The second call
  // asks for the same group without it, so it joins that job and waits for its end. The site of
  // the other group is not among the two.
  const first = await world.call('runs.snapshot', { clientGroup: 'own_agency', async: true });
  const again = await world.call('runs.snapshot', { clientGroup: 'own_agency' });
  expect(first).toMatchObject({ deduplicated: false, result: null, queuedSites: 2 });
  expect(again).toMatchObject({ deduplicated: true, job: { id: first.job.id, state: 'succeeded' } });
  expect(again.result).toMatchObject({
    siteCount: 2,
    outcome: 'partial',
    sites: [
      {
        siteUid: gone,
        status: 'failed',
        httpStatus: null,
        errors: ['gone.example could not be found on the internet.'],
      },
      { siteUid: north, status: 'ok', httpStatus: 200, errors: [] },
    ],
  });
  const { runs } = await world.call('runs.list');
  // Sorted, so that the test doesn't depend on the order in which the two runs are listed.
  expect(runs.map(({ run_kind, status }) => `${run_kind} ${status}`).toSorted()).toEqual([
    'daily_free failed',
    'daily_free ok',
  ]);
});

test('sites whose history takes long hold up nobody, and have their turn afterwards', async () => {
  const world = await startWorld();
  await signInToGoogle(world);
  const { call, google } = world;
  const withHistory = (slug: string) => site(world, slug, { gsc_property: `sc-domain:${slug}.example` });
  const loading = ['a', 'b', 'c', 'd'].map(withHistory);
  const queued = withHistory('queued');
  const other = site(world, 'other');
  // Holds back Google's answers until the test releases them, so that the first four histories
  // stay under way for as long as it needs.
  const released = Promise.withResolvers<Response>();
  google.instead('searchAnalytics', () => released.promise, 4);
  for (const siteUid of [...loading, queued]) await call('runs.gscBackfill', { siteUid, async: true });
  // Waits until four requests are held. The fifth history hasn't asked for anything by then, which
  // shows that it is waiting for its turn.
  await expect.poll(() => google.askedFor('searchAnalytics'), SOON).toHaveLength(4);

  // As many histories as there may be at once are on their way.
  expect((await call('runs.snapshot', { siteUid: other })).result).toMatchObject({ outcome: 'ok' });
  // The four that are loading are busy and the other site has just had its snapshot, so only the
  // site whose history hasn't begun is left to take.
  expect((await call('runs.runDue')).result!.sitesSnapshotted).toEqual([queued]);
  // Not awaited yet, since the answers that hold up four of its sites are released only on the
  // next line. Afterwards all six are counted: four loading, one queued and the other.
  const all = call('runs.snapshot');
  released.resolve(refusals.searchNoAccess(''));
  expect((await all).result).toMatchObject({ siteCount: 6 });
});

test('every site has its snapshot in its own morning, and a computer that was offline makes up for it', async () => {
  const world = await startWorld();
  const sydney = site(world, 'sydney', { time_zone: 'Australia/Sydney' });
  const perth = site(world, 'perth', { time_zone: 'Australia/Perth' });
  // Never appears in what is taken below: a site with this cadence gets no daily snapshot.
  site(world, 'prospect', { cadence_mode: 'prospect_only' });
  const due = async () => {
    const { result } = await world.call('runs.runDue');
    const { sitesSnapshotted, errors } = result!;
    // The weekly crawl that came due as well keeps its site busy.
    const states = async () => (await world.call('jobs.list')).jobs.map(({ state }) => state);
    // Waits for the jobs that the pass has started, or a site that is still busy would be passed
    // over the next time and look as if it weren't due.
    await expect.poll(states, SOON).not.toContain('running');
    return { taken: sitesSnapshotted.toSorted(), errors };
  };
  expect(await due()).toEqual({ taken: [sydney, perth].toSorted(), errors: [] });
  expect(await due()).toEqual({ taken: [], errors: [] });
  // It was 9 in Sydney, and is 6 the next morning. Perth is three hours behind.
  letPass(world, 21 * HOUR_MS);
  expect(await due()).toEqual({ taken: [sydney], errors: [] });

  // Google's host fails as well as those of the sites. With nothing within reach, the pass blames
  // the connection of the computer, and its one error names no site.
  for (const host of ['perth.example', 'sydney.example', 'www.googleapis.com']) {
    world.internet.host(host, () => Response.error());
  }
  // Now it is 6 in Perth too, so its snapshot is due but can't be taken. Sydney had its own three
  // hours ago.
  letPass(world, 3 * HOUR_MS);
  const message = 'This computer has no internet connection. Once it has, the next snapshot makes up for it.';
  expect(await due()).toEqual({ taken: [], errors: [{ siteUid: null, message }] });
  // As after waking, when the network takes a moment.
  for (const host of ['perth.example', 'www.googleapis.com'])
    world.internet.host(host, () => new Response(''));
  // One minute later. The attempt made offline doesn't count as Perth's snapshot of the day, so it
  // is made up for without waiting for the next morning.
  letPass(world, HOUR_MS / 60);
  expect((await due()).taken).toEqual([perth]);
});

test('a snapshot in the middle of which the service was killed is taken again at once, unless it may be why', async () => {
  const world = await startWorld({ dueTasks: [dailySnapshots] });
  const siteUid = site(world, 'north');
  const taken = async () => (await world.call('runs.runDue')).result!.sitesSnapshotted;
  // Begins a run and never finishes it, then starts the service anew. That is the trace a service
  // leaves when it is killed in the middle of a snapshot.
  const killInSnapshot = () => {
    startCollectionRun(world.service.context.stores.workspace, { siteUid, runKind: SNAPSHOT_RUN });
    return world.restart();
  };
  expect(await taken()).toEqual([siteUid]);
  letPass(world, DAY_MS);
  // One run cut short is no reason to wait: the next pass takes the site, and the one after it
  // finds nothing due.
  await killInSnapshot();
  expect(await taken()).toEqual([siteUid]);
  expect(await taken()).toEqual([]);
  // After three in a row the snapshot itself may be what kills the service, so the site is left
  // alone at first. An hour later it gets another try.
  for (let times = 0; times < 3; times += 1) await killInSnapshot();
  expect(await taken()).toEqual([]);
  letPass(world, HOUR_MS);
  expect(await taken()).toEqual([siteUid]);
});

test('as long as a site stays the same its snapshots share their evidence, whatever page it shows for a missing file', async () => {
  const world = await startWorld({ dueTasks: [] });
  let visits = 0;
  // Every path gets a page with status 200 and a new number, even a file that doesn't exist. If
  // any of that text got into the evidence, the two days would differ.
  const page = () => new Response(`<!doctype html><p>Visit ${++visits}</p>`);
  world.internet.host('north.example', page);
  siteIn(world.service.context.stores.workspace, { slug: 'north' });
  for (const day of ['2026-12-08', '2026-12-09']) {
    world.clock.set(`${day}T00:00:00Z`);
    await world.call('runs.snapshot', {});
  }
  const { runs } = await world.call('runs.list');
  expect(runs).toHaveLength(2);
  // The hash is that of the stored evidence, so a single value for both runs means that they share
  // one blob.
  expect(new Set(runs.map((run) => run.payload_blob_sha256)).size).toBe(1);
});

test('a new site is called well once there are figures, or none to wait for', async () => {
  const world = await watchingWorld();
  const siteUid = site(world, 'north', { gsc_property: PROPERTY });
  await nextRound(world);
  const health = async () => (await world.call('sites.health')).sites[0];
  expect(await health()).toMatchObject({
    state: 'unknown',
    reason: 'Nothing has been collected from Search Console yet.',
  });
  // Without a property there are no figures to wait for, so the site is well at once, with no
  // further round.
  await world.call('sites.update', { siteUid, gscProperty: null });
  expect(await health()).toMatchObject({ state: 'ok' });
});

test("what Google's services have to say stands in the site's health", async () => {
  const world = await startWorld();
  const { google } = world;
  const siteUid = site(world, 'north', { gsc_property: PROPERTY });
  const snapshot = async () => (await world.call('runs.snapshot', { siteUid })).result!.outcome;
  const settings = (focus: string) => ({ view: 'settings', tab: 'data_auth', siteUid: null, focus });

  // Before the first snapshot there is neither a success nor an attempt to tell of.
  expect(await checkOf(world, siteUid, 'search_console')).toMatchObject({
    state: 'unknown',
    lastAttemptAt: null,
  });
  // The home page was read but Search Console was not, which makes the run partial. The health
  // below still counts it as a failed run.
  expect(await snapshot()).toBe('partial');
  expect(await checkOf(world, siteUid, 'search_console')).toMatchObject({
    state: 'stopped',
    detail: 'Drumel is not connected to Google. Sign in to Google in Settings, under Sign-ins and keys.',
    lastSuccessAt: null,
    target: settings('google-sign-in'),
  });
  expect((await world.call('sites.health')).sites).toMatchObject([
    { state: 'stopped', problems: [{ kind: 'run_failed', focus: 'run:1' }] },
  ]);

  const search = { query: 'vet', page: 'https://north.example/', clicks: 1, impressions: 5, position: 2 };
  // The searches go on past the present day of the world. Its Pacific date is 7 December, and a
  // day is finished about three days later, so the figures reach 4 December.
  const searches = everyDay('2026-10-01', '2026-12-31', [search]);
  google.searchConsole.properties.push({ siteUrl: PROPERTY, searches });
  await signInToGoogle(world);
  // Signing in removes the cause of the earlier failure, so the check no longer says stopped. It
  // can't say ok before a snapshot has read something.
  expect(await checkOf(world, siteUid, 'search_console')).toMatchObject({ state: 'unknown' });
  expect(await snapshot()).toBe('ok');
  const well = await checkOf(world, siteUid, 'search_console');
  expect(well).toMatchObject({
    state: 'ok',
    dataThrough: '2026-12-04',
    target: { focus: 'check:search_console' },
  });

  await world.clock.sleep(DAY_MS);
  // A used-up quota leaves work for later and is no failure: the run is partial, yet the site
  // stays ok. The last success keeps its time, and only the last attempt moves on by a day.
  google.instead('searchAnalytics', refusals.searchQuota, 10);
  expect(await snapshot()).toBe('partial');
  const { sites } = await world.call('sites.health');
  expect(sites).toMatchObject([{ state: 'ok', problems: [] }]);
  expect(await checkOf(world, siteUid, 'search_console')).toMatchObject({
    state: 'ok',
    paused: true,
    lastSuccessAt: well.lastSuccessAt,
    lastAttemptAt: '2026-12-08T22:00:00Z',
  });
});

test('one pass over what is due asks Google once, and tells of a failure once', async () => {
  const world = await startWorld();
  await signInToGoogle(world);
  const siteUid = site(world, 'north', { gsc_property: PROPERTY });
  const { result } = await world.call('runs.runDue');
  // Google knows no such property, so access is refused. The list must have exactly one error, so
  // a second report of the same refusal would fail the test.
  expect(result).toMatchObject({
    sitesSnapshotted: [siteUid],
    errors: [{ siteUid, message: expect.stringContaining('no access') }],
  });
});

test('days that could not be read, or were cut short, stand in the Inbox until they are whole', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { google, service } = world;
  await signInToGoogle(world);
  google.searchConsole.properties.push({
    siteUrl: PROPERTY,
    searches: everyDay('2026-11-01', '2026-12-07', [
      { query: 'plumber', page: 'https://north.example/', clicks: 1, impressions: 5, position: 2 },
    ]),
  });
  const siteUid = site(world, 'north', { gsc_property: PROPERTY });
  const entries = async () => {
    await world.call('runs.snapshot', { siteUid });
    const { items } = await world.call('inbox.list', { siteUid });
    return items.map(({ kind, title }) => `${kind}: ${title}`);
  };
  // Bound, since the method is replaced on its own object below and is still called from within
  // the replacement.
  const answer = google.searchConsole.answer.bind(google.searchConsole);
  google.searchConsole.answer = (path, body) => {
    const { startDate, endDate } = (body ?? {}) as Record<string, string>;
    // Only a request for this single day is refused. The totals are asked for over a range of days
    // and come through, so the survey knows of the day while its searches stay unread.
    return startDate === '2026-11-20' && endDate === startDate ? refusals.unavailable() : answer(path, body);
  };
  const unread = 'gsc_coverage: 1 day of search figures up to 4 Dec 2026 could not be read.';
  expect(await entries()).toEqual([unread]);
  google.searchConsole.answer = answer;
  // Nothing is reset by hand: the next snapshot finds the day still missing, reads it and clears
  // the entry.
  expect(await entries()).toEqual([]);

  // Writes straight into the warehouse, as if Google had cut the list of that day's searches
  // short. The bundle has no pages, so those stored before stay.
  replaceDayBundle(service.context.stores.gsc, {
    siteUid,
    date: '2026-12-01',
    dataState: 'final',
    partitions: [{ kind: 'query', filterScope: 'unfiltered', truncated: true }],
    queries: { filterScope: 'unfiltered', rows: [] },
  });
  expect(await entries()).toEqual(['gsc_coverage: Some days have more searches than Google lists']);
  await world.call('sites.update', { siteUid, gscProperty: null });
  // The snapshot within entries finds no property, and the findings about searches are deleted.
  expect(await entries()).toEqual([]);
});

test('a setting that keeps a source from being read is asked for until it is right', async () => {
  const world = await startWorld();
  // This has the form of a measurement ID, while the setting takes the number of a property, so
  // the source can't be read until it is changed.
  const siteUid = site(world, 'north', { ga4_property_id: 'G-12345' });
  const problems = async () => {
    const { sites } = await world.call('sites.health', { siteUid });
    return sites[0]!.problems.map(({ kind, focus }) => `${kind} ${focus}`);
  };
  const change = (ga4PropertyId: string | null) => world.call('sites.update', { siteUid, ga4PropertyId });
  for (let day = 0; day < 2; day += 1) await world.call('runs.snapshot', { siteUid });
  // After two failed runs the setting is asked for once, and only the latest run is named.
  expect(await problems()).toEqual(['site_settings setting:ga4_property_id', 'run_failed run:2']);
  expect(await checkOf(world, siteUid, 'ga4')).toMatchObject({
    state: 'stopped',
    target: { view: 'settings', tab: 'profile', siteUid, focus: 'setting:ga4_property_id' },
  });
  await change('12345');
  // Changing the setting is enough to clear both problems. Whether the new value works is unknown
  // until the next snapshot.
  expect(await problems()).toEqual([]);
  expect(await checkOf(world, siteUid, 'ga4')).toMatchObject({ state: 'unknown' });
  await change(null);
  await world.call('runs.snapshot', { siteUid });
  expect(await problems()).toEqual([]);
});

test('a property that is put right while a snapshot is under way is the one that counts', async () => {
  const world = await startWorld({ dueTasks: [] });
  await signInToGoogle(world);
  const { call, google, internet, service } = world;
  const siteUid = site(world, 'north', { gsc_property: 'sc-domain:old.example' });
  const searches = everyDay('2026-12-01', '2026-12-07', [
    { query: 'plumber', page: 'https://north.example/', clicks: 1, impressions: 5, position: 2 },
  ]);
  google.searchConsole.properties.push({ siteUrl: PROPERTY, searches });
  google.searchConsole.properties.push({ siteUrl: 'sc-domain:other.example', searches });
  const change = (gscProperty: string) => call('sites.update', { siteUid, gscProperty });

  // The setting changes while the home page is being fetched, before Search Console has its turn.
  // Google doesn't know the old property, so the run could not be ok if that one were still read.
  internet.host('north.example', async () => {
    await change(PROPERTY);
    return new Response('<p>Hello</p>');
  });
  expect((await call('runs.snapshot', { siteUid })).result).toMatchObject({ outcome: 'ok' });
  expect(getCurrentSource(service.context.stores.gsc, siteUid)).toMatchObject({ property: PROPERTY });

  // Puts the plain home page back, or each further visit would change the property again.
  site(world, 'north');
  await change('sc-domain:old.example');
  // Here the change comes while Google is being asked about the old property. Its refusal must not
  // count: the collector sees that the property is no longer wanted and starts over with the new
  // one.
  google.instead('searchAnalytics', async () => {
    await change(PROPERTY);
    return refusals.searchNoAccess('sc-domain:old.example');
  });
  expect((await call('runs.snapshot', { siteUid })).result).toMatchObject({ outcome: 'ok' });

  const answer = google.searchConsole.answer.bind(google.searchConsole);
  google.searchConsole.answer = (path, body) => {
    const { startDate, endDate } = (body ?? {}) as Record<string, string>;
    // Its first day is being read.
    if (startDate === endDate) void change('sc-domain:other.example');
    return answer(path, body);
  };
  await call('runs.snapshot', { siteUid });
  // The days that were left unread when the property changed belong to the one before, so they are
  // no gaps of the site.
  expect((await call('inbox.list', { siteUid })).items).toEqual([]);
  expect(await checkOf(world, siteUid, 'search_console')).toMatchObject({ state: 'ok' });
});

test('how fast the home page loads is measured with a key, by its visitors where there are enough', async () => {
  const world = await startWorld();
  const { pageSpeed } = world.google;
  const { workspace } = world.service.context.stores;
  const siteUid = site(world, 'north');
  const measured = async () => {
    await world.call('runs.snapshot', { siteUid });
    const { state, detail } = await checkOf(world, siteUid, 'page_speed');
    return `${state}: ${detail}`;
  };
  expect(await measured()).toMatch(/^off: Not measured, since no PageSpeed Insights key was saved/);
  await world.call('pagespeed.saveApiKey', { apiKey: pageSpeed.apiKey });
  // The key is accepted, but the test has no figures for this page yet, which stands for a page
  // that could not be loaded.
  expect(await measured()).toMatch(/^attention: Google's speed test could not load the page/);
  // Figures of the speed test, found by the address of the page. 4210.4 milliseconds are shown as
  // 4.2 seconds.
  pageSpeed.pages.set('https://north.example/', { lcpMs: 4210.4, cls: 0.02 });
  expect(await measured()).toBe(
    "ok: On phones the main content shows after 4.2 seconds in Google's test. Up to 2.5 is good.",
  );
  // Figures of real visitors, found by the origin, without the slash at the end. Once there are
  // some they take the place of the test's: 2.7 seconds instead of 4.2.
  pageSpeed.visitors.set('https://north.example', { lcpMs: 2710, inpMs: 180, cls: 0.05 });
  expect(await measured()).toBe(
    'ok: On phones the main content shows after 2.7 seconds for most visitors. Up to 2.5 is good.',
  );
  const figures = getLatestMetrics(workspace, siteUid, 'psi');
  // The latest value of each figure is now the visitors'. Phones and desktops show the same
  // numbers because the world holds one set for both.
  expect(Object.fromEntries(figures.map((row) => [row.metric_key, row.value_num]))).toEqual({
    mobile_lcp_ms: 2710,
    mobile_inp_ms: 180,
    mobile_cls: 0.05,
    desktop_lcp_ms: 2710,
    desktop_inp_ms: 180,
    desktop_cls: 0.05,
  });
});
