import { execFile } from 'node:child_process';
import { existsSync, globSync, readdirSync, readlinkSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative } from 'node:path';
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
 * The system's own folders, and those of programs that are installed on it. All else is people's own, or leads to it:
 * homes, drives, what this computer serves, and the sockets of the keyring, the SSH agent and the desktop.
 */
const SYSTEM = /^(?:s?bin|lib(?:x?32|64)?|usr|etc|opt|nix|gnu|snap|sys)$/;
const HOMEBREW = '/home/linuxbrew/.linuxbrew';
/** XAMPP keeps sites and their databases among its programs. Homebrew has a folder for those, `var`. */
const XAMPP = '/opt/lampp';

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
    ...DEVICES,
    ...showPrograms([homedir(), XAMPP, ...hidden]),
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

/** The arguments that show the system's own files and installed programs, but nothing else of the given folders. */
function showPrograms(folders: readonly string[]): string[] {
  const hidden = folders.filter((folder) => existsSync(folder)).map((folder) => realpathSync(folder));
  const root = readdirSync('/', { withFileTypes: true });
  const links = root.filter((entry) => entry.isSymbolicLink()).map(({ name }) => `/${name}`);
  const system = root
    .filter((entry) => entry.isDirectory() && SYSTEM.test(entry.name))
    .map(({ name }) => `/${name}`)
    .filter((folder) => !hidden.includes(folder));
  const isSeen = (path: string) =>
    system.some((folder) => isInside(path, folder)) && !hidden.some((folder) => isInside(path, folder));
  const shown = installedPrograms().filter(
    (folder) => !hidden.some((place) => isInside(place, realpathSync(folder))),
  );
  return [
    ...links.flatMap((link) => ['--symlink', readlinkSync(link), link]),
    ...system.flatMap((folder) => ['--ro-bind', folder, folder]),
    // One by itself within another would leave its name to be seen.
    ...hidden.filter((folder) => isSeen(dirname(folder))).flatMap((folder) => ['--tmpfs', folder]),
    ...shown.flatMap((folder) => {
      const place = placeOf(folder, isSeen);
      return place === null ? [] : ['--ro-bind', folder, place];
    }),
  ];
}

/** Where a folder has to be put so that its name leads to it, also by way of links. Null where it is seen anyway. */
function placeOf(folder: string, isSeen: (path: string) => boolean): string | null {
  for (const above of withFoldersAbove(folder)) {
    const real = realpathSync(above);
    if (!isSeen(real)) return join(real, relative(above, folder));
  }
  return null;
}

/** From the first below the root down to the folder itself. */
function withFoldersAbove(folder: string): string[] {
  const parent = dirname(folder);
  return parent === '/' ? [folder] : [...withFoldersAbove(parent), folder];
}

/** Where Node.js is, and whatever else is installed in the home folder. */
function installedPrograms(): string[] {
  const folders = programFolders()
    .filter((folder) => isAbsolute(folder))
    .filter((folder) => isInside(folder, homedir()) || existsSync(join(folder, 'node')))
    .flatMap((folder) => [join(folder), join(folder, '../lib/node_modules')]);
  const homebrew = globSync(`${HOMEBREW}/*`).filter((folder) => basename(folder) !== 'var');
  return [...new Set([...folders, corepackFolder(), ...homebrew])].filter((folder) => existsSync(folder));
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
