import { expect, test } from 'vitest';
import { hourlySync } from '#daemon/enquiries/hourly-sync.ts';
import { memorySecrets } from './support/memory-secrets.ts';
import { startWorld } from './world/world.ts';

const WORKER = 'https://leads.acme.example';
const HOOK = 'https://hooks.example/T0KEN';

test('on a computer whose keyring has nothing yet, the owner enters each secret again as the window says', async () => {
  const keyring = new Map<string, string>();
  const world = await startWorld({ secrets: memorySecrets(keyring), dueTasks: [hourlySync] });
  const { call, google, internet } = world;
  const { site } = await call('sites.create', {
    ...{ slug: 'acme', name: 'Acme', domain: 'acme.example', url: '' },
  });
  const siteUid = site.site_uid;
  const client = google.accounts.client;
  await call('auth.saveGoogleOAuthClient', client);
  await call('leads.saveConfig', { siteUid, endpointUrl: WORKER, authToken: 'token-of-before' });
  await call('alerts.saveSettings', { webhook: { enabled: true, url: HOOK } });
  keyring.clear();
  await world.restart();
  internet.host('leads.acme.example', () => Response.json({ receipts: [], cursor: '0' }));
  await call('runs.runDue');

  const page = await world.window();
  await page.evaluate(`location.hash = '#/inbox'`);
  await page.getByRole('button', { name: 'Fix Setting' }).click();
  await page.getByText('There is no saved sync token').waitFor();
  await expect.poll(() => page.getByLabel('Lead receipt Worker address').inputValue()).toBe(WORKER);
  const token = page.getByLabel('Sync token');
  await token.fill('token-of-now');
  await token.press('Enter');
  await page.getByText('(bearer token stored in the system keyring)').waitFor();

  await page.evaluate(`location.hash = '#/settings/alerts'`);
  await page.getByText('This computer’s keyring has no address for it. Enter it again.').waitFor();
  await page.getByLabel('Webhook URL').fill(HOOK);
  await page.getByRole('button', { name: 'Save Webhook' }).click();
  await page.getByText('Signing secret, shown once').waitFor();

  await page.evaluate(`location.hash = '#/settings/connections'`);
  await page.getByLabel('Google Desktop app JSON').setInputFiles({
    name: 'client.json',
    mimeType: 'application/json',
    buffer: Buffer.from(
      JSON.stringify({ installed: { client_id: client.clientId, client_secret: client.clientSecret } }),
    ),
  });
  await page.getByRole('alertdialog', { name: 'Save this Google client?' }).waitFor();
  await page.getByRole('button', { name: 'Save to keyring' }).click();
  await page.getByText('Google client saved.').waitFor();
  expect([...keyring.keys()].sort()).toEqual([
    'alert-webhook',
    'alert-webhook-address',
    `enquiries-sync-${siteUid}`,
    'google-oauth-client',
  ]);
});
