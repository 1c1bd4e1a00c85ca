import { expect, test } from 'vitest';
import { replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { indexStateOf } from '#shared/index-state.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld } from '#test/world/world.ts';
import { askAgainForPages } from './index-findings.ts';
import { runBookedInspections } from './run-inspections.ts';

const URL = 'https://acme.example/prices';
const KNOWN = {
  ...{ verdict: 'PASS', coverageState: 'Submitted and indexed', indexingState: 'INDEXING_ALLOWED' },
  ...{ googleCanonical: `${URL}/`, userCanonical: URL },
};

test('Google is asked about pages now, later, and no more than it allows', async () => {
  const world = await startWorld({ dueTasks: [runBookedInspections] });
  await signInToGoogle(world);
  const { ask } = await askBridge(world);
  const siteUrl = 'sc-domain:acme.example';
  world.google.searchConsole.properties.push({
    siteUrl,
    inspections: { [URL]: { indexStatusResult: KNOWN } },
  });
  const siteUid = siteIn(world.service.context.stores.workspace, {
    ...{ slug: 'acme', url: 'https://acme.example/', gsc_property: siteUrl },
  });
  const run = () => ask('urlInspection.run', { siteUid, urls: [URL] });
  expect(await run()).toMatchObject({
    results: [{ url: URL, coverageState: 'Submitted and indexed', canonicalDrift: true, error: null }],
    ...{ quotaUsedToday: 1, quotaDailyLimit: 2000 },
  });

  const booked = await world.call('urlInspection.run', { siteUid, urls: [URL], scheduleInHours: 1.5 });
  expect(booked).toMatchObject({ scheduled: true, results: [] });
  const inspections = async () => (await world.call('urlInspection.list', { siteUid })).inspections;
  await world.clock.sleep(HOUR_MS);
  await world.call('runs.runDue', { async: false });
  expect(await inspections()).toMatchObject([{ status: 'pending' }]);
  await world.clock.sleep(HOUR_MS);
  world.google.instead('urlInspection', () => refusals.inspectionQuota(siteUrl));
  await world.call('runs.runDue', { async: false });
  expect(await inspections()).toMatchObject([
    { status: 'pending', note: expect.stringContaining('used up') },
  ]);
  // Nobody asks again on the same day.
  const asked = world.google.askedFor('urlInspection').length;
  expect(await run()).toMatchObject({
    results: [{ error: expect.stringContaining('used up') }],
    quotaUsedToday: 2000,
  });
  expect(world.google.askedFor('urlInspection')).toHaveLength(asked);
  await world.clock.sleep(25 * HOUR_MS);
  const { result } = await world.call('runs.runDue', { async: false });
  expect(result).toMatchObject({ urlInspectionsProcessed: 1 });
  expect(await inspections()).toMatchObject([{ status: 'completed', completed_at: expect.any(String) }]);
});

test('an order keeps what Google and a visitor saw of each of its pages, the worst first', async () => {
  const world = await startWorld({ dueTasks: [] });
  await signInToGoogle(world);
  const { ask } = await askBridge(world);
  const siteUrl = 'sc-domain:acme.example';
  const said = (verdict: string, coverageState: string) => ({
    indexStatusResult: { ...KNOWN, verdict, coverageState },
  });
  const address = (path: string) => `https://acme.example${path}`;
  world.google.searchConsole.properties.push({
    siteUrl,
    inspections: {
      [address('/menu')]: said('PASS', 'Submitted and indexed'),
      [address('/prices')]: said('NEUTRAL', 'Not found (404)'),
    },
  });
  const siteUid = siteIn(world.service.context.stores.workspace, {
    ...{ slug: 'acme', url: 'https://acme.example/', gsc_property: siteUrl },
  });
  const targetUrls = ['/menu', '/prices', '/about'];
  const { workOrder } = await world.call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Pages', targetUrls },
  });
  const { id: workOrderId } = workOrder;
  const pages = async () => {
    const sql = `SELECT target_url, canary_passed, canary_http_status, url_inspection_verdict FROM v_work_order_pages ORDER BY page_index`;
    return (await world.call('query.execute', { sql })).rows.map((row) => Object.values(row));
  };

  world.google.instead('urlInspection', refusals.inspectionNoAccess);
  for (const paths of [['/about'], ['/menu', '/prices']]) {
    await world.call('urlInspection.run', { siteUid, workOrderId, urls: paths.map(address) });
  }
  world.internet.host(
    'acme.example',
    ({ url }) => new Response('', { status: url.endsWith('/menu') ? 200 : 410 }),
  );
  for (const url of ['/prices', '/menu']) await world.call('canary.verify', { siteUid, workOrderId, url });
  expect(await pages()).toEqual([
    ['/menu', 0, 200, 'PASS'],
    ['/prices', 0, 410, 'NEUTRAL'],
    ['/about', null, null, null],
  ]);
  const { workOrders } = await ask('workOrders.list', { siteUid });
  expect(workOrders).toMatchObject([
    { url_inspection_summary: 'Not found (404)', canary_result: { passed: false, httpStatus: 410 } },
  ]);
});

test('pages that Google leaves out are in the Inbox until it takes them in, however late', async () => {
  const world = await startWorld({ dueTasks: [runBookedInspections, askAgainForPages] });
  await signInToGoogle(world);
  const { ask } = await askBridge(world);
  const siteUrl = 'sc-domain:acme.example';
  const inspections: Record<string, object> = {};
  world.google.searchConsole.properties.push({ siteUrl, inspections });
  const { site } = await world.call('sites.create', {
    ...{
      slug: 'acme',
      name: 'Acme',
      domain: 'acme.example',
      url: 'https://acme.example/',
      gscProperty: siteUrl,
    },
  });
  const siteUid = site.site_uid;
  const address = (path: string) => `https://acme.example${path}`;
  const says = (path: string, verdict: string, coverageState: string) => {
    inspections[address(path)] = { indexStatusResult: { verdict, coverageState } };
  };
  const entries = async () => {
    const { items } = await ask('inbox.list', { siteUid });
    return items.flatMap(({ kind, title, detail }) =>
      kind === 'index_problem' ? `${title}: ${detail}` : [],
    );
  };
  const pass = async (days: number) => {
    await world.clock.sleep(days * 24 * HOUR_MS);
    await world.call('runs.runDue');
  };
  const leftOut = (page: string, words: string) =>
    `Google has not indexed ${page}: It says “${words}”, and is asked again every week.`;

  says('/old', 'NEUTRAL', 'Page with redirect');
  says('/print', 'NEUTRAL', 'Alternate page with proper canonical tag');
  says('/menu', 'PASS', 'Submitted and indexed');
  world.internet.host(
    'acme.example',
    () => new Response('Hello', { headers: { 'content-type': 'text/html' } }),
  );
  // Google lists no sitemap.
  for (const path of ['/', '/old', '/print', '/menu', '/sitemap.xml']) {
    await ask('canary.verify', { siteUid, url: address(path), scheduleUrlInspection72h: true });
  }
  await pass(4);
  expect(await entries()).toEqual([leftOut('the home page', 'URL is unknown to Google')]);
  const { inspections: booked } = await ask('urlInspection.list', { siteUid });
  expect(booked.flatMap(({ said }) => said.map(indexStateOf)).sort()).toEqual([
    ...['indexed', 'left_out', 'left_out', 'replaced', 'replaced'],
  ]);

  // Nothing is said of a page in between, and another is asked about by hand.
  says('/', 'VERDICT_UNSPECIFIED', 'Unknown');
  says('/menu', 'FAIL', 'Server error (5xx)');
  await pass(8);
  await ask('urlInspection.run', { siteUid, urls: [address('/menu')] });
  const both = [leftOut('/menu', 'Server error (5xx)'), leftOut('the home page', 'URL is unknown to Google')];
  expect((await entries()).sort()).toEqual(both);
  says('/', 'PASS', 'Submitted and indexed');
  says('/menu', 'NEUTRAL', 'Page with redirect');
  await pass(1);
  expect(await entries()).toEqual(both.slice(0, 1));
  const asked = world.google.askedFor('urlInspection').length;
  await pass(2);
  expect(world.google.askedFor('urlInspection')).toHaveLength(asked);
  await pass(5);
  expect(await entries()).toEqual([]);
});

test('a site can be removed while Google is asked about its pages', async () => {
  const world = await startWorld({ dueTasks: [] });
  await signInToGoogle(world);
  const siteUrl = 'sc-domain:acme.example';
  world.google.searchConsole.properties.push({ siteUrl });
  const { site } = await world.call('sites.create', {
    ...{ slug: 'acme', name: 'Acme', domain: 'acme.example', url: 'https://acme.example/' },
    gscProperty: siteUrl,
  });
  const siteUid = site.site_uid;
  world.google.instead('urlInspection', async () => {
    await world.call('sites.delete', { siteUid, confirm: 'purge acme' });
    return Response.json({ inspectionResult: { indexStatusResult: { ...KNOWN, verdict: 'NEUTRAL' } } });
  });
  const { results } = await world.call('urlInspection.run', { siteUid, urls: [URL] });
  expect(results).toMatchObject([{ verdict: 'NEUTRAL' }]);
  expect((await world.call('sites.list')).sites).toEqual([]);
});

test('a page that Google leaves out is asked about again however many others wait, and forgotten with the property', async () => {
  const world = await startWorld({ dueTasks: [askAgainForPages] });
  await signInToGoogle(world);
  const siteUrl = 'sc-domain:acme.example';
  world.google.searchConsole.properties.push({ siteUrl });
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { url: 'https://acme.example/', gsc_property: siteUrl });
  await world.call('urlInspection.run', { siteUid, urls: [URL] });
  const told = async () => (await world.call('triage.list', { siteUid })).items.map(({ kind }) => kind);
  expect(await told()).toEqual(['index_problem']);

  await world.clock.sleep(8 * 24 * HOUR_MS);
  const other = siteIn(workspace, { slug: 'other' });
  const found = { severity: 'medium', title: 'Google has not indexed it', detail: '' } as const;
  const others = Array.from({ length: 2_000 }, (_, page) => ({
    ...found,
    pageUrl: `https://other.example/${page}`,
  }));
  replaceFindingsForKind(workspace, other, 'url_inspection', others);
  const asked = world.google.askedFor('urlInspection').length;
  await world.call('runs.runDue');
  expect(world.google.askedFor('urlInspection')).toHaveLength(asked + 1);

  await world.call('sites.update', { siteUid, gscProperty: null });
  expect(await told()).toEqual([]);
});
