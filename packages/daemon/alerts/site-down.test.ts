import { expect, test } from 'vitest';
import { saveSiteCertificate } from '#engine/storage/workspace/site-certificates.ts';
import { HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { pretendEnv } from '#test/support/pretend.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { addSite, alertKinds, nextRound, SOON, watchingWorld } from '#test/world/watching-world.ts';
import { deleteOldChecks } from '../site-checks/delete-old-checks.ts';
import { HttpFailure } from '../sources/http/http-failure.ts';
import { alertRounds } from './alert-checks.ts';

test('a site is down once every check has failed for ten minutes: one alert, one notification, one recovery', async () => {
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shop');
  let status = 200;
  world.internet.host('shop.example', () => new Response('Hello', { status }));

  await nextRound(world);
  status = 503;
  await nextRound(world);
  status = 200;
  await nextRound(world);
  expect((await world.call('alerts.list')).events).toEqual([]);

  status = 503;
  await nextRound(world);
  await nextRound(world);
  const waiting = await world.call('alerts.list', { siteUid });
  expect(waiting.alerts).toEqual([]);
  expect(waiting.detectors[0]).toMatchObject({ status: 'ran', quiet: [{ code: 'too_short' }] });

  // A restart in the middle neither forgets the outage nor tells of it twice.
  await world.restart();
  await nextRound(world);
  await world.restart();
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  const down = await world.call('alerts.list', { siteUid });
  expect(down.alerts).toMatchObject([{ kind: 'site_down', severity: 'high', occurrence: 1 }]);
  expect(down.alerts[0]!.summary).toMatch(/^Every check has failed since \d+ Dec 2026, .*: HTTP 503\.$/);
  const entry = {
    title: expect.stringMatching(/^Not answering since \d+:\d\d pm UTC$/),
    detail: down.alerts[0]!.summary,
  };
  expect((await world.call('inbox.list', { siteUid })).items).toMatchObject([entry]);
  expect(down.checks.slice(-3).map(({ httpStatus }) => httpStatus)).toEqual([503, 503, 503]);
  expect(world.notifier.shown.map(({ title }) => title)).toEqual(['Site down: shop']);

  status = 200;
  await nextRound(world);
  const { alerts, events } = await world.call('alerts.list', { siteUid });
  expect(alerts).toMatchObject([{ state: 'cleared' }]);
  expect(events.map(({ event }) => event)).toEqual(['recovered', 'opened']);
  expect(events[0]).toMatchObject({
    summary: expect.stringMatching(/It was down for \d+ minutes\.$/),
    data: { durationMs: expect.any(Number) },
  });

  status = 500;
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  expect((await world.call('alerts.list')).alerts).toMatchObject([{ state: 'open', occurrence: 2 }]);
  expect(world.notifier.shown).toHaveLength(2);

  world.notifier.shown[1]!.click();
  await expect
    .poll(() => world.events.find(({ type }) => type === 'open'))
    .toMatchObject({ target: `#/site/${siteUid}/timeline?focus=alert%3Asite_down%3A${siteUid}` });
});

test("since when a site is down is told by the owner's clock, wherever the site is", async () => {
  pretendEnv({ TZ: 'Australia/Sydney' });
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shop');
  await world.call('sites.update', { siteUid, timeZone: 'Australia/Perth' });
  world.internet.host('shop.example', () => new Response('', { status: 503 }));
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  expect((await world.call('inbox.list', { siteUid })).items).toMatchObject([
    {
      title: expect.stringMatching(/^Not answering since 9:0\d am$/),
      detail: expect.stringMatching(/ since 8 Dec 2026, 9:0\d am: HTTP 503\.$/),
    },
  ]);
});

test('what a snapshot missed at a mistyped address is over once the right one answers', async () => {
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shpo');
  world.internet.host('shop.example', () => new Response('Hello'));
  await world.call('runs.snapshot', { siteUid });
  const kinds = async () => (await world.call('inbox.list', { siteUid })).items.map(({ kind }) => kind);
  expect(await kinds()).toEqual(['site_unreachable']);
  await world.call('sites.update', { siteUid, url: 'https://shop.example' });
  await nextRound(world);
  expect(await kinds()).toEqual([]);
});

test('a certificate that has expired is told of once, whatever it keeps from being read', async () => {
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shop');
  world.internet.host('shop.example', () => new Response('Hello'), { notAfter: new Date('2026-01-01') });
  const entries = async () =>
    (await world.call('inbox.list', { siteUid })).items.map(({ kind, title }) => `${kind}: ${title}`);
  const onlyAlert = ['certificate_expired: Certificate expired on 1 Jan 2026'];
  await nextRound(world);
  await world.call('crawl.run', { siteUid, async: false });
  expect(await entries()).toEqual(onlyAlert);
  await world.call('runs.snapshot', { siteUid });
  expect(await entries()).toEqual(onlyAlert);
});

test('a computer that is offline or has just woken raises nothing', async () => {
  let isOnline = false;
  const world = await watchingWorld({
    http: {
      firstPauseMs: 1,
      findRoute: (url) => {
        if (!isOnline) throw new HttpFailure('dns_failure', url.host);
        return world.internet.findRoute(url);
      },
    },
  });
  await addSite(world, 'shop');
  for (let round = 0; round < 5; round += 1) await nextRound(world);
  const offline = await world.call('alerts.list');
  expect(offline.alerts).toEqual([]);
  expect(offline.detectors[0]!.quiet).toMatchObject([{ code: 'offline' }]);

  // Now only the site is away: it fails once before a night's sleep, and all the time after it.
  isOnline = true;
  await nextRound(world);
  await world.clock.sleep(8 * HOUR_MS);
  await nextRound(world, 0);
  const woken = await world.call('alerts.list', { siteUid: offline.detectors[0]!.siteUid });
  expect(woken.checks.at(-1)).toMatchObject({ outcome: 'dns_failure', afterWake: true });
  expect(woken.alerts).toEqual([]);
  await nextRound(world);
  expect(await alertKinds(world)).toEqual([]);
  await nextRound(world);
  expect(await alertKinds(world)).toEqual(['site_down']);
});

test('a site that turns programs away is not down, unless it used to answer', async () => {
  const world = await watchingWorld();
  await addSite(world, 'shop');
  let status = 403;
  world.internet.host('shop.example', () => new Response('', { status }));
  for (let round = 0; round < 4; round += 1) await nextRound(world);
  expect(await alertKinds(world)).toEqual([]);
  status = 200;
  await nextRound(world);
  status = 403;
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  expect(await alertKinds(world)).toEqual(['site_down']);
});

test('a site that is suspended while the computer is off for weeks is down', async () => {
  const world = await watchingWorld({ dueTasks: [deleteOldChecks, alertRounds] });
  const siteUid = await addSite(world, 'shop');
  let status = 200;
  world.internet.host('shop.example', () => new Response('Hello', { status }));
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  status = 403;
  for (let away = 0; away < 2; away += 1) {
    await world.clock.sleep(20 * 24 * HOUR_MS);
    await world.call('runs.runDue');
  }
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  expect(await alertKinds(world)).toEqual(['site_down']);
  const { checks } = await world.call('alerts.list', { siteUid });
  expect(checks.filter(({ httpStatus }) => httpStatus === 200)).toHaveLength(1);
});

test('a site that no browser trusts is down, though the certificate of an address that it has left has ended', async () => {
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shop');
  saveSiteCertificate(world.service.context.stores.workspace, {
    ...{ siteUid, host: 'www.shop.example', issuer: null, fingerprint: 'AA' },
    ...{
      notBefore: '2026-05-01T00:00:00Z',
      notAfter: '2026-08-01T00:00:00Z',
      seenAt: '2026-06-01T00:00:00Z',
    },
  });
  world.internet.host('shop.example', () => new Response('Hello'), { isTrusted: false });
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  expect(await alertKinds(world)).toEqual(['site_down']);
});

test('sites that hang with their server hold up no others', async () => {
  const world = await watchingWorld();
  const hanging = Promise.withResolvers<void>();
  const slugs = Array.from({ length: 25 }, (_, index) => `site-${index}`);
  for (const slug of slugs) {
    world.internet.host(`${slug}.example`, () => hanging.promise.then(() => new Response('Hello')));
    await addSite(world, slug);
  }
  await world.clock.advance(5 * MINUTE_MS);
  const asked = async () => {
    await world.clock.advance(1_000);
    return new Set(world.internet.asked.map(({ url }) => url)).size;
  };
  await expect.poll(asked, SOON).toBe(slugs.length);
  hanging.resolve();
  await nextRound(world);
  expect(await alertKinds(world)).toEqual([]);
});

test('one site that is odd or slow keeps nobody from watching the others', async () => {
  const world = await watchingWorld();
  const { internet, service } = world;
  for (const slug of ['ailing', 'shop']) {
    internet.host(`${slug}.example`, () => new Response('Hello'));
    await addSite(world, slug);
  }
  // As an old import may have left it.
  siteIn(service.context.stores.workspace, { slug: 'odd', url: 'odd.example' });
  await world.call('runs.snapshot');
  internet.host('ailing.example', ({ url }) =>
    url.endsWith('.txt') ? new Promise<Response>(() => {}) : new Response('Hello'),
  );
  internet.host('shop.example', () => new Response('', { status: 503 }));
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  expect(await alertKinds(world)).toEqual(['site_down']);

  internet.host('shop.example', () => new Response('Hello'));
  await nextRound(world);
  internet.asked.length = 0;
  await world.clock.advance(6 * HOUR_MS);
  const files = () => internet.asked.map(({ url }) => url).filter((url) => url.endsWith('.txt'));
  // The first one gives no answer.
  const asked = ['https://ailing.example/robots.txt', 'https://shop.example/robots.txt'];
  await expect.poll(() => files().toSorted(), SOON).toEqual(asked);
});

test('a site that could not be reached is reached again also when it only turns the checks away', async () => {
  const world = await watchingWorld();
  const siteUid = await addSite(world, 'shy');
  const kinds = async () => (await world.call('inbox.list', { siteUid })).items.map(({ kind }) => kind);
  await world.call('runs.snapshot', { siteUid, async: false });
  expect(await kinds()).toContain('site_unreachable');
  world.internet.host('shy.example', () => new Response('Who are you?', { status: 403 }));
  await nextRound(world);
  expect(await kinds()).not.toContain('site_unreachable');
});
