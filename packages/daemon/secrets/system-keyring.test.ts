import { spawnSync } from 'node:child_process';
import { Entry } from '@napi-rs/keyring';
import { beforeAll, describe, expect, test } from 'vitest';
import { LONGEST_MS } from '#test/support/patience.ts';
import { HAS_SECRET_SERVICE, type SecretService, startSecretService } from '#test/support/secret-service.ts';
import { SystemKeyring } from './system-keyring.ts';

/** It waits for its keyring as long as a busy computer takes. */
const patient = (workspaceId: string) => new SystemKeyring(workspaceId, LONGEST_MS);

describe.runIf(HAS_SECRET_SERVICE)('with a Secret Service', () => {
  let service: SecretService;
  beforeAll(async () => {
    service = await startSecretService();
    return service.stop;
  });

  test('secrets are kept, for each workspace its own', async () => {
    const secrets = patient('first');
    expect(await secrets.read('dataforseo')).toBeNull();
    expect(await secrets.remove('dataforseo')).toBe(false);

    const [, , answer] = await Promise.all([
      secrets.save('dataforseo', 'old'),
      secrets.save('dataforseo', 'pässword ✓'),
      secrets.read('dataforseo'),
    ]);
    expect(answer).toBe('pässword ✓');
    expect(await patient('first').read('dataforseo')).toBe('pässword ✓');
    expect(await patient('second').read('dataforseo')).toBeNull();

    expect(await secrets.remove('dataforseo')).toBe(true);
    expect(await secrets.read('dataforseo')).toBeNull();
  });

  test('reading uses up no connections, and survives a restart of the keyring', async () => {
    const secrets = patient('workspace');
    await secrets.save('dataforseo', 'secret');
    const connections = () => spawnSync('busctl', ['--user', 'list']).stdout.toString().split('\n').length;
    const before = connections();
    for (let reads = 0; reads < 50; reads++) await secrets.read('dataforseo');
    expect(connections()).toBeLessThan(before + 10);
    await service.restart();
    expect(await secrets.read('dataforseo')).toBe('secret');
  });

  test('a secret under an earlier shown name is taken over', async () => {
    const earlier = new Entry('bing', 'Drumel renamed', { linux: { store: 'secret-service' } });
    earlier.setPassword('kept');
    const secrets = patient('renamed');
    expect(await secrets.read('bing')).toBe('kept');
    expect(earlier.getPassword()).toBeNull();
    expect(await secrets.read('bing')).toBe('kept');
  });

  test('a keyring that ends without an answer takes nothing with it', async () => {
    const secrets = new SystemKeyring('hanging', 1_000);
    // To begin with, the process that asks the keyring can take longer than that.
    await expect.poll(() => secrets.save('dataforseo', 'secret').catch(String)).toBeUndefined();
    service.hang();
    const noAnswer = expect.objectContaining({ details: { reason: 'keyring_no_answer' } });
    const asked = [secrets.read('dataforseo'), secrets.save('dataforseo', 'too late')];
    await Promise.all(asked.map((one) => expect(one).rejects.toEqual(noAnswer)));

    await service.restart();
    await expect.poll(() => secrets.read('dataforseo').catch(String)).toBe('secret');
  });

  test('a locked keyring is told of, also for what was never saved', async () => {
    service.lock();
    const secrets = patient('workspace');
    const locked = expect.objectContaining({ code: 'secret_store_locked' });
    await expect(secrets.read('never-saved')).rejects.toEqual(locked);
    await expect(secrets.save('dataforseo', 'secret')).rejects.toEqual(locked);
    await expect(secrets.remove('dataforseo')).rejects.toEqual(locked);
  });
});

test.runIf(process.platform === 'win32')(
  'Windows keeps secrets of any length, and has those of earlier versions',
  async () => {
    const secrets = patient('windows');
    new Entry('bing', 'Drumel bing windows').setSecret(Buffer.from('earlier'));
    expect(await secrets.read('bing')).toBe('earlier');
    const long = 'é'.repeat(3_000);
    for (const secret of ['new', long, 'short']) {
      await secrets.save('bing', secret);
      expect(await secrets.read('bing')).toBe(secret);
    }
    expect(await secrets.remove('bing')).toBe(true);
    expect([await secrets.read('bing'), await secrets.remove('bing')]).toEqual([null, false]);
  },
);

test.runIf(process.platform === 'linux')('without a keyring, nothing is saved anywhere else', async () => {
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere';
  const secrets = patient('workspace');
  const unavailable = expect.objectContaining({ code: 'secret_store_unavailable' });
  await expect(secrets.save('dataforseo', 'secret')).rejects.toEqual(unavailable);
  await expect(secrets.read('dataforseo')).rejects.toEqual(unavailable);
});

test.runIf(process.platform === 'linux')(
  'a keyring that could not be asked once is asked again',
  async () => {
    const secrets = patient('workspace');
    // More than the system passes on to any program.
    process.env.TOO_LONG = 'x'.repeat(200_000);
    await expect(secrets.read('dataforseo')).rejects.toMatchObject({ code: 'E2BIG' });
    delete process.env.TOO_LONG;
    await expect(secrets.read('dataforseo')).rejects.toMatchObject({ code: 'secret_store_unavailable' });
  },
);
