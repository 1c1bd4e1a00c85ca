import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { loadFromDisk, MAC_NATIVE_BASENAME, macNativeCandidates } from './mac-native.ts';

test('the native module is looked for where the build says, or up the checkout', () => {
  expect(macNativeCandidates('/a/b', { macNativeModule: null })).toEqual([]);
  expect(macNativeCandidates('/a/b', { macNativeModule: '/app/mac.node' })).toEqual(['/app/mac.node']);
  expect(macNativeCandidates('/1/2/3/4/5', null)).toHaveLength(16);
  expect(macNativeCandidates('/a/b', null).slice(0, 5)).toEqual([
    `/a/native/mac/build/Release/${MAC_NATIVE_BASENAME}`,
    `/a/native/mac/build/${MAC_NATIVE_BASENAME}`,
    `/a/app/native/mac/build/Release/${MAC_NATIVE_BASENAME}`,
    `/a/app/native/mac/build/${MAC_NATIVE_BASENAME}`,
    `/native/mac/build/Release/${MAC_NATIVE_BASENAME}`,
  ]);
});

test('why there is no native module is one line, and nothing is thrown', () => {
  const folder = temporaryFolder();
  const module = (name: string, source: string) => {
    const path = join(folder, name);
    writeFileSync(path, source);
    return [path];
  };
  const whyNot = (candidates: string[], platform = 'darwin') => loadFromDisk(platform, candidates).why;
  expect(whyNot([], 'linux')).toBe('the macOS Keychain native module is only supported on macOS');
  expect(whyNot([join(folder, 'gone')])).toMatch(/^drumel_mac.node is not present in this installation/);
  expect(whyNot(module('a.cjs', 'throw new Error("first\\nsecond")'))).toBe(
    'drumel_mac.node failed to load (first)',
  );
  expect(whyNot(module('b.cjs', 'module.exports = 7'))).toBe('drumel_mac.node did not export an object');
  expect(loadFromDisk('darwin', module('c.cjs', 'exports.peerCredentials = () => 1')).why).toBeNull();
});
