import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { DAEMON_SOCKET_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { type InstalledBuild, installedBuild } from '../install/install-manifest.ts';
import { DAEMON_AUTH_KEY_FILENAME, resolveWindowsPipeName } from '../socket/daemon-key.ts';
import { createPrivateFolder } from './private-folder.ts';

/** Every file and folder of one data directory, as absolute paths. */
export interface DataDirLayout {
  root: string;
  lockDb: string;
  controlDb: string;
  dfsDb: string;
  gscDb: string;
  generationsDir: string;
  evidenceBlobsDir: string;
  worktreesDir: string;
  reportsDir: string;
  mirrorsDir: string;
  openDatabasesDir: string;
  runtimeDir: string;
  /** On Windows a pipe name, worked out at each reading because it comes from the key file. */
  readonly socketPath: string;
  daemonAuthKeyPath: string;
}

export interface DataDirOverride {
  dir: string | null;
  /** Set, but without effect: an installed build keeps to one data directory. */
  ignored: boolean;
  raw: string | null;
}

/** The data directory in use: the user's own, or the one a development checkout was pointed at. */
export function defaultDataDir(): string {
  return dataDirOverride().dir ?? standardDataDir();
}

/** The user's own data directory, whatever a development checkout was pointed at. */
export function standardDataDir(): string {
  return resolve(userDataFolder(), PRODUCT_SLUG);
}

/** What DRUMEL_DATA_DIR asks for. */
export function dataDirOverride(
  env: NodeJS.ProcessEnv = process.env,
  build: InstalledBuild | null = installedBuild(),
): DataDirOverride {
  const raw = env[`${PRODUCT_SLUG.toUpperCase()}_DATA_DIR`]?.trim() || null;
  const ignored = raw !== null && build !== null;
  return { dir: raw === null || ignored ? null : resolve(raw), ignored, raw };
}

export function layoutFor(rootDir: string = defaultDataDir()): DataDirLayout {
  const root = resolve(rootDir);
  const runtimeDir = runtimeFolder(root);
  const daemonAuthKeyPath = join(root, DAEMON_AUTH_KEY_FILENAME);
  return {
    root,
    lockDb: join(root, 'service-lock.db'),
    controlDb: join(root, 'control.db'),
    dfsDb: join(root, 'dfs.db'),
    gscDb: join(root, 'gsc.db'),
    generationsDir: join(root, 'generations'),
    evidenceBlobsDir: join(root, 'evidence_blobs'),
    worktreesDir: join(root, 'worktrees'),
    reportsDir: join(root, 'reports'),
    mirrorsDir: join(root, 'mirrors'),
    openDatabasesDir: join(root, '.open-databases'),
    runtimeDir,
    get socketPath() {
      return process.platform === 'win32'
        ? resolveWindowsPipeName(root, daemonAuthKeyPath)
        : join(runtimeDir, DAEMON_SOCKET_NAME);
    },
    daemonAuthKeyPath,
  };
}

/** Creates the folders that are missing, private to the user. */
export function ensureWorkspaceDirs(layout: DataDirLayout): void {
  const { root, generationsDir, evidenceBlobsDir, worktreesDir, reportsDir, runtimeDir } = layout;
  for (const folder of [root, generationsDir, evidenceBlobsDir, worktreesDir, reportsDir, runtimeDir]) {
    createPrivateFolder(folder);
  }
}

export function generationDbPath(layout: DataDirLayout, generationId: string): string {
  return join(layout.generationsDir, generationId, 'workspace.db');
}

/** Where the socket lives. Only the user's own data directory may use the session's one runtime folder. */
function runtimeFolder(root: string): string {
  const sessionDir = process.env.XDG_RUNTIME_DIR;
  return process.platform === 'linux' && sessionDir && root === standardDataDir()
    ? resolve(sessionDir, PRODUCT_SLUG)
    : root;
}

function userDataFolder(): string {
  const { XDG_DATA_HOME, LOCALAPPDATA } = process.env;
  switch (process.platform) {
    case 'linux':
      return XDG_DATA_HOME?.trim() || join(homedir(), '.local/share');
    case 'darwin':
      return join(homedir(), 'Library/Application Support');
    default:
      return LOCALAPPDATA?.trim() || join(homedir(), 'AppData/Local');
  }
}
