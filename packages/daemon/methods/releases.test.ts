import { expect, test } from 'vitest';
import { activateSource } from '#engine/storage/warehouse/sources.ts';
import { createRelease, getRelease } from '#engine/storage/workspace/releases.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import type { AgentCaller } from '../caller.ts';

type Request = DaemonInput<'releases.manage'>;

const sydney = { time_zone: 'Australia/Sydney' };
const agent: AgentCaller = { role: 'profile', profileId: 'p1', name: 'Codex', grants: ['read', 'write'] };

test('more releases than fit into one answer leave the newest in view', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace, { slug: 'north' });
  const affectedPrefixes = Array.from({ length: 200 }, (_, page) => `/${page}${'x'.repeat(900)}`);
  for (let at = 0; at < 50; at += 1) {
    await call('releases.manage', { action: 'log', siteUid, label: `Release ${at}`, affectedPrefixes });
  }
  const { releases, verdictCards } = await call('releases.list', { siteUid });
  expect(releases.length).toBeLessThan(50);
  expect(releases[0]!.label).toBe('Release 49');
  expect(verdictCards).toHaveLength(releases.length);
});

test('a release that names pages freezes them until it is read back, and one of the whole site nothing', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace, { slug: 'north' });
  const log = async (more: Partial<Request>) =>
    (
      await call('releases.manage', {
        action: 'log',
        siteUid,
        releaseDate: '2026-12-01',
        label: 'x',
        ...more,
      })
    ).release;
  const typed = [
    'services/',
    'https://www.north.example/pricing?utm_source=x',
    'north.example/about',
    ' ',
    '/services',
    '/Café%20menu/',
    'Café%20menu',
  ];
  expect(await log({ affectedPrefixes: typed, commitSha: ' ABC1234 ', label: ' New prices ' })).toMatchObject(
    {
      affected_prefixes_json: '["/services","/pricing","/about","/Caf%C3%A9%20menu"]',
      label: 'New prices',
      commit_sha: 'abc1234',
      freeze_active: 1,
      post_crawl_read_date: '2026-12-18',
      verdict_is_final: 0,
      verdict_ready_date: null,
    },
  );
  expect(await log({ affectedPrefixes: ['/', 'https://north.example', 'home'] })).toMatchObject({
    affected_prefixes_json: '["/"]',
    freeze_active: 0,
  });
  expect(await log({ freezeActive: true, postCrawlReadDate: null })).toMatchObject({
    freeze_active: 1,
    post_crawl_read_date: null,
  });
  expect((await call('releases.list', { siteUid })).activeFreeze).toEqual({ active: true, until: null });

  const refusals: Partial<Request>[] = [
    { label: ' ' },
    { label: 'x'.repeat(161) },
    { releaseDate: '2026-02-30' },
    { releaseDate: 'next week' },
    { releaseDate: '2099-12-01' },
    { affectedPrefixes: ['/services /pricing'] },
    { commitSha: 'main; rm' },
    { affectedPrefixes: ['https://south.example/services'] },
    { postCrawlReadDate: 'soon' },
  ];
  for (const refused of refusals) {
    await expect(log(refused), JSON.stringify(refused)).rejects.toMatchObject({ code: 'invalid_input' });
  }
  expect((await call('releases.list', { siteUid })).releases).toHaveLength(3);
});

test('a lifted freeze comes back as it was, and one that is over gets a new end', async () => {
  const { call, service, clock } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace, sydney);
  const { release } = await call('releases.manage', {
    action: 'log',
    siteUid,
    releaseDate: '2026-12-01',
    label: 'x',
    affectedPrefixes: ['/a'],
  });
  const act = async (action: Request['action']) =>
    (await call('releases.manage', { action, releaseId: release.id })).release;
  expect(await act('lift_freeze')).toMatchObject({ freeze_active: 0, post_crawl_read_date: '2026-12-18' });
  expect(await act('set_freeze')).toMatchObject({ freeze_active: 1, post_crawl_read_date: '2026-12-18' });
  clock.set('2026-12-18T22:00:00Z');
  expect(await call('releases.list', { siteUid })).toMatchObject({
    releases: [{ freeze_active: 1 }],
    verdictCards: [{ freezeActive: false }],
    activeFreeze: { active: false, until: null },
  });
  expect(await act('set_freeze')).toMatchObject({ freeze_active: 1, post_crawl_read_date: '2027-01-05' });
});

test('agents log and evaluate releases; freezes and verdicts are for the owner', async () => {
  const { service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  const asAgent = (request: Request) => service.dispatcher.dispatch('releases.manage', request, agent);
  await asAgent({ action: 'log', siteUid, label: 'x', affectedPrefixes: ['/a'] });
  await asAgent({ action: 'evaluate_verdict', releaseId: 1 });
  const acts: Request[] = [
    { action: 'set_freeze', releaseId: 1 },
    { action: 'lift_freeze', releaseId: 1 },
    { action: 'sign_off_verdict', releaseId: 1, verdict: 'worked' },
    { action: 'log', siteUid, label: 'y', freezeActive: false },
    { action: 'log', siteUid, label: 'y', affectedPrefixes: ['/a'], postCrawlReadDate: null },
  ];
  for (const act of acts) await expect(asAgent(act)).rejects.toMatchObject({ code: 'forbidden' });
  // It would freeze its pages until then.
  const ahead: Request = { action: 'log', siteUid, label: 'z', affectedPrefixes: ['/a'] };
  const today = new Date().toISOString().slice(0, 10);
  for (const releaseDate of [addDays(today, 2), `${today} `, '2036-01-01']) {
    await expect(asAgent({ ...ahead, releaseDate })).rejects.toMatchObject({ code: 'invalid_input' });
  }
  await expect(asAgent({ action: 'evaluate_verdict', releaseId: 1, slug: 'gone' })).rejects.toMatchObject({
    code: 'not_found',
  });
});

test('a sign-off keeps the evidence of its day, until the whole window has come in', async () => {
  const { call, service, clock } = await startWorld();
  const { stores } = service.context;
  const day = (date: string) => {
    const clicks = date > '2026-11-24' ? 40 : 20;
    // The releases touched only what is below /services, whose clicks stay the same.
    return { clicks, pages: { '/services': 5, '/services/taps': 5, '/services-old': clicks, '/': clicks } };
  };
  const siteUid = searchedSite(stores, 'north', { last: '2026-12-04', count: 40, day }, sydney);
  const log = async (affectedPrefixes: string[]) =>
    (
      await call('releases.manage', {
        action: 'log',
        siteUid,
        releaseDate: '2026-11-24',
        label: 'x',
        affectedPrefixes,
      })
    ).release.id;
  const [whole, pages] = [await log([]), await log(['/services/'])];
  const merged = createRelease(stores.workspace, {
    siteUid,
    releaseDate: '2026-11-24',
    label: 'Merged',
    detectionSource: 'pr_merge',
  });
  const cards = async () =>
    new Map((await call('releases.list', { siteUid })).verdictCards.map((card) => [card.releaseId, card]));
  const before = await cards();
  expect(before.get(whole)).toMatchObject({
    verdict: 'worked',
    windowDays: 7,
    preClicks: 140,
    postClicks: 280,
    isFinal: false,
  });
  expect(before.get(pages)).toMatchObject({ verdict: 'inconclusive', preClicks: 70, postClicks: 70 });
  expect(before.has(merged.id)).toBe(false);

  const signed = await call('releases.manage', {
    action: 'sign_off_verdict',
    releaseId: pages,
    verdict: 'regressed',
  });
  expect(signed.release).toMatchObject({
    verdict: 'regressed',
    freeze_active: 0,
    verdict_is_final: 0,
    verdict_ready_date: '2026-12-11',
  });
  expect(JSON.parse(signed.release.verdict_metrics_json!)).toMatchObject({
    readback: { is_final: false, ready_date: '2026-12-11', as_of_date: '2026-12-08' },
  });
  const card = { verdict: 'regressed', evidenceSource: 'signed', postClicks: 70, windowDays: 7 };
  expect((await cards()).get(pages)).toMatchObject(card);

  clock.set('2026-12-11T22:00:00Z');
  addSearchDays(stores, siteUid, 'https://north.example', { last: '2026-12-08', count: 4, day });
  expect((await cards()).get(pages)).toMatchObject({
    verdict: 'inconclusive',
    evidenceSource: 'reevaluated',
    provisionalSignedVerdict: 'regressed',
    isFinal: true,
    windowDays: 14,
  });
  expect(getRelease(stores.workspace, pages)).toMatchObject({ verdict: 'regressed' });

  // A new property has no figures of that time, which take nothing from the evidence.
  const property = 'https://north.example/';
  await call('sites.update', { siteUid, gscProperty: property });
  activateSource(stores.gsc, siteUid, property);
  addSearchDays(stores, siteUid, 'https://north.example', { last: '2026-12-08', count: 7, day });
  expect((await cards()).get(pages)).toMatchObject(card);
});

test('figures that begin after a release take nothing from the verdict that was signed without any', async () => {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'north', { last: '2026-12-04', count: 0, day: () => null });
  const release = { siteUid, releaseDate: '2026-10-01', label: 'New menu' };
  const { release: logged } = await call('releases.manage', { action: 'log', ...release });
  await call('releases.manage', { action: 'sign_off_verdict', releaseId: logged.id, verdict: 'worked' });
  const day = () => ({ clicks: 5 });
  addSearchDays(stores, siteUid, 'https://north.example', { last: '2026-12-04', count: 14, day });
  const { verdictCards } = await call('releases.list', { siteUid });
  expect(verdictCards).toMatchObject([{ verdict: 'worked', evidenceSource: 'signed' }]);
});
