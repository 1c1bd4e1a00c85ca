import { execFileSync } from 'node:child_process';
import { existsSync, lstatSync, readlinkSync } from 'node:fs';
import { isInside } from '#engine/storage/is-inside.ts';
import type { Places } from './repository-places.ts';

/** What git itself consists of. In most systems, the first three are links to the others, which take less time than a mount. */
const PROGRAMS = ['/bin', '/lib', '/lib64', '/usr/bin', '/usr/lib', '/usr/lib64', '/usr/libexec/git-core'];

let bare: string[] | null = null;

/** The arguments for a git that sees none of the owner's files; empty where bubblewrap can't start it. */
function bareSandbox(): string[] {
  bare ??= startsGit([
    '--die-with-parent',
    // What git has started ends with it.
    '--unshare-pid',
    // Git would complain of a library that it doesn't see.
    ...['--unsetenv', 'LD_PRELOAD'],
    ...['/dev/null', '/dev/urandom'].flatMap((device) => ['--dev-bind', device, device]),
    ...PROGRAMS.flatMap(shown),
    // Commits tell the time as it is here.
    ...['/etc/localtime', '/usr/share/zoneinfo'].flatMap((path) => ['--ro-bind-try', path, path]),
  ]);
  return bare;
}

function shown(path: string): string[] {
  if (!existsSync(path)) return [];
  return lstatSync(path).isSymbolicLink()
    ? ['--symlink', readlinkSync(path), path]
    : ['--ro-bind', path, path];
}

function startsGit(args: string[]): string[] {
  const versionBy = (program: string, ...before: string[]) =>
    execFileSync(program, [...before, '--version'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: 5_000,
    });
  try {
    // The owner may have installed a newer one than the system's, which can't read every repository of theirs.
    return versionBy('bwrap', ...args, 'git') === versionBy('git') ? args : [];
  } catch {
    return [];
  }
}

/** Whether bubblewrap is installed, may start here, and finds the owner's git among the system's programs. */
export function hasSandbox(): boolean {
  return process.platform === 'linux' && bareSandbox().length > 0;
}

/** Bubblewrap's arguments for a git that sees nothing else of the owner's: links that lead elsewhere end nowhere. */
export function sandbox(places: Places): string[] {
  const real = Object.values(places);
  // Git also looks for them by the names that the owner's own links give them.
  const named = Object.entries(places).filter(([name]) => !real.some((place) => isInside(name, place)));
  const mounts = [...real.map((place) => [place, place]), ...named.map(([name, place]) => [place, name])];
  return [...bareSandbox(), ...mounts.flatMap(([from, to]) => ['--bind-try', from!, to!])];
}
