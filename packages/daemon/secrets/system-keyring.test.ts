import { readdirSync } from 'node:fs';
import { beforeAll, describe, expect, test } from 'vitest';
import { HAS_SECRET_SERVICE, type SecretService, startSecretService } from '#test/support/secret-service.ts';
import { SystemKeyring } from './system-keyring.ts';

describe.runIf(HAS_SECRET_SERVICE)('with a Secret Service', () => {
  let service: SecretService;
  beforeAll(async () => {
    service = await startSecretService();
    return service.stop;
  });

  test('secrets are kept, for each workspace its own', async () => {
    const secrets = new SystemKeyring('first');
    expect(await secrets.read('dataforseo')).toBeNull();
    expect(await secrets.remove('dataforseo')).toBe(false);

    const [, , answer] = await Promise.all([
      secrets.save('dataforseo', 'old'),
      secrets.save('dataforseo', 'pässword ✓'),
      secrets.read('dataforseo'),
    ]);
    expect(answer).toBe('pässword ✓');
    expect(await new SystemKeyring('first').read('dataforseo')).toBe('pässword ✓');
    expect(await new SystemKeyring('second').read('dataforseo')).toBeNull();

    expect(await secrets.remove('dataforseo')).toBe(true);
    expect(await secrets.read('dataforseo')).toBeNull();
  });

  test('reading uses up no connections, and survives a restart of the keyring', async () => {
    const secrets = new SystemKeyring('workspace');
    await secrets.save('dataforseo', 'secret');
    const openFiles = () => readdirSync('/proc/self/fd').length;
    const before = openFiles();
    for (let reads = 0; reads < 50; reads++) await secrets.read('dataforseo');
    expect(openFiles()).toBeLessThan(before + 10);
    await service.restart();
    expect(await secrets.read('dataforseo')).toBe('secret');
  });

  test('a locked keyring is told of, also for what was never saved', async () => {
    service.lock();
    const secrets = new SystemKeyring('workspace');
    const locked = expect.objectContaining({ code: 'secret_store_locked' });
    await expect(secrets.read('never-saved')).rejects.toEqual(locked);
    await expect(secrets.save('dataforseo', 'secret')).rejects.toEqual(locked);
    await expect(secrets.remove('dataforseo')).rejects.toEqual(locked);
  });
});

test.runIf(process.platform === 'linux')('without a keyring, nothing is saved anywhere else', async () => {
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere';
  const secrets = new SystemKeyring('workspace');
  const unavailable = expect.objectContaining({ code: 'secret_store_unavailable' });
  await expect(secrets.save('dataforseo', 'secret')).rejects.toEqual(unavailable);
  await expect(secrets.read('dataforseo')).rejects.toEqual(unavailable);
});
