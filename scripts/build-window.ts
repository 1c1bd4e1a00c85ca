// Builds the files of the window when its sources have changed.
import { readdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { buildOf } from '#engine/install/build-of.ts';
import { atomicRenameWithRetrySync } from '#engine/storage/atomic-rename.ts';
import { isAsRecorded, saveRecord } from './build-record.ts';
import { loadBundler } from './load-bundler.ts';

const root = dirname(import.meta.dirname);
const folder = join(root, 'dist', 'renderer');
/** Beside the folder, whose files the window can read. */
const record = `${folder}.json`;
const SOURCES = [
  'src/renderer',
  'src/shared',
  'packages/shared',
  'vite.config.ts',
  'package-lock.json',
  // Whose licences the window shows
  'scripts/third-party-notices.ts',
  'packages/daemon/holidays/au-holidays.json',
];

/** The folder of the built files, whose page is index.html. */
export async function buildWindow(): Promise<string> {
  if (currentWindowBuild() === null) await bundle();
  return folder;
}

/** Tells the builds of the window apart. Null where its sources have changed since it was built. */
export function currentWindowBuild(): string | null {
  const page = join(folder, 'index.html');
  const built = statSync(page, { throwIfNoEntry: false })?.mtimeMs;
  if (!built || SOURCES.some((source) => hasChanged(join(root, source), built))) return null;
  return isAsRecorded(record) ? buildOf(page) : null;
}

/** Folders count too: removing a file changes nothing else. */
function hasChanged(path: string, since: number): boolean {
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats || stats.mtimeMs >= since) return true;
  return stats.isDirectory() && readdirSync(path).some((name) => hasChanged(join(path, name), since));
}

async function bundle(): Promise<void> {
  const started = new Date();
  const { build } = await loadBundler(import('vite'));
  // A window may be opening at this very moment: it finds the old files or the new ones.
  const unfinished = `${folder}.${process.pid}.partial`;
  const old = `${folder}.${process.pid}.old`;
  // Tests build the window that people then start: it must not be React's slow one, for development.
  const { NODE_ENV = '' } = process.env;
  process.env.NODE_ENV = 'production';
  try {
    await build({
      configFile: join(root, 'vite.config.ts'),
      logLevel: 'warn',
      build: { outDir: unfinished },
    });
  } finally {
    process.env.NODE_ENV = NODE_ENV;
  }
  // What changed while it was being read is built again the next time.
  utimesSync(join(unfinished, 'index.html'), started, started);
  const files = readdirSync(unfinished, { recursive: true, encoding: 'utf8' }).map((name) =>
    join(folder, name),
  );
  if (statSync(folder, { throwIfNoEntry: false })) atomicRenameWithRetrySync(folder, old);
  atomicRenameWithRetrySync(unfinished, folder);
  rmSync(old, { recursive: true, force: true });
  saveRecord(record, files);
}
