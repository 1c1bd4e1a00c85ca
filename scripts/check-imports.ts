// Holds the table of which floor of the house may import which, and keeps Node.js out of the window.
import { globSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import packageJson from '../package.json' with { type: 'json' };

const FLOORS: Record<string, { folder: string; mayImport: string[] }> = {
  shared: { folder: 'packages/shared', mayImport: [] },
  dfs: { folder: 'packages/dfs', mayImport: ['shared'] },
  'gsc-segments': { folder: 'packages/gsc-segments', mayImport: ['shared'] },
  // Before the engine, whose folder it is in: the shell may use it, and nothing else of the engine.
  browser: { folder: 'packages/engine/browser', mayImport: [] },
  engine: { folder: 'packages/engine', mayImport: ['shared', 'dfs', 'gsc-segments', 'browser'] },
  daemon: { folder: 'packages/daemon', mayImport: ['shared', 'dfs', 'gsc-segments', 'engine', 'browser'] },
  bridge: { folder: 'src/shared/bridge', mayImport: ['shared'] },
  shell: { folder: 'src/shell', mayImport: ['browser'] },
  'bridge-script': { folder: 'src/bridge-script', mayImport: ['bridge', 'shell'] },
  main: {
    folder: 'src/main',
    mayImport: ['shared', 'dfs', 'gsc-segments', 'engine', 'browser', 'bridge', 'shell', 'bridge-script'],
  },
  window: { folder: 'src/renderer', mayImport: ['shared', 'bridge'] },
};

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const aliases = Object.entries(packageJson.imports).map(
  ([from, to]) => [from.slice(0, -1), normalize(to.slice(0, -1))] as const,
);
const files = globSync(['packages/**/*.{ts,tsx}', 'src/**/*.{ts,tsx}'], { cwd: root });
const imports = new Map(files.map((file) => [file, importsOf(file)]));
const problems = [
  ...floorProblems(),
  ...windowProblems(),
  ...circleProblems(),
  ...webProblems(),
  ...untoldFolders(),
];

for (const problem of problems) console.error(problem);
process.exit(problems.length === 0 ? 0 : 1);

function importsOf(file: string): string[] {
  const source = readFileSync(join(root, file), 'utf8');
  const pattern =
    /^\s*(?:import|export)\s(?!type\s)[^'";]*?from\s*['"]([^'"]+)['"]|^\s*import\s*['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]/gm;
  const types = /^\s*(?:import|export)\s+type\s[^'";]*?from\s*['"]([^'"]+)['"]/gm;
  const found = [...source.matchAll(pattern)].map((match) => match[1] ?? match[2] ?? match[3] ?? '');
  return [...found, ...[...source.matchAll(types)].map((match) => `type:${match[1]}`)];
}

/** The file or folder of ours that an import names, or null for a library. */
function target(file: string, specifier: string): string | null {
  const name = specifier.replace(/^type:/, '');
  if (name.startsWith('.')) return normalize(join(dirname(file), name));
  const alias = aliases.find(([prefix]) => name.startsWith(prefix));
  return alias ? join(alias[1], name.slice(alias[0].length)) : null;
}

function floorOf(path: string): string | undefined {
  return Object.keys(FLOORS).find((name) => path.startsWith(FLOORS[name]!.folder.replaceAll('/', sep) + sep));
}

function isTest(file: string): boolean {
  return /\.test\.tsx?$/.test(file);
}

/** What an ordinary import of them costs is said in the file that offers them. */
function webProblems(): string[] {
  return files
    .filter((file) => !isTest(file) && imports.get(file)!.some((name) => /^node:https?$/.test(name)))
    .map((file) => `${file} imports node:http or node:https. packages/engine/socket/node-http.ts has both.`);
}

/** Whoever looks for something in the service begins with the table of its folders. */
function untoldFolders(): string[] {
  const service = join(root, 'packages', 'daemon');
  const told = readFileSync(join(service, 'README.md'), 'utf8');
  return readdirSync(service, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && !told.includes(`\n| \`${entry.name}/\` `))
    .map(({ name }) => `packages/daemon/README.md says nothing of the folder ${name}.`);
}

function floorProblems(): string[] {
  return files
    .filter((file) => !isTest(file))
    .flatMap((file) => {
      const floor = floorOf(file);
      if (!floor) return [];
      return imports.get(file)!.flatMap((specifier) => {
        const path = target(file, specifier);
        if (path === null || path === 'package.json' || path.startsWith(`assets${sep}`)) return [];
        const other = floorOf(path);
        if (other === floor || (other && FLOORS[floor]!.mayImport.includes(other))) return [];
        return [`${file} imports ${specifier}, but ${floor} may not import ${other ?? relative(root, path)}`];
      });
    });
}

/** Follows the window's imports: nothing it loads may need Node.js. */
function windowProblems(): string[] {
  const reached = new Map<string, string>();
  const queue = files.filter((file) => floorOf(file) === 'window' && !isTest(file));
  for (const file of queue) reached.set(file, file);
  const found: string[] = [];
  for (let file = queue.pop(); file; file = queue.pop()) {
    for (const specifier of imports.get(file) ?? []) {
      if (specifier.startsWith('type:')) continue;
      if (specifier.startsWith('node:'))
        found.push(`${reached.get(file)} reaches ${specifier} through ${file}`);
      const path = target(file, specifier);
      if (path === null || reached.has(path)) continue;
      reached.set(path, reached.get(file)!);
      queue.push(path);
    }
  }
  return found;
}

/**
 * Each folder of the service can be read without the others: none needs, by whatever way, one that needs it. Types count
 * between folders. What stands beside them names them all, and they may know its types.
 */
function circleProblems(): string[] {
  const isFolder = (room: string) => !room.endsWith('.ts');
  const ofFolders = circlesAmong((room, other) => isFolder(room) && isFolder(other));
  return ofFolders.length > 0 ? ofFolders : circlesAmong((_room, _other, isType) => !isType);
}

function circlesAmong(counts: (room: string, other: string, isType: boolean) => boolean): string[] {
  const daemon = join('packages', 'daemon') + sep;
  const roomOf = (path: string) => path.slice(daemon.length).split(sep)[0]!;
  // The rooms that each room needs, each with an import that shows it.
  const needs = new Map<string, Map<string, string>>();
  for (const file of files) {
    if (!file.startsWith(daemon) || isTest(file)) continue;
    const room = roomOf(file);
    const needed = needs.getOrInsertComputed(room, () => new Map());
    for (const specifier of imports.get(file)!) {
      const path = target(file, specifier);
      if (!path?.startsWith(daemon) || roomOf(path) === room) continue;
      if (counts(room, roomOf(path), specifier.startsWith('type:')))
        needed.set(roomOf(path), `${file} imports ${path}`);
    }
  }

  const found: string[] = [];
  const done = new Set<string>();
  const visit = (room: string, way: string[]) => {
    if (way.includes(room)) {
      const circle = [...way.slice(way.indexOf(room)), room];
      const steps = circle.slice(1).map((to, at) => `\n  ${needs.get(circle[at]!)!.get(to)}`);
      found.push(`Folders of the service need each other: ${circle.join(' > ')}${steps.join('')}`);
      return;
    }
    if (done.has(room)) return;
    for (const next of needs.get(room)?.keys() ?? []) visit(next, [...way, room]);
    done.add(room);
  };
  for (const room of needs.keys()) visit(room, []);
  return found;
}
