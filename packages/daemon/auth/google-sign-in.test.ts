import { connect } from 'node:net';
import { expect, test } from 'vitest';
import { GOOGLE_SCOPES } from '#shared/google-client.ts';
import { mentions } from '#test/support/mentions.ts';
import type { Choice } from '#test/world/google/accounts.ts';
import { tokenRefusal } from '#test/world/google/refusals.ts';
import { SOON } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { keyringRefusal } from '../secrets/keyring-refusal.ts';

const { searchConsole, analytics, businessProfile } = GOOGLE_SCOPES;

async function begun(world: World, options = {}) {
  await world.call('auth.saveGoogleOAuthClient', world.google.accounts.client);
  const status = await world.call('auth.googleSignIn.begin', options);
  return { ...status, authUrl: status.authUrl!, port: Number(new URL(status.redirectUri!).port) };
}

/** Whether anybody listens there. */
function isOpen(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1', () => resolve(true)).on('error', () => resolve(false));
    socket.on('connect', () => socket.destroy());
  });
}

test('a sign-in ends with an account whose access renews itself, and signing out takes it back', async () => {
  const world = await startWorld();
  const { call, google } = world;
  expect(await call('auth.googleSignIn.status')).toMatchObject({ state: 'idle', authUrl: null });
  const { authUrl, port, ...status } = await begun(world, { includeBusinessProfile: true });
  const requestedScopes = ['openid', 'email', searchConsole, analytics, businessProfile];
  expect(status).toMatchObject({ state: 'pending', requestedScopes, expiresAt: '2026-12-07T22:10:00Z' });

  const shown = await google.accounts.visit(authUrl);
  expect(shown).toContain('You are signed in to Google.');
  expect(await call('auth.googleSignIn.status')).toMatchObject({
    state: 'complete',
    email: 'owner@northside.com.au',
    grantedScopes: requestedScopes,
    missingScopes: [],
  });
  expect(await isOpen(port)).toBe(false);
  const connected = {
    googleMode: 'oauth',
    googleAccess: 'connected',
    googleAccountEmail: 'owner@northside.com.au',
  };
  expect(await call('auth.status')).toMatchObject(connected);

  await world.restart();
  expect(mentions(world.dataDir, ['ya29.', '1//0g', 'GOCSPX', 'code_challenge'])).toEqual([]);
  expect(JSON.stringify([world.logged, world.events])).not.toMatch(/ya29\.|1\/\/0g|GOCSPX|code_challenge/);
  expect(await call('auth.googleProperties')).toMatchObject({ gsc: [], ga4: [] });
  expect(await call('auth.clearCredentials', { provider: 'google_oauth' })).toEqual({
    ok: true,
    revoked: true,
  });
  expect(await call('auth.status')).toMatchObject({ googleMode: 'none', googleAccess: 'not_connected' });
  await expect(call('auth.googleProperties')).rejects.toMatchObject({ code: 'unauthorized' });
  expect(await call('auth.clearCredentials', { provider: 'google_oauth' })).toEqual({
    ok: true,
    revoked: null,
  });
});

test.each<[reason: string, Choice, prepare?: (world: World) => void]>([
  ['denied', { refuses: true }],
  ['missing_scope', { unticks: [searchConsole, analytics] }],
  [
    'client_misconfigured',
    {},
    ({ google }) =>
      google.instead('token', () =>
        tokenRefusal(401, 'invalid_client', 'The provided client secret is invalid.'),
      ),
  ],
  [
    'client_misconfigured',
    {},
    ({ google }) =>
      google.instead('token', () => tokenRefusal(400, 'invalid_request', 'client_secret is missing.')),
  ],
  [
    'exchange_failed',
    {},
    ({ google }) => google.instead('token', () => tokenRefusal(400, 'invalid_grant', 'Malformed auth code.')),
  ],
  ['exchange_failed', {}, ({ google }) => google.instead('token', () => Response.error())],
  [
    'keyring_unavailable',
    {},
    ({ secrets }) => {
      secrets.save = () => Promise.reject(keyringRefusal('locked'));
    },
  ],
])('a sign-in can fail: %s', async (reason, choice, prepare) => {
  const world = await startWorld();
  const { authUrl, port } = await begun(world);
  prepare?.(world);
  await world.google.accounts.visit(authUrl, choice);
  const status = await world.call('auth.googleSignIn.status');
  expect(status).toMatchObject({ state: 'failed', reason, missingScopes: choice.unticks ?? [] });
  expect(await isOpen(port)).toBe(false);
  expect(await world.call('auth.status')).toMatchObject({ googleAccess: 'not_connected' });
  // What Google has given for nothing is handed back.
  const isGiven = reason === 'missing_scope' || reason === 'keyring_unavailable';
  await expect.poll(() => world.google.askedFor('revoke'), SOON).toHaveLength(isGiven ? 1 : 0);
});

test('a source whose box was left empty does not cost the other, nor a failed attempt the earlier sign-in', async () => {
  const world = await startWorld();
  const { call, google } = world;
  const first = await begun(world);
  const shown = await google.accounts.visit(first.authUrl, { unticks: [analytics] });
  expect(shown).toContain('but without Google Analytics');
  const complete = { state: 'complete', missingScopes: [analytics] };
  expect(await call('auth.googleSignIn.status')).toMatchObject(complete);

  const second = await begun(world);
  await google.accounts.visit(second.authUrl, { unticks: [searchConsole, analytics] });
  expect(await call('auth.googleSignIn.status')).toMatchObject({ state: 'failed', reason: 'missing_scope' });
  world.service.context.googleAccess.forget();
  expect(await world.service.context.googleAccess.token()).toBeTruthy();
});

test('a browser that comes back from another attempt, or too late, is told apart', async () => {
  const world = await startWorld();
  const { call, google, clock } = world;
  const { redirectUri } = await begun(world);
  for (const path of ['/favicon.ico', '//', '/?code=1']) {
    expect((await fetch(redirectUri + path)).status).toBe(404);
  }
  expect(await (await fetch(`${redirectUri}/?state=other&code=1`)).text()).toContain('newest tab');
  expect(await call('auth.googleSignIn.status')).toMatchObject({ state: 'failed', reason: 'state_mismatch' });
  expect(google.askedFor('token')).toEqual([]);

  const { port } = await begun(world, { timeoutMs: 60_000 });
  await clock.advance(59_000);
  expect(await isOpen(port)).toBe(true);
  await clock.advance(1_000);
  expect(await isOpen(port)).toBe(false);
  expect(await call('auth.googleSignIn.status')).toMatchObject({ state: 'failed', reason: 'expired' });
});

test('there is one attempt at a time, and a new one may have the port of the last', async () => {
  const world = await startWorld();
  const { call } = world;
  const { port, authUrl } = await begun(world);
  const again = () => call('auth.googleSignIn.begin', { loopbackPort: port });
  expect(await again()).toMatchObject({ state: 'pending', redirectUri: `http://127.0.0.1:${port}` });
  await Promise.all([again(), again(), again()]);
  expect(await call('auth.googleSignIn.status')).toMatchObject({ state: 'pending' });
  expect(await world.google.accounts.visit(authUrl)).toContain('newest tab');

  const other = await startWorld();
  await begun(other, { loopbackPort: port });
  expect(await again()).toMatchObject({ state: 'failed', reason: 'port_in_use' });
  await other.service.stop();
  expect(await isOpen(port)).toBe(false);
  await expect((await startWorld()).call('auth.googleSignIn.begin')).rejects.toMatchObject({
    code: 'conflict',
  });
});

test('a sign-in that is cancelled while it succeeds ends in one way only', async () => {
  const world = await startWorld();
  const { call, google, secrets } = world;
  const asked = Promise.withResolvers<void>();
  const answered = Promise.withResolvers<Response>();
  google.instead('token', () => {
    asked.resolve();
    return answered.promise;
  });
  const { authUrl } = await begun(world);
  const shown = google.accounts.visit(authUrl);
  await asked.promise;
  expect(await call('auth.googleSignIn.cancel')).toMatchObject({ state: 'cancelled' });
  expect(await shown).toContain('cancelled');
  expect(await call('auth.status')).toMatchObject({ googleAccess: 'not_connected' });

  const { save } = secrets;
  const next = await begun(world);
  const saving = Promise.withResolvers<void>();
  const saved = Promise.withResolvers<void>();
  secrets.save = async (...entry) => {
    saving.resolve();
    await saved.promise;
    return save(...entry);
  };
  void google.accounts.visit(next.authUrl);
  await saving.promise;
  const cancelled = call('auth.googleSignIn.cancel');
  saved.resolve();
  expect(await cancelled).toMatchObject({ state: 'complete' });
  expect(await call('auth.status')).toMatchObject({ googleAccess: 'connected' });
});
