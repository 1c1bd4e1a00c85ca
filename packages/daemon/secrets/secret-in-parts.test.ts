import { expect, test } from 'vitest';
import { type KeyringEntry, readSecret, removeSecret, saveSecret } from './secret-in-parts.ts';

/** Holds as much in an entry as Windows does. */
function smallKeyring() {
  const kept = new Map<string, Uint8Array>();
  const entry = (name: string): KeyringEntry => ({
    getSecret: async () => kept.get(name) ?? null,
    deleteCredential: async () => kept.delete(name),
    setSecret: async (secret) => {
      if (secret.length > 2560) throw Object.assign(new Error('too long'), { code: 'TooLong' });
      kept.set(name, secret);
    },
  });
  return { kept, head: entry('key'), partAt: entry };
}

test('a secret that no entry can hold is kept in parts, which go with it', async () => {
  const { kept, head, partAt } = smallKeyring();
  const key = `{"private_key":"${'é'.repeat(2500)}"}`;
  await saveSecret(head, partAt, Buffer.from(key));
  expect(Buffer.from(kept.get('key')!).toString()).toMatch(
    /^drumel-secret\/1 [0-9a-f]{16} 003 005018 [0-9a-f]{64}\n$/,
  );
  expect(await readSecret(head, partAt)).toBe(key);
  await saveSecret(head, partAt, Buffer.from(`${key} again`));
  expect(kept.size).toBe(4);
  expect(await readSecret(head, partAt)).toBe(`${key} again`);

  const [, part] = [...kept.keys()];
  const bytes = kept.get(part!)!;
  kept.set(part!, bytes.slice(1));
  expect(await readSecret(head, partAt)).toBeNull();
  kept.set(part!, bytes);
  await saveSecret(head, partAt, Buffer.from('short'));
  expect([kept.size, await readSecret(head, partAt)]).toEqual([1, 'short']);
  expect([await removeSecret(head, partAt), kept.size]).toEqual([true, 0]);
  await expect(saveSecret(head, partAt, Buffer.alloc(1_000_000))).rejects.toMatchObject({ code: 'TooLong' });
});
