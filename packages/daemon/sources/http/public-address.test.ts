/*
 * Checks `isPublicAddress` against a table of addresses, with the machine's network interfaces
 * replaced by fixed ones so that the verdicts don't depend on where the tests run.
 */
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import { expect, test, vi } from 'vitest';
import { isPublicAddress } from './public-address.ts';

vi.spyOn(os, 'networkInterfaces').mockReturnValue({
  lo: [
    { address: '127.0.0.1', family: 'IPv4', internal: true },
    { address: '::1', family: 'IPv6', internal: true },
  ],
  en0: [
    { address: '8.8.4.4', family: 'IPv4' },
    { address: '2600:1f18:1:2::3', family: 'IPv6' },
  ],
} as never);
// The code under test imports `networkInterfaces` by name, and such a binding sees the replaced
// function only after this call.
syncBuiltinESMExports();

test.each([
  ['1.1.1.1', true],
  ['172.32.0.1', true],
  ['2606:4700::1111', true],
  ['64:ff9b::1.1.1.1', true],
  ['0.0.0.0', false],
  ['10.0.0.1', false],
  ['100.64.0.1', false],
  ['127.8.8.8', false],
  ['169.254.169.254', false],
  ['172.31.255.255', false],
  ['192.168.1.1', false],
  ['224.0.0.1', false],
  ['255.255.255.255', false],
  ['::', false],
  ['::1', false],
  ['::ffff:127.0.0.1', false],
  ['::ffff:1.1.1.1', false],
  ['::127.0.0.1', false],
  ['fc00::1', false],
  ['fe80::1', false],
  ['fe80::1%en0', false],
  ['ff02::1', false],
  ['64:ff9b::127.0.0.1', false],
  ['64:ff9b::c0a8:101', false],
  ['64:ff9b:1::1', false],
  ['2002:7f00:1::', false],
  ['8.8.4.4', false],
  ['8.8.4.5', true],
  ['2600:1f18:1:2::99', false],
  ['2600:1f18:1:3::99', true],
])('%s is public: %s', (address, isPublic) => {
  expect(isPublicAddress(address)).toBe(isPublic);
});
