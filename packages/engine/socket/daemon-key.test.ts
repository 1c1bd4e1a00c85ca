/*
 * Drives the key file's functions against real files in a temporary folder, from parsing one text
 * up to choosing a pipe name. The parser's strictness underlies the rest: text it refuses makes
 * reading throw, makes a starting service replace the file, and makes name resolution fall back to
 * the data directory.
 */
import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import {
  ensureDaemonAuthKey,
  parseDaemonAuthKey,
  readDaemonAuthKey,
  resolveWindowsPipeName,
  windowsUnkeyedPipeName,
} from './daemon-key.ts';

/**
 * 64 hexadecimal characters, which parse to 32 bytes.
 */
const key = '0123456789abcdef'.repeat(4);

test('a key is exactly 64 lower-case hexadecimal characters and at most one line feed', () => {
  expect(parseDaemonAuthKey(key)).toEqual(Buffer.from(key, 'hex'));
  expect(parseDaemonAuthKey(`${key}\n`)).toEqual(Buffer.from(key, 'hex'));
  for (const text of [
    key.toUpperCase(),
    `${key}\r\n`,
    `${key}\n\n`,
    ` ${key}`,
    key.slice(2),
    `${key}00`,
    '',
  ]) {
    // The text goes in as the message, quoted so that a failing case shows its line feeds and
    // spaces.
    expect(parseDaemonAuthKey(text), JSON.stringify(text)).toBeNull();
  }
});

test('no key file means no service yet; one that cannot be used is an error', () => {
  const folder = temporaryFolder();
  expect(readDaemonAuthKey(join(folder, 'none.key'))).toBeNull();
  writeFileSync(join(folder, 'damaged.key'), 'damaged');
  mkdirSync(join(folder, 'folder.key'));
  for (const [name, reason] of [
    ['damaged.key', 'daemon_key_malformed'],
    ['folder.key', 'daemon_key_unreadable'],
  ] as const) {
    // A folder in the key file's place makes the read itself fail, which must not pass for a
    // missing file.
    expect(() => readDaemonAuthKey(join(folder, name))).toThrow(
      expect.objectContaining({ code: 'unauthorized', details: { reason } }),
    );
  }
});

test('a service keeps its key, and writes a private fresh one over a damaged one', async () => {
  const keyPath = join(temporaryFolder(), 'daemon-auth.key');
  writeFileSync(keyPath, 'damaged');
  const fresh = await ensureDaemonAuthKey(keyPath);
  expect(readDaemonAuthKey(keyPath)).toEqual(fresh);
  // The second call finds a good key on file and must not draw another.
  expect(await ensureDaemonAuthKey(keyPath)).toEqual(fresh);
  // The mask drops the file type bits and leaves the permissions. No mode is passed along with the
  // key, so replaceFile has to set this one.
  expect(statSync(keyPath).mode & 0o777).toBe(0o600);
});

test('the pipe name follows the key, and without a good one the data directory in any case', () => {
  const root = temporaryFolder();
  const keyPath = join(root, 'daemon-auth.key');
  // No key file exists yet. The path is lower-cased before hashing, so both spellings give one
  // name.
  expect(resolveWindowsPipeName(root)).toBe(windowsUnkeyedPipeName(root.toUpperCase()));
  writeFileSync(keyPath, key);
  const keyed = resolveWindowsPipeName(root);
  writeFileSync(keyPath, 'f'.repeat(64));
  expect(resolveWindowsPipeName(root)).not.toBe(keyed);
  writeFileSync(keyPath, 'damaged');
  expect(resolveWindowsPipeName(root)).toBe(windowsUnkeyedPipeName(root));
});
