import { execFile } from 'node:child_process';
import { existsSync, readdirSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join, relative } from 'node:path';
import { promisify } from 'node:util';
import { isInside } from '#engine/storage/is-inside.ts';
import { bringPackages, copyPackages, PACKAGES_CHANGE, type PackagePlace } from './bring-packages.ts';
import { corepackFolder, programFolders } from './build-environment.ts';
import { ASK_GITHUB, CannotBuild } from './cannot-build.ts';
import { PACKAGES, PACKAGES_ELSEWHERE } from './installed-packages.ts';
import { makeFolder, replaceFile } from './replace-file.ts';
import { type CommandOptions, type CommandRun, runCommand } from './run-command.ts';

/** Where a build takes place, and what keeps it there. */
export interface Sandbox {
  networkIsolated: boolean;
  filesystemSandboxed: boolean;
  /** In words. */
  isolation: string;
  /** The folders as the build sees them. */
  tree: string;
  home: string;
  /** Runs a shell command in a folder of the tree. */
  run(command: string, folder: string, how: Omit<CommandOptions, 'cwd'>): Promise<CommandRun>;
}

export interface BuildPlace extends PackagePlace {
  home: string;
  /** Folders that a build has no business with: the workspace, and the code of all sites. */
  hidden: readonly string[];
}

const INSIDE = { tree: '/tmp/site', home: '/tmp/home' };
/** The program takes so many arguments and no more. */
const MOST_MOUNTS = 2_500;

/** The strictest place that this computer has for a build. */
export async function openSandbox(place: BuildPlace): Promise<Sandbox> {
  if (process.platform !== 'linux') {
    return withoutSandbox(place, 'own home folder and environment; this system has no sandbox for builds');
  }
  const problem = await bubblewrapProblem();
  return problem === null
    ? bubblewrap(place)
    : withoutSandbox(place, `own home folder and environment; no sandbox, since ${problem}`);
}

async function bubblewrapProblem(): Promise<string | null> {
  try {
    await promisify(execFile)('bwrap', [...ISOLATED, '--ro-bind', '/', '/', ...DEVICES, 'true'], {
      timeout: 10_000,
    });
    return null;
  } catch (error) {
    return (error as { code?: unknown }).code === 'ENOENT'
      ? 'bubblewrap is not installed'
      : 'bubblewrap may not start here';
  }
}

const ISOLATED = ['--unshare-all', '--die-with-parent', '--new-session', '--cap-drop', 'ALL'];
const DEVICES = ['--dev', '/dev', '--proc', '/proc'];
/**
 * What lies below the root and is the system's, with the programs that are installed on it. All else is people's own, or
 * leads to it: homes, drives, what this computer serves, and the sockets of the keyring, the SSH agent and the desktop.
 */
const SYSTEM = /^(?:s?bin|lib(?:x?32|64)?|usr|etc|opt|nix|gnu|snap|dev|proc|sys)$/;
const HOMEBREW = '/home/linuxbrew/.linuxbrew';

const TOO_MANY_PACKAGES = `The repository has more packages than the sandbox for builds takes. ${ASK_GITHUB}`;
/** The exit code for packages that turn out to be something else. */
const FROM_ELSEWHERE = 3;

/**
 * Bubblewrap follows links, and whoever works in the repository can put one in a package's place at any moment. So the
 * command is only run once it is certain what was mounted: `node_modules/left` has to come from the `left` of a
 * `node_modules`. Only then does the service hear that it begins.
 */
const BEGIN = `
while read -r _ _ _ source target _; do
  case $target in ${INSIDE.tree}/*) ;; *) continue ;; esac
  target=$target/
  package=\${target##*/${PACKAGES}/}
  case $source/ in *"/${PACKAGES}/$package" | *"/${PACKAGES}.nosync/$package") ;; *) exit ${FROM_ELSEWHERE} ;; esac
done < /proc/self/mountinfo
echo begins >&3
exec /bin/sh -c "$0" 3>&-`;

interface Mount {
  source: string;
  /** In the tree. */
  path: string;
  isFolder: boolean;
}

async function bubblewrap(place: BuildPlace): Promise<Sandbox> {
  const { tree, home, hidden } = place;
  const mounts: Mount[] = [];
  await bringPackages(place, (source, target, isFolder) =>
    mounts.push({ source, path: relative(tree, target), isFolder }),
  );
  // All in one would bring their caches along, which may hold the code of another site that a link leads to.
  if (mounts.length > MOST_MOUNTS) throw new CannotBuild(TOO_MANY_PACKAGES);
  const args = [
    ...ISOLATED,
    ...['--ro-bind', '/', '/', ...DEVICES],
    ...hide([homedir(), ...hidden]),
    ...['--bind', tree, INSIDE.tree, '--bind', home, INSIDE.home],
    ...mounts.flatMap(({ source, path }) => ['--ro-bind', source, join(INSIDE.tree, path)]),
  ];
  return {
    networkIsolated: true,
    filesystemSandboxed: true,
    isolation: 'bubblewrap',
    ...INSIDE,
    run: async (command, folder, how) => {
      // Older versions make what is missing here by themselves, and follow the links that an earlier script has left.
      for (const { path, isFolder } of mounts) {
        if (isFolder) makeFolder(tree, path);
        else replaceFile(tree, path, '');
      }
      const inside = ['--chdir', join(INSIDE.tree, folder), '/bin/sh', '-c', BEGIN, command];
      const ended = await runCommand(['bwrap', ...args, ...inside], { ...how, cwd: tree });
      if (ended.began || ended.timedOut || how.signal.aborted) return ended;
      throw new CannotBuild(ended.exitCode === FROM_ELSEWHERE ? PACKAGES_ELSEWHERE : PACKAGES_CHANGE);
    },
  };
}

/** The arguments that hide people's own files and the given folders, but for the programs in them. */
function hide(folders: readonly string[]): string[] {
  const own = readdirSync('/', { withFileTypes: true }).filter(({ name }) => !SYSTEM.test(name));
  const ownFolders = own.filter((entry) => entry.isDirectory()).map(({ name }) => `/${name}`);
  const ownFiles = own.filter((entry) => entry.isFile()).map(({ name }) => `/${name}`);
  const given = folders.filter((folder) => existsSync(folder)).map((folder) => realpathSync(folder));
  const hidden = [...new Set([...ownFolders, ...given])];
  // One by itself within another would leave its name to be seen.
  const outermost = hidden.filter((place) => !hidden.some((each) => each !== place && isInside(place, each)));
  const shown = installedPrograms().filter(
    (folder) => !hidden.some((place) => isInside(place, realpathSync(folder))),
  );
  return [
    ...ownFiles.flatMap((file) => ['--ro-bind', '/dev/null', file]),
    ...outermost.flatMap((place) => ['--tmpfs', place]),
    ...shown.flatMap((folder) => {
      const place = placeWithin(outermost, folder);
      return place === null ? [] : ['--ro-bind', folder, place];
    }),
  ];
}

/** Where a folder has to be put so that its name still leads to it, also by way of links. Null where nothing hides it. */
function placeWithin(hidden: readonly string[], folder: string): string | null {
  for (const above of foldersAbove(folder)) {
    const real = realpathSync(above);
    if (hidden.some((place) => isInside(real, place))) return join(real, relative(above, folder));
  }
  return null;
}

/** From the root down to the folder itself. */
function foldersAbove(folder: string): string[] {
  const parent = dirname(folder);
  return parent === folder ? [folder] : [...foldersAbove(parent), folder];
}

/** Where Node.js is, and whatever else is installed in the home folder. */
function installedPrograms(): string[] {
  const folders = programFolders()
    .filter((folder) => isAbsolute(folder))
    .filter((folder) => isInside(folder, homedir()) || existsSync(join(folder, 'node')))
    .flatMap((folder) => [join(folder), join(folder, '../lib/node_modules')]);
  return [...new Set([...folders, corepackFolder(), HOMEBREW])].filter((folder) => existsSync(folder));
}

async function withoutSandbox(place: BuildPlace, isolation: string): Promise<Sandbox> {
  const { tree, home } = place;
  await copyPackages(place);
  return {
    networkIsolated: false,
    filesystemSandboxed: false,
    isolation,
    tree,
    home,
    run: (command, folder, how) =>
      runCommand(
        process.platform === 'win32'
          ? ['cmd.exe', '/d', '/s', '/c', `"${command}"`]
          : ['/bin/sh', '-c', command],
        { ...how, cwd: join(tree, folder) },
      ),
  };
}
