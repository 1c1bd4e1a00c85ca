import { generateKeyPairSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { mentions } from '#test/support/mentions.ts';
import { startWorld } from '#test/world/world.ts';
import { keyringRefusal } from '../secrets/keyring-refusal.ts';

const { privateKey } = generateKeyPairSync('rsa', {
  modulusLength: 2048,
  publicKeyEncoding: { type: 'spki', format: 'pem' },
  privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
});
const KEY_FILE = {
  type: 'service_account',
  project_id: 'reports',
  private_key_id: '0123456789abcdef',
  private_key: privateKey,
  client_email: 'reader@reports.iam.gserviceaccount.com',
  token_uri: 'https://oauth2.googleapis.com/token',
};
const CLIENT = {
  clientId: '123456789012-abcdefghijklmnop.apps.googleusercontent.com',
  clientSecret: 'GOCSPX-clientsecret0123456789',
};

test('the status follows what is saved and cleared', async () => {
  const { call } = await startWorld();
  expect(await call('auth.status')).toMatchObject({
    googleMode: 'none',
    googleAccess: 'not_connected',
    dfsConfigured: false,
    bingConfigured: false,
    abrGuidConfigured: false,
    pagespeedKey: 'not_set',
    googleClient: { clientId: null, clientSecret: 'not_set', source: 'none' },
    keyringAvailable: true,
    keyringLocked: false,
    keyringError: null,
  });

  expect(await call('auth.saveGoogleServiceAccount', { json: JSON.stringify(KEY_FILE) })).toEqual({
    ok: true,
    clientEmail: KEY_FILE.client_email,
  });
  // Nobody is there to ask.
  expect(
    await call('auth.saveDfsCredentials', { login: 'owner@example.com', password: 'password' }),
  ).toMatchObject({ checked: false });
  await call('auth.saveGoogleOAuthClient', CLIENT);
  await call('bing.saveApiKey', { apiKey: 'key' });
  await call('au.saveAbrGuid', { guid: 'guid' });
  await call('pagespeed.saveApiKey', { apiKey: 'key' });
  expect(await call('auth.status')).toMatchObject({
    googleMode: 'service_account',
    googleAccess: 'connected',
    googleAccountHint: KEY_FILE.client_email,
    dfsConfigured: true,
    bingConfigured: true,
    abrGuidConfigured: true,
    pagespeedKey: 'set',
    googleClient: { clientId: CLIENT.clientId, clientSecret: 'set', source: 'own' },
  });

  for (const provider of ['google_oauth', 'google_sa', 'dfs', 'google_oauth_client'] as const) {
    expect(await call('auth.clearCredentials', { provider })).toEqual({ ok: true, revoked: null });
  }
  expect(await call('pagespeed.removeApiKey')).toEqual({ ok: true, removed: true });
  expect(await call('pagespeed.removeApiKey')).toEqual({ ok: true, removed: false });
  expect(await call('auth.status')).toMatchObject({
    googleMode: 'none',
    dfsConfigured: false,
    pagespeedKey: 'not_set',
    googleClient: { clientId: null, clientSecret: 'not_set', source: 'none' },
  });
});

test.each([
  { problem: 'locked', googleAccess: 'keyring_locked', keyringAvailable: true, keyringLocked: true },
  {
    problem: 'no_service',
    googleAccess: 'keyring_unavailable',
    keyringAvailable: false,
    keyringLocked: false,
  },
] as const)('a keyring that is $problem leaves unknown what it holds', async ({ problem, ...status }) => {
  const refuse = () => Promise.reject(keyringRefusal(problem));
  const { call } = await startWorld({ secrets: { read: refuse, save: refuse, remove: refuse } });
  const { auth } = await call('settings.get');
  expect(auth).toMatchObject({
    ...status,
    pagespeedKey: 'unknown',
    googleClient: { clientSecret: 'unknown' },
    keyringError: expect.stringContaining('keyring'),
  });
  expect(auth).not.toHaveProperty('bingConfigured');
  await expect(call('pagespeed.saveApiKey', { apiKey: 'key' })).rejects.toMatchObject({
    code: keyringRefusal(problem).code,
  });
});

test("a client's secret belongs to its id", async () => {
  const { call } = await startWorld();
  const { clientId } = CLIENT;
  await call('auth.saveGoogleOAuthClient', CLIENT);
  expect(await call('auth.saveGoogleOAuthClient', { clientId })).toMatchObject({ clientSecret: 'set' });
  const other = clientId.replace('abc', 'xyz');
  expect(await call('auth.saveGoogleOAuthClient', { clientId: other, clientSecret: '' })).toEqual({
    ok: true,
    clientId: other,
    clientSecret: 'not_set',
  });
});

test.each([
  ['auth.saveGoogleServiceAccount', { json: `{"private_key": "${'hush'.repeat(9)}` }],
  ['auth.saveGoogleServiceAccount', { json: JSON.stringify({ ...KEY_FILE, type: 'authorized_user' }) }],
  ['auth.saveGoogleServiceAccount', { json: JSON.stringify({ ...KEY_FILE, private_key: 'hush' }) }],
  ['auth.saveGoogleOAuthClient', { ...CLIENT, clientId: 'hush' }],
  ['auth.saveGoogleOAuthClient', { ...CLIENT, clientSecret: 'hush' }],
  ['auth.saveDfsCredentials', { login: ' ', password: 'hush' }],
  ['auth.saveDfsCredentials', { login: 'hush', password: '' }],
  ['bing.saveApiKey', { apiKey: ' ' }],
  ['pagespeed.saveApiKey', { apiKey: 'hush\nhush' }],
  ['pagespeed.saveApiKey', { apiKey: 'hush…' }],
] as const)('%s refuses what cannot be right, without repeating it', async (method, input) => {
  const { call, logged } = await startWorld();
  const error = await call(method, input as never).catch((caught) => caught);
  expect(error).toMatchObject({ code: 'invalid_input' });
  expect(JSON.stringify([error, error.message, logged])).not.toContain('hush');
  expect(await call('auth.status')).toMatchObject({ googleMode: 'none', dfsConfigured: false });
});

test('a key is saved without what was copied along with it', async () => {
  const { call, secrets } = await startWorld();
  await call('pagespeed.saveApiKey', { apiKey: '\u200B AIza-key\u200B\n' });
  expect(await secrets.read('pagespeed-insights')).toBe('AIza-key');
});

test('no secret reaches a file, the log, an answer or an event', async () => {
  const world = await startWorld();
  const saves = [
    ['auth.saveGoogleServiceAccount', { json: JSON.stringify(KEY_FILE) }],
    ['auth.saveGoogleOAuthClient', CLIENT],
    ['auth.saveDfsCredentials', { login: 'owner@example.com', password: 'dataforseo-password' }],
    ['bing.saveApiKey', { apiKey: 'bing-api-key' }],
    ['au.saveAbrGuid', { guid: 'register-guid' }],
    ['pagespeed.saveApiKey', { apiKey: 'pagespeed-api-key' }],
  ] as const;
  const answers: unknown[] = [];
  for (const [method, input] of saves) answers.push(await world.call(method, input as never));
  const { token } = await world.call('mcp.tokens.create', { name: 'Codex' });
  for (const method of ['auth.status', 'settings.get', 'daemon.status', 'mcp.tokens.list'] as const) {
    answers.push(await world.call(method));
  }

  const texts = [
    CLIENT.clientId,
    privateKey.split('\n')[5]!,
    CLIENT.clientSecret,
    'dataforseo-password',
    'bing-api-key',
    'register-guid',
    'pagespeed-api-key',
    token,
  ];
  const found = () => {
    const told = JSON.stringify([answers, world.logged, world.events]);
    const stored = mentions(world.dataDir, texts).map(([, text]) => text);
    return new Set([...stored, ...texts.filter((text) => told.includes(text))]);
  };
  // This one may be stored, and shows that the search finds what is.
  expect(found()).toEqual(new Set([CLIENT.clientId]));
  await world.restart();
  expect(found()).toEqual(new Set([CLIENT.clientId]));
});
