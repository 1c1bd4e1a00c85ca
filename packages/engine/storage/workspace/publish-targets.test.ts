/*
 * Checks which row an upsert overwrites, how targets are listed, and which config keys are refused
 * as credentials. Tests that touch the table build their own workspace store, while the key tests
 * call `assertNoSecretKeysInConfig` directly, first with names it must refuse and then with
 * similar ones it must let pass.
 */
import { expect, test } from 'vitest';
import { workspaceStore } from '#test/support/workspace-store.ts';
import {
  assertNoSecretKeysInConfig,
  getPublishTargetByName,
  listPublishTargets,
  upsertPublishTarget,
} from './publish-targets.ts';

test('a target is found by its id, else by its name, and keeps its id', () => {
  const store = workspaceStore();
  const target = { kind: 'sftp', config: { host: 'files.example' } } as const;
  const first = upsertPublishTarget(store, { ...target, name: ' Reports ' });
  expect(first).toMatchObject({ name: 'Reports', enabled: 1 });
  expect(getPublishTargetByName(store, 'Reports ')).toEqual(first);

  // No row has the id `pub_new`, so the name decides: the first row is overwritten and the id
  // passed in is dropped.
  const byName = upsertPublishTarget(store, { ...target, id: 'pub_new', name: 'Reports', enabled: false });
  expect(byName).toMatchObject({ id: first.id, enabled: 0 });
  const renamed = upsertPublishTarget(store, { ...target, id: first.id, name: 'Clients' });
  expect(renamed.id).toBe(first.id);
  const second = upsertPublishTarget(store, { ...target, name: 'Archive', enabled: false });
  // Ordered by name, so Archive comes before Clients although it was stored later.
  expect(listPublishTargets(store)).toEqual([second, renamed]);
  expect(listPublishTargets(store, true)).toEqual([renamed]);
  // The id picks the second row, but the name belongs to the other one. The upsert resolves
  // conflicts on the id only, so the database's own error comes through.
  expect(() => upsertPublishTarget(store, { ...target, id: second.id, name: 'Clients' })).toThrow('UNIQUE');
});

test('a target needs a name and never stores a credential', () => {
  const store = workspaceStore();
  const target = { name: 'Reports', kind: 's3_compatible', config: {} } as const;
  expect(() => upsertPublishTarget(store, { ...target, name: ' ' })).toThrow('name must be non-empty');
  // The credential sits inside an array and a nested object, to show that the walk reaches both
  // and counts elements from 0.
  const config = { hosts: [{ name: 'a' }, { login: { token: 'x' } }] };
  expect(() => upsertPublishTarget(store, { ...target, config })).toThrow(
    'Publish target config must not contain secret field "config.hosts[1].login.token"; ' +
      'store credentials strictly in OS SecretStore.',
  );
  expect(listPublishTargets(store)).toEqual([]);
});

test.each(
  `apiKey API-KEY api_token secret secretKey secret_access-key awsSecretAccessKey accessToken refresh_token
  private_key password passphrase authToken bearerToken client_secret clientSecret CLIENT-SECRET sftp.password
  keyPassphrase`.split(/\s+/),
)('the key %s names a credential', (key) => {
  // `sftp.password` is one flat key with a dot in it; it matches because the pattern is tied to
  // the end of the key only.
  expect(() => assertNoSecretKeysInConfig({ [key]: 'x' })).toThrow(`"config.${key}"`);
});

test('keys beside a credential are settings', () => {
  const settings = [
    'accessKeyId',
    'privateKeyPath',
    'publicBaseUrl',
    'tokenUrl',
    'passwordless',
    'secretName',
  ];
  // Passes by not throwing. `tokenUrl` and `secretName` contain a credential's word but do not end
  // in one.
  assertNoSecretKeysInConfig(Object.fromEntries(settings.map((key) => [key, 'x'])));
});
