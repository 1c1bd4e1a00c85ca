// Bundles the command-line program, which is also the service, when its sources have changed: a bundle starts in a
// third of the time.
import { createHash } from 'node:crypto';
import {
  existsSync,
  globSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';
import { readTextIfPresent } from '#engine/storage/read-text.ts';

const root = dirname(import.meta.dirname);
const dist = join(root, 'cli', 'dist');
const entry = join(dist, 'cli.js');
const record = join(dist, 'sources.json');

/** A service that runs on from an earlier build still loads its threads from that build's folder. */
const BUILDS_KEPT = 20;

/** What a build was made of: each source's path and state. */
type Sources = Record<string, string>;

/** The entry script of the program as the sources have it now. */
export async function buildCli(): Promise<string> {
  if (!isCurrent()) await bundle();
  return entry;
}

function isCurrent(): boolean {
  const sources: Sources | null = JSON.parse(readTextIfPresent(record) ?? 'null');
  if (!sources || !existsSync(entry)) return false;
  return Object.entries(sources).every(([path, state]) => stateOf(path) === state);
}

async function bundle(): Promise<void> {
  const started = Date.now();
  const { rolldown } = await import('rolldown');
  const workers = globSync('packages/daemon/**/*-worker.ts', { cwd: root });
  const bundler = await rolldown({
    cwd: root,
    input: Object.fromEntries(
      ['packages/daemon/cli/cli.ts', ...workers].map((file) => [basename(file, '.ts'), file]),
    ),
    platform: 'node',
    external: ['@napi-rs/keyring'],
    // Schemas that nobody asks for are left out. Without this, making one counts as doing something.
    treeshake: { manualPureFunctions: ['z'] },
  });
  const { output } = await bundler.generate({ format: 'esm', chunkFileNames: '[name]-[hash].js' });
  await bundler.close();

  const chunks = output.filter((file) => file.type === 'chunk');
  const hash = createHash('sha256');
  for (const { fileName, code } of chunks) hash.update(fileName).update(code);
  const build = hash.digest('hex').slice(0, 12);
  // Somebody else may be building, or starting the program, at this very moment: everything appears whole.
  const unfinished = join(dist, `${build}.${process.pid}.partial`);
  mkdirSync(unfinished, { recursive: true });
  for (const { fileName, code } of chunks) writeFileSync(join(unfinished, fileName), code);
  if (existsSync(join(dist, build))) rmSync(unfinished, { recursive: true });
  else renameSync(unfinished, join(dist, build));
  replaceFile(entry, entryScript(build));

  const paths = chunks.flatMap(({ moduleIds }) => moduleIds).filter((path) => existsSync(path));
  const own = [import.meta.filename, join(root, 'package-lock.json')];
  const sources = [...own, ...paths].map((path) => [relative(root, path), stateOf(path, started)]);
  replaceFile(record, JSON.stringify(Object.fromEntries(sources), null, 1));
  removeOldBuilds();
}

/** Node.js keeps what it compiled, for the next start. The folder is not one that other users can write to. */
function entryScript(build: string): string {
  return `import { enableCompileCache } from 'node:module';
enableCompileCache(import.meta.dirname + '/${build}/compiled');
await import('./${build}/cli.js');
`;
}

/** One that changed while it was being bundled is in no state that it will ever have again. */
function stateOf(path: string, started = Number.POSITIVE_INFINITY): string {
  const stats = statSync(join(root, relative(root, path)), { throwIfNoEntry: false });
  if (!stats) return 'missing';
  return stats.mtimeMs >= started ? 'changing' : `${stats.mtimeMs} ${stats.size}`;
}

function replaceFile(path: string, text: string): void {
  const unfinished = `${path}.${process.pid}.partial`;
  writeFileSync(unfinished, text);
  renameSync(unfinished, path);
}

function removeOldBuilds(): void {
  const builds = readdirSync(dist, { withFileTypes: true })
    .filter((item) => item.isDirectory())
    .map(({ name }) => join(dist, name))
    .sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs);
  for (const folder of builds.slice(BUILDS_KEPT)) rmSync(folder, { recursive: true, force: true });
}
