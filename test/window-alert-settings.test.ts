import { expect, test } from 'vitest';
import { startWorld } from './world/world.ts';

test('the owner sets when to be told, and tries the notifications and a webhook that is away at first', async () => {
  const world = await startWorld({ seeded: true });
  const page = await world.window();
  await page.evaluate(`location.hash = '#/settings/alerts'`);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const told = (text: string) => page.getByText(text).waitFor();
  const { settings: before } = await world.call('alerts.settings');

  await page.getByLabel('Most notifications an hour').fill('');
  await press('Save Notification Settings');
  await told('Allow 1 to 60 notifications an hour, as a whole number.');
  await page.getByLabel('Most notifications an hour').fill('3');
  await page.getByLabel('Sitemap shrank').uncheck();
  await page.getByLabel('Webhook URL').fill('https://hooks.example/typed');
  await page.getByLabel('Quiet from').fill('22:15');
  await page.keyboard.press('Enter');
  await told('Notification settings saved.');
  expect(await page.getByLabel('Webhook URL').inputValue()).toBe('https://hooks.example/typed');
  expect((await world.call('alerts.settings')).settings).toEqual({
    ...before,
    rateLimitPerHour: 3,
    kinds: { ...before.kinds, sitemap_collapsed: false },
    quietHours: { ...before.quietHours, start: '22:15' },
  });
  await page.getByLabel('Most notifications an hour').fill('61');
  await press('Save Notification Settings');
  await told('Allow 1 to 60 notifications an hour, as a whole number.');
  expect(await page.getByText('Notification settings saved.').count()).toBe(0);
  await page.getByLabel('Most notifications an hour').fill('3');

  // Another window changes them too, while something is typed here.
  await page.getByLabel('Quiet until').fill('06:30');
  await world.call('alerts.saveSettings', { digest: { time: '05:45' } });
  await expect.poll(() => page.getByLabel('Digest at').inputValue()).toBe('05:45');
  await press('Save Notification Settings');
  const stored = async () => (await world.call('alerts.settings')).settings;
  await expect.poll(async () => (await stored()).quietHours.end).toBe('06:30');
  expect((await stored()).digest.time).toBe('05:45');

  world.notifier.says = { outcome: 'not_supported', reason: 'no_session_bus', allowed: null, shownAs: null };
  await press('Send a Test Notification');
  await told('Not shown: there is no desktop session bus here.');

  const answers = [500, 500, 200];
  world.internet.host('hooks.example', () => new Response('', { status: answers.shift()! }));
  await page.getByLabel('Webhook URL').fill(' https://hooks.example/T0KEN ');
  await press('Turn Webhook On');
  const secret = page.getByText('Signing secret, shown once: whsec_');
  await secret.waitFor();
  await press('Send Test');
  const delivered = page.getByText('Test event delivered (HTTP 200, 3 attempts).');
  await expect
    .poll(async () => {
      await world.clock.advance(1000);
      return delivered.isVisible();
    })
    .toBe(true);
  for (const [status, said] of [
    [202, 'Test event delivered (HTTP 202, 1 attempt). Microsoft Teams'],
    [400, 'hooks.example answered with HTTP 400 after 1 attempt. Microsoft Teams'],
  ] as const) {
    answers.push(status);
    await press('Send Test');
    await page.getByText(said).waitFor();
  }
  await press('Hide');
  expect(await secret.count()).toBe(0);
  await press('Turn Off');
  await told('Webhook off.');
  // The button is gone, and the keyboard stays near.
  await page.getByLabel('Webhook URL').and(page.locator(':focus')).waitFor();
});
