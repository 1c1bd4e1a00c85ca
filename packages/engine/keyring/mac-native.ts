import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { resolve } from 'node:path';
import { PRODUCT_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { type InstalledBuild, installedBuild } from '../install/install-manifest.ts';

export const MAC_NATIVE_BASENAME = `${PRODUCT_SLUG}_mac.node`;

/** What the application's native module for macOS offers. Its Keychain is reached through the keyring's library. */
export interface MacNative {
  /** Answers `uid` and, when the system gives one, `pid`; or else `error`, the system's error number. */
  peerCredentials?: (fd: number) => unknown;
}

export interface LoadedNative {
  native: MacNative | null;
  /** Why there is none */
  why: string | null;
}

const BUILDS = [
  'native/mac/build/Release',
  'native/mac/build',
  'app/native/mac/build/Release',
  'app/native/mac/build',
];

let loaded: LoadedNative | null = null;

/** Tried once in a process: whatever came of it stays. */
export function loadMacNative(): MacNative | null {
  loaded ??= loadFromDisk();
  return loaded.native;
}

/** Where the module may lie. An installed build names the one place. */
export function macNativeCandidates(
  here: string,
  build: Pick<InstalledBuild, 'macNativeModule'> | null,
): string[] {
  if (build) return build.macNativeModule ? [build.macNativeModule] : [];
  const above = ['..', '../..', '../../..', '../../../..'];
  return [
    ...new Set(
      above.flatMap((folder) => BUILDS.map((path) => resolve(here, folder, path, MAC_NATIVE_BASENAME))),
    ),
  ];
}

export function loadFromDisk(
  platform: string = process.platform,
  candidates = macNativeCandidates(import.meta.dirname, installedBuild()),
): LoadedNative {
  const without = (why: string): LoadedNative => ({ native: null, why });
  if (platform !== 'darwin') return without('the macOS Keychain native module is only supported on macOS');
  const path = candidates.find((candidate) => existsSync(candidate));
  if (!path) return without(`${MAC_NATIVE_BASENAME} is not present in this installation of ${PRODUCT_NAME}`);
  try {
    const native: unknown = createRequire(import.meta.url)(path);
    return typeof native === 'object' && native !== null
      ? { native, why: null }
      : without(`${MAC_NATIVE_BASENAME} did not export an object`);
  } catch (error) {
    const [reason] = String((error as Error).message).split('\n', 1);
    return without(`${MAC_NATIVE_BASENAME} failed to load (${reason})`);
  }
}
