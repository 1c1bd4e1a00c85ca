import { statSync } from 'node:fs';
import { join } from 'node:path';
import { type InstalledBuild, loadInstallManifest } from '#engine/install/install-manifest.ts';
import { LINUX_INSTALL_DIR } from '#shared/brand.ts';

const WRITABLE_BY_OTHERS = 0o022;

/**
 * The installed build that this application belongs to, or null for a development checkout. A broken manifest throws:
 * an installed build never goes on by the rules of development.
 */
export function resolveInstalledBuild(appRoot: string): InstalledBuild | null {
  const manifest = loadInstallManifest(join(appRoot, 'cli'));
  if (manifest) return manifest;
  return isSystemPackageInstall(appRoot)
    ? { ...NOTHING_KNOWN, playbooksDir: join(appRoot, 'playbooks') }
    : null;
}

const NOTHING_KNOWN: InstalledBuild = {
  manifestPath: null,
  version: null,
  cliEntry: null,
  cliCommand: null,
  nodeExecutable: null,
  playbooksDir: null,
  thirdPartyNotices: null,
  appExecutable: null,
  macNativeModule: null,
  macTeamId: null,
};

/** Whether this is the system package's folder, which only the system's owner can write to. */
function isSystemPackageInstall(appRoot: string): boolean {
  const isThere = appRoot === LINUX_INSTALL_DIR || appRoot.startsWith(`${LINUX_INSTALL_DIR}/`);
  if (process.platform !== 'linux' || !isThere) return false;
  const folder = statSync(appRoot, { throwIfNoEntry: false });
  return folder !== undefined && folder.uid === 0 && (folder.mode & WRITABLE_BY_OTHERS) === 0;
}
