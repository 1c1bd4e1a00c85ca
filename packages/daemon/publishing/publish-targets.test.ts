import { expect, test } from 'vitest';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { memorySecrets } from '#test/support/memory-secrets.ts';
import { addSite } from '#test/world/watching-world.ts';
import { startWorld } from '#test/world/world.ts';

type Target = DaemonInput<'publishTargets.save'>;

const PAGES = { accountId: 'c0ffee', projectName: 'client-reports' };
const SFTP = {
  host: 'files.example:2222',
  username: 'reports',
  remoteDir: 'public_html/r',
  publicBaseUrl: 'https://files.example/r',
};
const R2 = { accountId: 'c0ffee', bucket: 'reports', publicBaseUrl: 'https://reports.example' };

async function targetsWorld() {
  const keyring = new Map<string, string>();
  const world = await startWorld({ dueTasks: [], secrets: memorySecrets(keyring) });
  const save = async (target: Partial<Target>) => {
    const whole = { name: 'Reports', kind: 'cloudflare_pages', config: PAGES, ...target } as Target;
    return (await world.call('publishTargets.save', whole)).target;
  };
  return { world, keyring, save, list: async () => (await world.call('publishTargets.list')).targets };
}

test('a target is changed by its name, keeps its secret, and never passes to another site', async () => {
  const { world, keyring, save, list } = await targetsWorld();
  const [harbour, bakery] = [await addSite(world, 'harbour'), await addSite(world, 'bakery')];
  const first = await save({ secret: '{"apiToken":" one\u200B"}' });
  expect(first).toMatchObject({ siteUid: null, hasSecret: true });
  const tied = await save({ siteUid: harbour, config: { ...PAGES, projectName: 'others' } });
  expect(tied).toMatchObject({ id: first.id, siteUid: harbour, hasSecret: true });
  expect([...keyring.values()]).toEqual(['{"apiToken":"one"}']);
  await expect(save({ siteUid: bakery })).rejects.toThrow('A publish target with that name already exists.');

  const other = await save({ name: 'Bread', siteUid: bakery });
  expect(other).toMatchObject({ hasSecret: false });
  await expect(save({ id: other.id, name: 'Reports', siteUid: bakery })).rejects.toMatchObject({
    code: 'conflict',
  });
  await expect(save({ id: 'pub_none' })).rejects.toMatchObject({ code: 'not_found' });
  expect(await list()).toEqual([other, tied]);
  // As in a workspace that was restored on another computer.
  keyring.clear();
  expect((await list()).map(({ hasSecret }) => hasSecret)).toEqual([false, false]);
});

test.each<[string, Partial<Target>]>([
  ['config.apiToken', { config: { ...PAGES, apiToken: 'hush' } }],
  ['privateKeyPem', { kind: 'sftp', config: { ...SFTP, privateKeyPem: 'hush' } }],
  ['passwd', { kind: 'sftp', config: { ...SFTP, passwd: 'hush' } }],
  ['accessKey', { kind: 'cloudflare_r2', config: { ...R2, accessKey: 'hush' } }],
  ['accessKeyId', { kind: 'cloudflare_r2', config: { ...R2, accessKeyId: 'hush' } }],
  ['name of the bucket', { kind: 'cloudflare_r2', config: { ...R2, bucket: '../other' } }],
  ['name of the Pages project', { config: { accountId: 'c0ffee' } }],
  ['public address', { kind: 'sftp', config: { ...SFTP, publicBaseUrl: 'https://a:hush@files.example' } }],
  [
    'not the secret of such',
    { kind: 'sftp', config: SFTP, secret: '{"privateKeyPath":"/a","password":"hush"}' },
  ],
  ['not the secret of such', { secret: 'hush' }],
  ['belong together', { kind: 'cloudflare_r2', config: R2, secret: '{"accessKeyId":"hush"}' }],
])('settings are refused for "%s", and nothing of them is told or kept', async (words, target) => {
  const { keyring, save, list } = await targetsWorld();
  const refused = await save(target).catch((error) => error);
  expect(refused).toMatchObject({ code: 'invalid_input', message: expect.stringContaining(words) });
  expect(JSON.stringify([refused.message, refused.details, refused.next])).not.toContain('hush');
  expect([await list(), keyring.size]).toEqual([[], 0]);
});
