import { randomBytes } from 'node:crypto';
import { joinSecret, readSecretHead, splitSecret } from '#engine/keyring/secret-parts.ts';

/** One entry of a keyring, as its library gives it. */
export interface KeyringEntry {
  getSecret(): Promise<ArrayLike<number> | null | undefined>;
  setSecret(secret: Uint8Array): Promise<unknown>;
  deleteCredential(): Promise<boolean>;
}

/** The entry of a part, by its own name. */
type PartAt = (part: string) => KeyringEntry;

/**
 * Saves a secret, in parts where one entry can't hold it, such as a service account's key on Windows. The parts come
 * before the head: until that stands, the secret before holds.
 */
export async function saveSecret(entry: KeyringEntry, partAt: PartAt, secret: Buffer): Promise<void> {
  const before = await partsOf(entry);
  try {
    await entry.setSecret(secret);
  } catch (error) {
    const split = isTooLong(error) ? splitSecret(secret, randomBytes(8).toString('hex')) : null;
    if (!split) throw error;
    for (const [index, part] of split.parts.entries()) {
      await partAt(partName(split.generation, index)).setSecret(part);
    }
    await entry.setSecret(Buffer.from(split.head));
  }
  for (const part of before) await partAt(part).deleteCredential();
}

/** Null when there is none, or not all of it. */
export async function readSecret(entry: KeyringEntry, partAt: PartAt): Promise<string | null> {
  const text = await textOf(entry);
  const head = text && readSecretHead(text);
  if (!head) return text;
  const parts: Buffer[] = [];
  for (const part of namesOf(head)) parts.push(Buffer.from((await partAt(part).getSecret()) ?? []));
  return joinSecret(head, parts)?.toString() ?? null;
}

export async function removeSecret(entry: KeyringEntry, partAt: PartAt): Promise<boolean> {
  const parts = await partsOf(entry);
  const isRemoved = await entry.deleteCredential();
  for (const part of parts) await partAt(part).deleteCredential();
  return isRemoved;
}

async function textOf(entry: KeyringEntry): Promise<string | null> {
  const bytes = await entry.getSecret();
  return bytes ? Buffer.from(bytes).toString() : null;
}

async function partsOf(entry: KeyringEntry): Promise<string[]> {
  const head = readSecretHead((await textOf(entry)) ?? '');
  return head ? namesOf(head) : [];
}

function namesOf({ generation, parts }: { generation: string; parts: number }): string[] {
  return Array.from({ length: parts }, (_, index) => partName(generation, index));
}

function partName(generation: string, index: number): string {
  return `${generation} ${index + 1}`;
}

function isTooLong(error: unknown): boolean {
  return (error as { code?: string }).code === 'TooLong';
}
