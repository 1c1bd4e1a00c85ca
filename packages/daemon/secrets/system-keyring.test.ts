import { expect, test } from 'vitest';
import { HAS_SECRET_SERVICE, startSecretService, useBus } from '#test/support/secret-service.ts';
import { SystemKeyring } from './system-keyring.ts';

test.runIf(HAS_SECRET_SERVICE)(
  'keeps secrets in the Secret Service, for each workspace its own',
  async () => {
    await startSecretService();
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
  },
);

test.runIf(HAS_SECRET_SERVICE)('says that the keyring is locked, also for what was never saved', async () => {
  const service = await startSecretService();
  service.lock();
  const secrets = new SystemKeyring('workspace');
  const locked = expect.objectContaining({ code: 'secret_store_locked' });
  await expect(secrets.read('never-saved')).rejects.toEqual(locked);
  await expect(secrets.save('dataforseo', 'secret')).rejects.toEqual(locked);
  await expect(secrets.remove('dataforseo')).rejects.toEqual(locked);
});

test.runIf(process.platform === 'linux')('saves nothing anywhere else when there is no keyring', async () => {
  useBus('unix:path=/nowhere');
  const secrets = new SystemKeyring('workspace');
  const unavailable = expect.objectContaining({ code: 'secret_store_unavailable' });
  await expect(secrets.save('dataforseo', 'secret')).rejects.toEqual(unavailable);
  await expect(secrets.read('dataforseo')).rejects.toEqual(unavailable);
});
