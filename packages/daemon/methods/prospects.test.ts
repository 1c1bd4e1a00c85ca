/*
 * Checks the audit of a prospect's website from price to finished page. An audit takes two steps:
 * prospect.audit only returns a preview with its price, and paid.confirm starts the job that
 * visits the site, runs any paid checks and writes the page to send. The tests set up pretend
 * hosts and a pretend provider, go through both steps, and then compare the job's result, the
 * prospect list and the written page. Several also count what the provider was asked, as nothing
 * may be bought before confirmation or beyond what was shown.
 */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { LONGEST_MS } from '#test/support/patience.ts';
import { pretendEnv } from '#test/support/pretend.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { StandInDataForSeo } from '#test/world/dataforseo/dataforseo.ts';
import { startWorld } from '#test/world/world.ts';
import { isDue } from '../jobs/due-task.ts';
import { owedPitches } from '../paid/collect/owed-pitches.ts';

/**
 * The address is left out because price takes it as an argument of its own, with HOST as the
 * default.
 */
type Audit = Omit<DaemonInput<'prospect.audit'>, 'url'>;

const HOST = 'coastal-roofing.example';
/**
 * Has a title, a heading and some text, but names neither the trade nor the suburb, which the page
 * is later expected to point out.
 */
const home = `<title>Home</title><h1>Welcome</h1><p>${'We look after your place. '.repeat(10)}</p>`;

/**
 * Gives each test a world with one working site and three helpers: price gets a preview, confirm
 * runs it to its end, and list reads the prospects. A refused confirmation rejects, while a job
 * that starts and fails comes back with the state failed, so the tests check these two
 * differently.
 */
async function startPitching({ withLogin = true } = {}) {
  const world = await startWorld({ dueTasks: [] });
  const provider = new StandInDataForSeo(world.internet);
  const [login, password] = provider.login.split(':');
  // Without a stored login the same audit is still possible, but priced at 0 with its paid checks
  // marked as not set up.
  if (withLogin) await world.secrets.save('dataforseo', JSON.stringify({ login, password }));
  world.internet.host(HOST, ({ url }) =>
    url.endsWith('/robots.txt')
      ? new Response('User-agent: *\nAllow: /')
      : new Response(home, { headers: { 'content-type': 'text/html' } }),
  );
  const price = async (more: Audit = {}, url = HOST) => {
    const about = { trade: 'Roof restoration', locality: 'Joondalup, WA 6027' };
    const { result } = await world.call('prospect.audit', { url, ...about, ...more });
    return result!;
  };
  const confirm = async (previewId: string) => {
    // With async the call returns as soon as the job exists, and the wait is left to jobs.wait
    // with its own long timeout.
    const { job } = await world.call('paid.confirm', { previewId, async: true });
    return (await world.call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS })).job;
  };
  const list = async () => (await world.call('prospect.list')).prospects;
  return { world, provider, price, confirm, list };
}

test('a free look asks the paid provider nothing and gives a page to send', async () => {
  const { world, provider, price, confirm, list } = await startPitching({ withLogin: false });
  await world.secrets.save('pagespeed-insights', world.google.pageSpeed.apiKey);
  world.google.pageSpeed.pages.set(`https://${HOST}/`, { lcpMs: 6_180 });
  const priced = await price();
  expect(priced).toMatchObject({ paidChecks: 'not_set_up', estimatedMicros: 0, preview: { siteUid: null } });
  // Asking for a price must leave no prospect behind; one appears only after confirmation.
  expect(await list()).toEqual([]);

  // Somebody has tidied up.
  rmSync(join(world.dataDir, 'reports'), { recursive: true });
  // The reports folder is gone by now, so the job has to make it again before it can write the
  // page.
  const job = await confirm(priced.preview!.previewId);
  expect(job).toMatchObject({
    state: 'succeeded',
    result: { actualMicros: 0, summary: { title: 'Home', h1: 'Welcome' } },
  });
  expect(provider.asked).toEqual([]);
  const [prospect] = await list();
  // Null means that nobody looked, unlike 0, which would say that the business was looked for and
  // not found.
  expect(prospect).toMatchObject({
    site: { client_group: 'prospect', domain: HOST },
    httpStatus: 200,
    psiMobileLcpMs: 6_180,
    mapsTop3Count: null,
    aioCitedCount: null,
  });
  const page = readFileSync(prospect!.latestPitchPath!, 'utf8');
  // The measured 6,180 ms are shown in seconds, rounded to one decimal.
  expect(page).toContain('6.2<span> seconds</span>');
  expect(page).toContain('It says neither <b>roof restoration</b> nor <b>Joondalup</b>.');
  expect(page).not.toContain('On Google Maps');
  const { sites } = await world.call('sites.health', { siteUid: prospect!.site.site_uid });
  expect(sites[0]!.checks[0]).toMatchObject({
    key: 'answering',
    state: 'ok',
    detail: 'The home page answers.',
  });
});

test('a home page is told what it lacks, unless it says nothing by itself', async () => {
  const { world, price, confirm } = await startPitching({ withLogin: false });
  // Each call changes what the host serves and audits it anew, so the cases share one prospect but
  // not their findings.
  const issuesOf = async (html: string) => {
    const answer = () => new Response(html, { headers: { 'content-type': 'text/html' } });
    world.internet.host('untitled.example', answer);
    const { result } = await confirm((await price({}, 'untitled.example')).preview!.previewId);
    return (result as { summary: { issues: string[] } }).summary.issues;
  };
  const script = '<script src="/all.js"></script>';
  // A script alone excuses nothing: the page still has text of its own, so the missing title is
  // reported.
  expect(await issuesOf(home.replace('<title>Home</title>', script))).toEqual([
    'The home page has no title.',
  ]);
  // Here the content appears only inside noscript and a script fills the empty element, so what is
  // missing from the HTML proves nothing.
  expect(await issuesOf(`<div id="app"></div><noscript>${home}</noscript>${script}`)).toEqual([]);
  // A logo, or what a script types there.
  for (const inside of ['<a href="/"><img src="logo.png"></a>', '']) {
    // The heading has no text, yet it exists and draws no complaint. What remains is a remark on
    // the title, which is just Home.
    expect(await issuesOf(home.replace('Welcome', inside))).toEqual([expect.stringContaining('title')]);
  }
  // A heading inside an HTML comment doesn't count, and an h2 doesn't stand in for the h1.
  expect(await issuesOf(`<!-- <h1>Welcome</h1> -->${home.replaceAll('h1', 'h2')}`)).toEqual([
    expect.stringContaining('title'),
    expect.stringContaining('heading'),
  ]);
  // A page that merely sends visitors on has nothing to be judged by.
  expect(await issuesOf('<meta http-equiv="refresh" content="0; url=/shop/">')).toEqual([]);
});

test('a site that only answers with www. is found there', async () => {
  const { world, price, confirm } = await startPitching({ withLogin: false });
  world.internet.host(
    'www.only.example',
    () => new Response(home, { headers: { 'content-type': 'text/html' } }),
  );
  const { preview } = await price({}, 'only.example');
  expect(await confirm(preview!.previewId)).toMatchObject({
    state: 'succeeded',
    result: { summary: { url: 'https://www.only.example', domain: 'only.example', title: 'Home' } },
  });
});

/**
 * The middle of the map grid; the tests that pass it get 25 map searches on top of the 4 ordinary
 * ones.
 */
const centre = { centerLat: -31.745, centerLng: 115.766 };
const listing = {
  ...{ type: 'maps_search', rank_group: 2, title: 'Coastal', domain: `www.${HOST}` },
  url: `https://www.${HOST}/`,
};
/**
 * The AI Overview cites only a rival, and the business itself stands seventh among the ordinary
 * results.
 */
const results = [
  { type: 'ai_overview', references: [{ domain: 'rival.example', url: 'https://rival.example/' }] },
  { type: 'organic', rank_group: 7, domain: HOST, url: `https://${HOST}/` },
];

test('paid checks are sent as they were shown, and their results are kept with the prospect', async () => {
  const { world, provider, price, confirm, list } = await startPitching();
  provider.pages.set('roof repairs joondalup', results);
  provider.pages.set('roof repairs', [listing]);
  const priced = await price({ mode: 'live', ...centre });
  // Four searches at 4,000 and 25 map points at 2,000 make 66,000 micros.
  expect(priced).toMatchObject({ paidChecks: 'included', estimatedMicros: 4 * 4_000 + 25 * 2_000 });
  expect(provider.asked).toEqual([]);
  const job = await confirm(priced.preview!.previewId);
  // What the job reports as spent must equal what the provider charged, not the estimate.
  expect(job).toMatchObject({ state: 'succeeded', result: { actualMicros: provider.chargedMicros } });
  const [prospect] = await list();
  // The listing is second at each of the 25 points, so all are in the top 3. The citation count is
  // 0 and not null, because an overview was read and named others.
  expect(prospect).toMatchObject({ mapsTop3Count: 25, mapsTotalPins: 25, aioCitedCount: 0 });
  const page = readFileSync(prospect!.latestPitchPath!, 'utf8');
  expect(page).toContain('25<span> of 25</span>');
  expect(page).toContain('<b>place 7</b>');
  expect(page).toContain('leads to others, not to you');

  await world.call('settings.updateSpendCaps', { runCapMicros: 1_000, dailyCapMicros: 1_000 });
  // Caps don't stop a preview from being made; it names those that the price would break.
  expect((await price({ trade: 'Plumber' })).preview!.caps.exceeds).toEqual(['run', 'daily']);
  const asked = provider.asked.length;
  // With a login and a map centre present, freeOnly alone must bring the price to 0, keep within
  // the tiny caps and send the provider nothing more.
  const free = await price({ ...centre, freeOnly: true });
  expect(free).toMatchObject({
    paidChecks: 'free_only',
    estimatedMicros: 0,
    preview: { caps: { exceeds: [] } },
  });
  expect(await confirm(free.preview!.previewId)).toMatchObject({ state: 'succeeded' });
  expect(provider.asked).toHaveLength(asked);
});

test('an AI Overview that could not be read is held against nobody', async () => {
  const { provider, price, confirm, list } = await startPitching();
  // The other searches show none.
  provider.pages.set('roof repairs joondalup', [{ type: 'ai_overview' }, results[1]!]);
  // The overview comes without references, so whether it cites the business is unknown. The count
  // must be null, as a 0 would put a claim on the page that nobody checked.
  await confirm((await price({ mode: 'live' })).preview!.previewId);
  const [prospect] = await list();
  expect(prospect).toMatchObject({ aioCitedCount: null });
  const page = readFileSync(prospect!.latestPitchPath!, 'utf8');
  expect(page).toContain('<b>place 7</b>');
  expect(page).not.toContain('AI answer');
});

test('a business that is nowhere on the map is told as that, but not to itself', async () => {
  const { price, confirm, list } = await startPitching();
  const { result } = await confirm((await price({ mode: 'live', ...centre })).preview!.previewId);
  // The map was searched and nothing found, so the counts are a real 0 of 25 in both the result
  // and the list.
  const counts = { mapsTop3Count: 0, mapsTotalPins: 25 };
  expect(result).toMatchObject({ summary: counts });
  const [prospect] = await list();
  expect(prospect).toMatchObject(counts);
  // It may have a listing under another name.
  expect(readFileSync(prospect!.latestPitchPath!, 'utf8')).not.toContain('On Google Maps');
});

test('a new prospect gets the default monthly cap, and its price is held against it', async () => {
  const { world, price, confirm, list } = await startPitching();
  await world.call('settings.updateSpendCaps', { defaultMonthlySiteCapMicros: 10_000 });
  // There is no site yet whose own budget could apply, so the default for new sites is used. The
  // 25 map points and 4 searches cost more than 10,000.
  const over = (await price(centre)).preview!;
  expect(over).toMatchObject({ siteUid: null, caps: { exceeds: ['site_monthly'] } });
  await expect(confirm(over.previewId)).rejects.toMatchObject({ code: 'spend_cap' });
  // The refusal comes before anything is created, so no half-made prospect is left in the list.
  expect(await list()).toEqual([]);
  await confirm((await price({ freeOnly: true })).preview!.previewId);
  // The default is copied into the site when it is made, and a free audit is enough for that.
  expect((await list())[0]!.site.monthly_budget_micros).toBe(10_000);
});

test('AI Overviews are counted as the latest audit found them', async () => {
  const { world, list } = await startPitching();
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { client_group: 'prospect' });
  // The older observation was cited and the newer one was not. Adding up both dates would give 1,
  // but only the newest counts.
  const search = { siteUid, kind: 'serp_google', aioPresent: true } as const;
  insertRankObservations(workspace, [
    { ...search, queryText: 'plumber', observedDate: '2026-10-01', aioCited: true },
    { ...search, queryText: 'roofer', observedDate: '2026-12-01', aioCited: false },
  ]);
  expect(await list()).toMatchObject([{ aioCitedCount: 0 }]);
});

test('what a stopped service had paid for is collected later, and then the page is written', async () => {
  const { world, provider, price, list } = await startPitching();
  provider.pages.set('roof repairs joondalup', results);
  provider.pages.set('roof repairs', [listing]);
  const { preview } = await price(centre);
  // Settles once all 29 tasks are booked, so that the restart falls after ordering and before the
  // results are in.
  const { promise: booked, resolve } = Promise.withResolvers<void>();
  provider.at = (moment) => {
    // The searches go out first, and then the grid.
    if (moment === 'booked' && provider.book.length === 4 + 25) resolve();
  };
  // The confirm helper would wait for the end of a job that is about to be cut off.
  await world.call('paid.confirm', { previewId: preview!.previewId, async: true });
  await booked;
  await world.restart();
  // The new service has to finish from what was stored: it collects the booked results and then
  // writes the page that the stopped job never got to.
  await world.call('runs.dfs', { action: 'collect_pending' });
  const [prospect] = await list();
  expect(prospect).toMatchObject({ mapsTotalPins: 25, httpStatus: 200 });
  expect(readFileSync(prospect!.latestPitchPath!, 'utf8')).toContain('25<span> of 25</span>');
  // Still 29 tasks: results are fetched for those already booked, and none is ordered a second
  // time.
  expect(provider.book).toHaveLength(4 + 25);
});

test('a second audit keeps the date to decide, bears the branding chosen since, and a client is left alone', async () => {
  // Sydney is 11 hours ahead of UTC at this time of year, so the local day and the UTC day differ
  // for much of the test.
  pretendEnv({ TZ: 'Australia/Sydney' });
  const { world, price, confirm, list } = await startPitching({ withLogin: false });
  await confirm((await price()).preview!.previewId);
  const [first] = await list();
  // It is the morning of the 8th there, and still the 7th in UTC.
  const decideBy = first!.site.prospect_expires_at!;
  expect(decideBy).toMatch(/^2027-01-07/);
  const due = async () =>
    (await world.call('inbox.list')).items.filter(({ kind }) => kind === 'prospect_expired');
  // 12:59 UTC is 23:59 on the 6th in Sydney. One minute later the 7th begins there and the entry
  // is due, though it is still the 6th in UTC.
  world.clock.set('2027-01-06T12:59:00Z');
  expect(await due()).toEqual([]);
  world.clock.set('2027-01-06T13:00:00Z');
  const entry = { due_date: '2027-01-07', detail: 'You wanted to decide by 7 Jan 2027.' };
  expect(await due()).toMatchObject([entry]);

  const branding = { enabled: true, agencyName: 'Salt & Sea' };
  await world.call('reports.saveBranding', { siteUid: first!.site.site_uid, branding });
  await confirm((await price({}, `https://www.${HOST}/contact`)).preview!.previewId);
  const [again, ...others] = await list();
  expect(others).toEqual([]);
  // The name goes into HTML, so its ampersand has to arrive escaped.
  expect(readFileSync(again!.latestPitchPath!, 'utf8')).toContain('Salt &amp; Sea');
  expect(again!.site).toMatchObject({ site_uid: first!.site.site_uid, prospect_expires_at: decideBy });

  // Priced while the site is still a prospect and confirmed after it has become a client, so the
  // check at pricing is not enough.
  const late = await price();
  const siteUid = first!.site.site_uid;
  const { site } = await world.call('prospect.promote', { siteUid, hasGbp: true });
  expect(site).toMatchObject({ site_uid: siteUid, client_group: 'local_client', prospect_expires_at: null });
  expect(await list()).toEqual([]);
  await expect(confirm(late.preview!.previewId)).rejects.toMatchObject({ code: 'conflict' });
  await expect(price()).rejects.toMatchObject({ code: 'conflict' });
  // Neither refused attempt may have changed the client's record.
  expect((await world.call('sites.get', { siteUid })).site).toEqual(site);
});

test('a site on a private network is never visited, and nothing is paid for it', async () => {
  const { world, provider, price, confirm } = await startPitching();
  // A private address written out is refused at pricing, before there is a preview to confirm.
  await expect(price({}, 'http://192.168.0.10/shop')).rejects.toMatchObject({ code: 'invalid_input' });
  // A name shows where it leads only when it is looked up, so these two can be priced and fail
  // once the job visits them.
  world.internet.leads('inside.example', '10.0.0.7');
  // The first host may be visited; it is the redirect that leads to the machine itself, so each
  // hop has to be checked and not just the first.
  world.internet.host('moved.example', ({ url }) =>
    url.endsWith('/robots.txt') ? new Response('') : Response.redirect('https://www.moved.example/'),
  );
  world.internet.leads('www.moved.example', '127.0.0.1');
  for (const url of ['inside.example', 'moved.example']) {
    const { preview } = await price({}, url);
    expect(await confirm(preview!.previewId)).toMatchObject({
      state: 'failed',
      error: { code: 'ssrf_blocked' },
    });
  }
  // A login is stored here, so this shows that the paid checks are not sent when the visit is
  // blocked.
  expect(provider.asked).toEqual([]);
});

test('a site that turns programs away is not called broken, and Google still measures it', async () => {
  const { world, price, confirm, list } = await startPitching({ withLogin: false });
  await world.secrets.save('pagespeed-insights', world.google.pageSpeed.apiKey);
  // Google's measurement is separate from the visit, so it can succeed where the site turns the
  // audit away.
  world.google.pageSpeed.pages.set('https://guarded.example/', { lcpMs: 3_100 });
  world.internet.host('guarded.example', ({ url }) =>
    url.endsWith('/robots.txt') ? new Response('') : new Response('Are you human?', { status: 403 }),
  );
  const { result } = await confirm((await price({}, 'guarded.example')).preview!.previewId);
  // The 403 stays in the summary for the user, but the only issue is the loading time: 3,100 ms,
  // shown as 3.1 seconds. The page for the prospect leaves the 403 out.
  expect(result).toMatchObject({
    summary: { httpStatus: 403, issues: [expect.stringContaining('3.1 seconds')] },
  });
  const page = readFileSync((await list())[0]!.latestPitchPath!, 'utf8');
  expect(page).toContain('3.1<span> seconds</span>');
  expect(page).not.toContain('403');

  // Where nothing at all could be seen there is no page, and none is owed.
  world.internet.host('shut.example', () => new Response('', { status: 503 }));
  // The host answers 503 and Google has no figures for it, so the job ends without a page path.
  const { result: unseen } = await confirm((await price({}, 'shut.example')).preview!.previewId);
  expect(unseen).toMatchObject({ pitchHtmlPath: null });
  // Pages still owed are written by a later task. If this audit counted as owed, that task would
  // stay due with nothing to write.
  expect(isDue(owedPitches, world.service.context)).toBe(false);
});

test('a bare domain that only leads to the secure “www.” is not called insecure', async () => {
  const { world, price, confirm, list } = await startPitching({ withLogin: false });
  const leadOn = ({ url }: { url: string }) =>
    Response.redirect(`https://www.bare.example${new URL(url).pathname}`);
  // No trusted connection is offered on the bare name itself; only the address it leads to is
  // secure.
  world.internet.host('bare.example', leadOn, { isTrusted: false });
  world.internet.host(
    'www.bare.example',
    () => new Response(home, { headers: { 'content-type': 'text/html' } }),
  );
  await confirm((await price({}, 'bare.example')).preview!.previewId);
  const [prospect] = await list();
  // The site is stored under the address where the visit ended, and that is the one to judge the
  // connection by.
  expect(prospect).toMatchObject({ httpStatus: 200, site: { url: 'https://www.bare.example' } });
  const { latestPitchPath: path } = prospect!;
  expect(path === null ? '' : readFileSync(path, 'utf8')).not.toContain('not secure');
});

test('a site without a secure connection that asks not to be listed is still looked at, and its page says so', async () => {
  const { world, price, confirm, list } = await startPitching({ withLogin: false });
  // Each request gets this page with a noindex header. The header is about being listed, not about
  // being visited, so the audit goes on.
  world.internet.host(
    'old-shop.example',
    () => new Response(home, { headers: { 'content-type': 'text/html', 'x-robots-tag': 'noindex' } }),
    { isTrusted: false },
  );
  await confirm((await price({}, 'old-shop.example')).preview!.previewId);
  const [prospect] = await list();
  expect(prospect).toMatchObject({ httpStatus: 200, lastRunAt: expect.any(String) });
  const page = readFileSync(prospect!.latestPitchPath!, 'utf8');
  // Both faults must appear, and the reassuring sentence must not stand beside them.
  expect(page).toContain('Browsers call your site “not secure”');
  expect(page).toContain('asks search engines not to list it');
  expect(page).not.toContain('Nothing stands in the way');
});
