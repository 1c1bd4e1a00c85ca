// Bundles the programs when their sources have changed: a bundle starts in a third of the time.
import { createHash } from 'node:crypto';
import { existsSync, globSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { buildOf } from '#engine/install/build-of.ts';
import { isAsRecorded, replaceFile, saveRecord } from './build-record.ts';
import { loadBundler } from './load-bundler.ts';

const root = dirname(import.meta.dirname);

export interface Program {
  /** The folder of its builds. */
  dist: string;
  source: string;
  /** What it starts threads and processes of. */
  workers: string[];
}

const ENGINE_WORKERS = 'packages/engine/**/*-worker.ts';

/** It is also the service. */
const CLI: Program = {
  dist: join(root, 'cli', 'dist'),
  source: 'packages/daemon/cli/cli.ts',
  workers: ['packages/daemon/**/*-worker.ts', ENGINE_WORKERS],
};
const APPLICATION: Program = {
  dist: join(root, 'dist', 'main'),
  source: 'src/main/index.ts',
  workers: [ENGINE_WORKERS],
};

const RECORD = 'files.json';

/** A program that runs on from an earlier build still loads parts of itself from that build's folder. */
const BUILDS_KEPT = 20;

/** The entry script of the command-line program as the sources have it now. */
export function buildCli(): Promise<string> {
  return build(CLI);
}

/** Tells the builds of the command-line program apart. Null where its sources have changed since it was built. */
export function currentCliBuild(): string | null {
  return isAsRecorded(join(CLI.dist, RECORD)) ? buildOf(join(CLI.dist, 'cli.js')) : null;
}

export function buildApplication(): Promise<string> {
  return build(APPLICATION);
}

export async function build({ dist, source, workers }: Program): Promise<string> {
  const entry = join(dist, `${basename(source, '.ts')}.js`);
  const record = join(dist, RECORD);
  if (!isAsRecorded(record)) await bundle([source, ...globSync(workers, { cwd: root })], entry, record);
  return entry;
}

async function bundle(scripts: string[], entry: string, record: string): Promise<void> {
  const started = Date.now();
  const { rolldown } = await loadBundler(import('rolldown'));
  const bundler = await rolldown({
    cwd: root,
    input: Object.fromEntries(scripts.map((file) => [basename(file, '.ts'), file])),
    platform: 'node',
    external: ['@napi-rs/keyring', 'ssh2'],
    // Schemas that nobody asks for are left out. Without this, making one counts as doing something.
    treeshake: { manualPureFunctions: ['z'] },
  });
  const { output } = await bundler.generate({ format: 'esm', chunkFileNames: '[name]-[hash].js' });
  await bundler.close();

  const chunks = output
    .filter((file) => file.type === 'chunk')
    .map(({ fileName, code, moduleIds }) => ({ fileName, code: inAscii(code), moduleIds }));
  const hash = createHash('sha256');
  for (const { fileName, code } of chunks) hash.update(fileName).update(code);
  const build = hash.digest('hex').slice(0, 12);
  const folder = join(dirname(entry), build);
  // Somebody else may be building, or starting the program, at this very moment: the entry comes last.
  mkdirSync(folder, { recursive: true });
  for (const { fileName, code } of chunks) replaceFile(join(folder, fileName), code);
  replaceFile(entry, entryScript(build, basename(entry)));

  const built = [entry, ...chunks.map(({ fileName }) => join(folder, fileName))];
  const modules = chunks.flatMap(({ moduleIds }) => moduleIds).filter((path) => existsSync(path));
  saveRecord(record, built, [import.meta.filename, join(root, 'package-lock.json'), ...modules], started);
  removeOldBuilds(dirname(entry));
}

/**
 * V8 keeps a source in memory, and takes twice as much for all of it when a single character is not ASCII. In a
 * `String.raw` the escape stays one, so only patterns may have such characters there.
 */
function inAscii(code: string): string {
  return code.replace(/[^\0-\x7f]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`);
}

/**
 * Node.js keeps what it compiled, for the next start. The folder is not one that other users can write to. A program
 * that scripts run with something of their own offers `launch` for that.
 */
function entryScript(build: string, script: string): string {
  return `import { enableCompileCache } from 'node:module';
enableCompileCache(import.meta.dirname + '/${build}/compiled');
export const { launch } = await import('./${build}/${script}');
if (import.meta.main) await launch?.();
`;
}

function removeOldBuilds(dist: string): void {
  const builds = readdirSync(dist, { withFileTypes: true })
    .filter((item) => item.isDirectory())
    .map(({ name }) => join(dist, name))
    .sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs);
  const compiledForScripts = join(root, 'dist', 'compiled');
  for (const folder of [compiledForScripts, ...builds.slice(BUILDS_KEPT)])
    rmSync(folder, { recursive: true, force: true });
}
