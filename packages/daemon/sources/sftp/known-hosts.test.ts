/*
 * Checks which keys `knownKeys` finds for a host and port in a known_hosts file written to a
 * temporary folder.
 */
import { createHmac } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { knownKeys } from './known-hosts.ts';

/**
 * Builds the hashed form of a host name: the salt, then the HMAC-SHA1 of the name keyed with it.
 */
const hashed = (name: string) => {
  const salt = Buffer.from('salt');
  const digest = createHmac('sha1', salt).update(name).digest('base64');
  return `|1|${salt.toString('base64')}|${digest}`;
};

test.each([
  ['files.example', 22, ['PLAIN', 'LIST', 'HASH']],
  ['FILES.example', 22, ['PLAIN', 'LIST', 'HASH']],
  ['files.example', 2222, ['PLAIN', 'PORT', 'LIST', 'HASH']],
  ['old.example', 22, ['LIST']],
  ['not.example', 22, []],
  ['filesXexample', 22, []],
  ['revoked.test', 22, []],
])('%s at port %i is known by %j', (host, port, names) => {
  const file = join(temporaryFolder(), 'known_hosts');
  const lines = [
    '# files.example ssh-ed25519 NOTE',
    'files.example ssh-ed25519 PLAIN ann@laptop',
    '[files.example]:2222 ssh-ed25519 PORT',
    '*.example,!not.example ssh-rsa LIST',
    `${hashed('files.example')} ssh-ed25519 HASH`,
    'revoked.test ssh-ed25519 GONE',
    '@revoked * ssh-ed25519 GONE',
    '@cert-authority *.example ssh-ed25519 SIGNER',
  ];
  // With Windows line ends, the `\r` after a key must not become part of it.
  writeFileSync(file, lines.join('\r\n'));
  // The second path doesn't exist and must count as empty.
  const keys = knownKeys([file, `${file}2`], host, port).map(({ key }) => key);
  expect(keys).toEqual(names.map((name) => Buffer.from(name, 'base64')));
});
