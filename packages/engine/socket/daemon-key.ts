import { createHash, createHmac, randomBytes } from 'node:crypto';
import { join, resolve } from 'node:path';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { replaceFile } from '../storage/atomic-rename.ts';
import { readTextIfPresent } from '../storage/read-text.ts';

/** Holds the secret by which the service and its clients know each other on Windows. */
export const DAEMON_AUTH_KEY_FILENAME = 'daemon-auth.key';

const PIPE = `\\\\.\\pipe\\${PRODUCT_SLUG}`;

/** The 32 bytes of a key file's text, or null when the text isn't exactly one key. */
export function parseDaemonAuthKey(text: string): Buffer | null {
  return /^[0-9a-f]{64}\n?$/.test(text) ? Buffer.from(text.slice(0, 64), 'hex') : null;
}

/** The key, or null when there is no key file: no service has ever run on this data directory. */
export function readDaemonAuthKey(keyPath: string): Buffer | null {
  const text = readKeyFile(keyPath);
  if (text === null) return null;
  const key = parseDaemonAuthKey(text);
  if (key) return key;
  throw new AppError(
    'unauthorized',
    'The daemon socket key file is damaged, so this connection cannot be authenticated.',
    { reason: 'daemon_key_malformed' },
    'Restart the daemon; it writes a fresh key when the old one is damaged.',
  );
}

/**
 * The key for a service that is about to listen: the one on file, or a fresh one where there is none or a damaged one.
 * Only the holder of the service lock may call it.
 */
export async function ensureDaemonAuthKey(keyPath: string): Promise<Buffer> {
  const text = readKeyFile(keyPath);
  const kept = text === null ? null : parseDaemonAuthKey(text);
  if (kept) return kept;
  const key = randomBytes(32);
  await replaceFile(keyPath, `${key.toString('hex')}\n`);
  return key;
}

/** The service's pipe, read afresh: the key may appear or change while a client waits for the service. */
export function resolveWindowsPipeName(root: string, keyPath = join(root, DAEMON_AUTH_KEY_FILENAME)): string {
  try {
    const key = readDaemonAuthKey(keyPath);
    if (key) return windowsDaemonPipeName(key);
  } catch {
    // Whoever connects reads the key as well, and reports what is wrong with it.
  }
  return windowsUnkeyedPipeName(root);
}

/** Derived from the key, so that no other user can work out the name and take the pipe first. */
export function windowsDaemonPipeName(key: Buffer): string {
  const name = createHmac('sha256', key).update(`${PRODUCT_SLUG}-pipe-name`).digest('hex');
  return `${PIPE}-${name.slice(0, 32)}`;
}

/** Stands for a data directory without a key. Nothing ever listens on it. */
export function windowsUnkeyedPipeName(root: string): string {
  const name = createHash('sha256').update(`${PRODUCT_SLUG}-unkeyed\0${resolve(root).toLowerCase()}`);
  return `${PIPE}-unkeyed-${name.digest('hex').slice(0, 16)}`;
}

function readKeyFile(keyPath: string): string | null {
  try {
    return readTextIfPresent(keyPath);
  } catch {
    throw new AppError(
      'unauthorized',
      'Could not read the daemon socket key, so this connection cannot be authenticated.',
      { reason: 'daemon_key_unreadable' },
      'Check that the data directory belongs to you, then run `drumel doctor`.',
    );
  }
}
