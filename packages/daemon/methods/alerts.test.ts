import { createHmac } from 'node:crypto';
import { expect, test } from 'vitest';
import { getConfig, setConfig } from '#engine/storage/control/service-config.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { addSite, alertKinds, nextRound, SOON, watchingWorld } from '#test/world/watching-world.ts';
import type { World } from '#test/world/world.ts';
import { notSupported } from '../alerts/desktop/notifier.ts';
import type { AgentCaller } from '../caller.ts';
import { keyringRefusal } from '../secrets/keyring-refusal.ts';

const HOOK = 'https://hooks.example/drumel';

test('only the settings given change, and the signing secret is shown once', async () => {
  const world = await watchingWorld();
  const before = await world.call('alerts.settings');
  expect(before).toMatchObject({
    settings: { webhook: { enabled: false, url: null, hasSecret: false } },
    notifier: 'available',
    webhookSecret: null,
  });
  await expect(world.call('alerts.saveSettings', { webhook: { enabled: true } })).rejects.toThrow(/address/);
  for (const url of ['http://hooks.example/', 'https://me:secret@hooks.example/', 'hooks.example']) {
    await expect(world.call('alerts.saveSettings', { webhook: { url } })).rejects.toThrow(/https/);
  }
  world.internet.leads('nas.example', '192.168.1.4');
  for (const url of ['https://127.0.0.1:8443/', 'https://nas.example/']) {
    await expect(world.call('alerts.saveSettings', { webhook: { url } })).rejects.toThrow(/private network/);
  }
  await expect(world.call('alerts.saveSettings', { timeZone: 'Mars/Olympus' })).rejects.toThrow(/time zone/);
  expect(await world.call('alerts.settings')).toEqual(before);

  await world.call('alerts.saveSettings', { kinds: { dead_url: false }, quietHours: { start: '22:30' } });
  const on = await world.call('alerts.saveSettings', { webhook: { enabled: true, url: HOOK } });
  expect(on.webhookSecret).toMatch(/^whsec_/);
  const { quietHours, kinds } = before.settings;
  expect(on.settings).toEqual({
    ...before.settings,
    kinds: { ...kinds, dead_url: false },
    quietHours: { ...quietHours, start: '22:30' },
    webhook: { enabled: true, url: HOOK, hasSecret: true },
  });
  expect((await world.call('alerts.settings')).webhookSecret).toBeNull();
  const again = await world.call('alerts.saveSettings', { rotateWebhookSecret: true });
  expect(again.webhookSecret).not.toBe(on.webhookSecret);
  const off = await world.call('alerts.saveSettings', { webhook: { enabled: false } });
  expect(off.settings.webhook).toEqual({ enabled: false, url: HOOK, hasSecret: true });
});

test('a time zone is chosen only by naming another than the one that was shown', async () => {
  const { call, service } = await watchingWorld();
  const chosen = () => JSON.parse(getConfig(service.context.stores.control, 'alerts')!).timeZone;
  const { timeZone } = (await call('alerts.settings')).settings;
  await call('alerts.saveSettings', { timeZone });
  expect(chosen()).toBeNull();
  await call('alerts.saveSettings', { timeZone: 'Australia/Perth' });
  await call('alerts.saveSettings', { timeZone });
  expect(chosen()).toBe(timeZone);
});

test('settings that were saved before there was some kind of alert have it on', async () => {
  const { call, service } = await watchingWorld();
  const { settings } = await call('alerts.saveSettings', { kinds: { site_down: false } });
  const { control } = service.context.stores;
  const { kinds, ...saved } = JSON.parse(getConfig(control, 'alerts')!);
  const { dead_url: _newer, ...known } = kinds;
  setConfig(control, 'alerts', JSON.stringify({ ...saved, kinds: known }));
  expect((await call('alerts.settings')).settings).toEqual(settings);
});

test("the webhook's address is kept whole in the keyring, and agents see only its host", async () => {
  const world = await watchingWorld();
  const url = 'https://hooks.example/services/T0KEN';
  await world.call('alerts.saveSettings', { webhook: { enabled: true, url } });
  const { dispatcher, context } = world.service;
  expect(getConfig(context.stores.control, 'alerts')).not.toContain('T0KEN');
  const agent: AgentCaller = { role: 'profile', profileId: 'p1', name: 'Reader', grants: ['read'] };
  expect(await dispatcher.dispatch('alerts.settings', undefined, agent)).toMatchObject({
    settings: { webhook: { enabled: true, url: 'https://hooks.example' } },
  });
  await world.call('alerts.saveSettings', { webhook: { enabled: false, url: null } });
  expect(await world.secrets.read('alert-webhook-address')).toBeNull();
});

test('new alerts and the digest reach the webhook signed, each once, also when it is away for a while', async () => {
  const world = await watchingWorld();
  let status = 503;
  const taken: { id: string; type: string; text: string; data: Record<string, unknown> }[] = [];
  const { webhookSecret } = await world.call('alerts.saveSettings', {
    webhook: { enabled: true, url: HOOK },
  });
  world.internet.host('hooks.example', async ({ headers, body }) => {
    const text = await new Response(body).text();
    const id = headers.get('webhook-id')!;
    const signed = `${id}.${headers.get('webhook-timestamp')}.${text}`;
    const key = Buffer.from(webhookSecret!.slice('whsec_'.length), 'base64');
    expect(headers.get('webhook-signature')).toBe(
      `v1,${createHmac('sha256', key).update(signed).digest('base64')}`,
    );
    if (status === 200) taken.push({ id, ...JSON.parse(text) });
    return new Response('', { status });
  });
  const siteUid = await goDown(world, 'shop');
  await world.call('sites.update', { siteUid, name: '<!channel> @everyone' });
  expect(taken).toEqual([]);
  await world.restart();
  status = 200;
  await expect
    .poll(async () => {
      await world.clock.advance(MINUTE_MS);
      return taken;
    }, SOON)
    .toMatchObject([
      {
        id: `alert.opened:site_down:${siteUid}:1`,
        type: 'alert.opened',
        data: { kind: 'site_down', site: { name: '<!channel> @everyone' } },
        // What Slack shows, and Discord.
        text: expect.stringMatching(/^Site down: &lt;!channel&gt; @everyone\n./),
        content: expect.stringMatching(/^Site down: <!channel> @everyone\n./),
        allowed_mentions: { parse: [] },
      },
    ]);

  await world.clock.sleep(DAY_MS);
  await nextRound(world);
  await expect.poll(() => taken.map(({ type }) => type), SOON).toEqual(['alert.opened', 'alert.digest']);
  await nextRound(world);
  expect(taken).toHaveLength(2);
  expect(taken[1]!.data).toMatchObject({ opened: [{ kind: 'site_down' }], empty: false });
  expect(taken[1]!.text).toMatch(/^Morning digest\nSince .*, 1 alert opened/);
});

test.each([
  [200, { delivered: true, status: 200, attempts: 1, reason: null }],
  [404, { delivered: false, status: 404, attempts: 1, reason: 'hooks.example answered with HTTP 404' }],
  [
    500,
    {
      delivered: false,
      status: 500,
      attempts: 3,
      reason: 'still sending: hooks.example answered with HTTP 500',
    },
  ],
])('a test of a webhook that answers %i tells what happened', async (status, result) => {
  const world = await watchingWorld();
  expect(await world.call('alerts.testWebhook')).toMatchObject({ delivered: false, attempts: 0 });
  world.internet.host('hooks.example', () => new Response('', { status }));
  await world.call('alerts.saveSettings', { webhook: { enabled: true, url: HOOK } });
  let answer: unknown;
  void world.call('alerts.testWebhook').then((said) => {
    answer = said;
  });
  await expect
    .poll(async () => {
      await world.clock.advance(1000);
      return answer;
    }, SOON)
    .toEqual({ ...result, jobId: expect.any(String) });
});

test('while its secret is in a locked keyring a webhook waits, and its test says so', async () => {
  const world = await watchingWorld();
  const { call, secrets, internet } = world;
  await call('alerts.saveSettings', { webhook: { enabled: true, url: HOOK } });
  internet.host('down.example', () => new Response('', { status: 503 }));
  await addSite(world, 'down');
  const { read } = secrets;
  secrets.read = () => Promise.reject(keyringRefusal('locked'));
  for (let rounds = 0; rounds < 5; rounds += 1) await nextRound(world);
  expect(await alertKinds(world)).toEqual(['site_down']);
  const deliveries = async () => (await call('jobs.list', { kind: 'webhook_delivery' })).jobs;
  expect(await deliveries()).toEqual([]);
  expect(await call('alerts.testWebhook')).toMatchObject({
    delivered: false,
    attempts: 0,
    reason: 'nothing could be sent (Your desktop keyring is locked.)',
  });

  let taken = 0;
  internet.host('hooks.example', () => {
    taken += 1;
    return new Response('');
  });
  secrets.read = read;
  await nextRound(world);
  // The alert, and the test that could not be sent.
  await expect.poll(() => taken, SOON).toBe(2);
});

test('a delivery that was cancelled is not begun again', async () => {
  const world = await watchingWorld();
  await world.call('alerts.saveSettings', { webhook: { enabled: true, url: HOOK } });
  world.internet.host('hooks.example', () => new Response('', { status: 503 }));
  await goDown(world, 'shop');
  const deliveries = async () => (await world.call('jobs.list', { kind: 'webhook_delivery' })).jobs;
  const [{ id: jobId } = { id: '' }] = await deliveries();
  await world.call('jobs.cancel', { jobId });
  for (let round = 0; round < 2; round += 1) await nextRound(world);
  expect(await deliveries()).toMatchObject([{ id: jobId, state: 'cancelled' }]);
});

test('a test notification is shown whatever the settings, and tells what the system said', async () => {
  const world = await watchingWorld();
  await world.call('alerts.saveSettings', { desktop: { enabled: false } });
  expect(await world.call('alerts.testDesktop')).toEqual({
    outcome: 'sent',
    reason: null,
    allowed: null,
    shownAs: 'Drumel',
    notifier: 'available',
    desktopEnabled: false,
  });
  world.notifier.says = { outcome: 'not_supported', reason: 'no_session_bus', allowed: null, shownAs: null };
  expect(await world.call('alerts.testDesktop')).toMatchObject({ outcome: 'not_supported' });
  expect(world.notifier.shown).toHaveLength(1);
});

test('notifications wait for the end of quiet hours, and beyond the hourly limit come together', async () => {
  const world = await watchingWorld();
  await world.call('alerts.saveSettings', {
    timeZone: 'Australia/Sydney',
    quietHours: { enabled: true, start: '08:00', end: '10:00' },
    rateLimitPerHour: 3,
    digest: { time: '10:00' },
  });
  await goDown(world, 'a', 'b', 'c', 'd');
  expect(await alertKinds(world)).toHaveLength(4);
  expect(world.notifier.shown).toEqual([]);
  // One is back before anybody had to know.
  world.internet.host('d.example', () => new Response(''));
  await nextRound(world, HOUR_MS);
  const shown = ['Morning digest', 'Site down: a', '2 more alerts'];
  expect(world.notifier.shown.map(({ title }) => title)).toEqual(shown);
  await nextRound(world, HOUR_MS);
  expect(world.notifier.shown).toHaveLength(3);
});

test('what waits for the end of quiet hours is not shown once its kind is turned off', async () => {
  const world = await watchingWorld();
  await world.call('alerts.saveSettings', {
    timeZone: 'Australia/Sydney',
    quietHours: { enabled: true, start: '08:00', end: '10:00' },
    digest: { enabled: false },
  });
  await goDown(world, 'shop');
  await world.call('alerts.saveSettings', { kinds: { site_down: false } });
  await nextRound(world, HOUR_MS);
  expect(await alertKinds(world)).toEqual(['site_down']);
  expect(world.notifier.shown).toEqual([]);
});

test('the digest goes on from the last one, however often it is read', async () => {
  const world = await watchingWorld();
  await world.call('alerts.saveSettings', { timeZone: 'Australia/Sydney', digest: { time: '10:00' } });
  const siteUid = await goDown(world, 'shop');
  const read = () => world.call('alerts.digest', {});
  const before = await read();
  expect(before).toMatchObject({ empty: false, opened: [{ siteUid, label: 'Site down' }], cleared: [] });
  expect(await read()).toEqual(before);
  expect(before.headline).toBe('Since 8 Dec 2026, 9:00 am, 1 alert opened: Site down (shop).');

  await nextRound(world, HOUR_MS);
  expect(world.notifier.shown.map(({ title }) => title)).toEqual(['Site down: shop', 'Morning digest']);
  const after = await read();
  expect(after).toMatchObject({ empty: true, opened: [], needsDecision: [{ siteUid }] });
  expect(after.since > before.since).toBe(true);
  expect(await world.call('alerts.digest', { since: '2026-12-07' })).toMatchObject({ opened: [{ siteUid }] });
  await expect(world.call('alerts.digest', { since: 'yesterday' })).rejects.toThrow(/time/);
});

test('what a digest would have told is told by the next one when nobody could be shown it', async () => {
  const world = await watchingWorld();
  await world.call('alerts.saveSettings', { timeZone: 'Australia/Sydney', digest: { time: '10:00' } });
  world.notifier.says = notSupported('no_notification_service');
  const siteUid = await goDown(world, 'shop');
  await nextRound(world, HOUR_MS);
  expect(await world.call('alerts.digest', {})).toMatchObject({ opened: [{ siteUid }] });

  world.notifier.says = { outcome: 'sent', reason: null, allowed: null, shownAs: 'Drumel' };
  await nextRound(world, DAY_MS);
  expect(world.notifier.shown).toMatchObject([
    { title: 'Morning digest', body: expect.stringContaining('1 alert opened: Site down (shop)') },
  ]);
  expect(await world.call('alerts.digest', {})).toMatchObject({ empty: true });
});

/** Adds sites and has them out of order for as long as it takes. Answers the id of the first. */
async function goDown(world: World, ...slugs: string[]): Promise<string> {
  const uids: string[] = [];
  for (const slug of slugs) {
    uids.push(await addSite(world, slug));
    world.internet.host(`${slug}.example`, () => new Response('', { status: 500 }));
  }
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  return uids[0]!;
}
