import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { GOOGLE_SCOPES } from '#shared/google-client.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { startWorld, type World } from './world/world.ts';

async function openCard(world: World) {
  const page = await world.window();
  // No browser is found on the way, so that the window has to do without.
  vi.stubEnv('PATH', temporaryFolder());
  onTestFinished(() => void vi.unstubAllEnvs());
  // A new workspace begins with the setup guide.
  await page.getByLabel('Current location').getByText('Setup guide').waitFor();
  await page.evaluate(`location.hash = '#/settings/connections'`);
  const card = page.getByRole('region', { name: 'Google sign-in' });
  const press = (name: string) => card.getByRole('button', { name, exact: true }).click();
  /** Answers the address of Google's page. */
  const signIn = async () => {
    await press('Sign in with Google');
    return card.getByText('https://accounts.google.com/').innerText();
  };
  return { page, card, press, signIn };
}

const confirm = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name }).click();

test('the owner hands over a client file, signs in whatever comes between, and signs out', async () => {
  const world = await startWorld();
  const { accounts } = world.google;
  const { page, card, press, signIn } = await openCard(world);
  const choose = (client: object) =>
    card.getByLabel('Google Desktop app JSON').setInputFiles({
      name: 'client.json',
      mimeType: 'application/json',
      buffer: Buffer.from(JSON.stringify(client)),
    });
  const { clientId: client_id, clientSecret: client_secret } = accounts.client;
  await choose({ web: { client_id, client_secret } });
  await card.getByText('Choose the Desktop app JSON that contains').waitFor();
  await choose({ installed: { client_id, client_secret } });
  await page.getByRole('alertdialog').getByText(client_id).waitFor();
  await confirm(page, 'Save to keyring');
  await card.getByText('Google client saved.').waitFor();

  await accounts.visit(await signIn(), { refuses: true });
  await card.getByText('cancelled or refused in the browser').waitFor();
  const redirect = new URL(await signIn()).searchParams.get('redirect_uri');
  await fetch(`${redirect}/?state=other&code=1`);
  await card.getByText('came back from a different sign-in attempt').waitFor();
  await press('Sign in with Google');
  await card.getByRole('button', { name: 'Cancel' }).waitFor();
  // The keyboard has gone on to it.
  await page.keyboard.press('Enter');
  await card.getByText('Google sign-in cancelled.').waitFor();

  await accounts.visit(await signIn(), { unticks: [GOOGLE_SCOPES.analytics] });
  await card.getByText('Signed in to Google as owner@northside.com.au.').waitFor();
  await card.getByText('does not include Google Analytics').waitFor();
  await press('Sign out');
  await confirm(page, 'Sign out');
  await card.getByText('Google confirmed the access is revoked.').waitFor();
  await card.getByRole('button', { name: 'Sign in with Google' }).waitFor();
});

test('a sign-in that is being saved while it is cancelled is told as what it became', async () => {
  const world = await startWorld();
  const { google, secrets, call } = world;
  await call('auth.saveGoogleOAuthClient', google.accounts.client);
  const { card, press, signIn } = await openCard(world);
  const { save } = secrets;
  const saving = Promise.withResolvers<void>();
  const saved = Promise.withResolvers<void>();
  secrets.save = async (...entry) => {
    saving.resolve();
    await saved.promise;
    return save(...entry);
  };
  void google.accounts.visit(await signIn());
  await saving.promise;
  await press('Cancel');
  saved.resolve();
  await card.getByText('Signed in to Google as').waitFor();
  await card.getByText('Connected as').waitFor();
  expect(await card.getByText('Google sign-in cancelled.').count()).toBe(0);
});

test('access that Google has ended shows at once, and a service account leaves the way to a sign-in open', async () => {
  const world = await startWorld();
  const { google, call } = world;
  await call('auth.saveGoogleServiceAccount', { json: google.accounts.serviceAccount() });
  await call('auth.saveGoogleOAuthClient', google.accounts.client);
  const { card, press, signIn } = await openCard(world);
  await card.getByText('Connected as reader@reports').waitFor();
  await press('Show Search Console and GA4 properties');
  await card.getByText('This account has no GA4 properties.').waitFor();
  await google.accounts.visit(await signIn());
  await card.getByText('Connected as owner@').waitFor();
  // What one account can read says nothing of another.
  expect(await card.getByText('This account has no GA4 properties.').count()).toBe(0);

  google.accounts.withdrawAll();
  await press('Test the Google setup');
  await card.getByText('1 problem found.').waitFor();
  await card.getByText('Google access has expired, sign in again.').waitFor();
});
