import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { endAll } from '../end-all.ts';
import { GitFailure } from './git-failure.ts';
import { hasSandbox, sandbox } from './git-sandbox.ts';
import type { Places } from './repository-places.ts';

/** Git knows it by this name on Windows, too, and not by the system's own. */
export const NO_FILE = '/dev/null';

const LONGEST_MS = 30_000;
const LARGEST_ANSWER = 64 * 1024 * 1024;

/** Where git runs, and what it is told by its environment. */
export interface GitPlace {
  folder: string;
  env: Readonly<Record<string, string>>;
  /** All of the owner's files that it may see, where a sandbox is there to see to that. Without them it sees every file. */
  sees?: Places;
  /** Ends it. */
  signal?: AbortSignal;
}

export interface Asking {
  longestMs?: number | undefined;
  /** What git reads from its standard input. */
  input?: string;
}

export async function askGit(
  place: GitPlace,
  args: readonly string[],
  { longestMs = LONGEST_MS, input = '' }: Asking = {},
): Promise<string> {
  assertInstalled();
  try {
    const child: ChildProcess = spawn(...commandIn(place, args), {
      env: gitEnvironment(place),
      windowsHide: true,
      // What it starts to reach a host could wait there for good, so it ends with it.
      detached: process.platform !== 'win32',
    });
    const closed = once(child, 'close');
    let isEnded = false;
    const end = () => {
      isEnded = true;
      endAll(child);
      for (const stream of [child.stdout, child.stderr]) stream?.destroy();
    };
    const said = { stdout: '', stderr: '' };
    for (const stream of ['stdout', 'stderr'] as const) {
      child[stream]?.setEncoding('utf8').on('data', (text: string) => {
        said[stream] += text;
        if (said[stream].length > LARGEST_ANSWER) end();
      });
    }
    // Git can end before it has read everything, and then says why.
    child.stdin?.on('error', () => {}).end(input);
    const timer = setTimeout(end, longestMs);
    place.signal?.addEventListener('abort', end, { once: true });
    if (place.signal?.aborted) end();
    const [exitCode, signal] = await closed.finally(() => {
      clearTimeout(timer);
      place.signal?.removeEventListener('abort', end);
    });
    if (isEnded || signal === 'SIGKILL') throw new GitFailure('git_too_slow');
    if (exitCode !== 0) throw GitFailure.saying(said.stderr, said.stdout);
    return said.stdout;
  } catch (error) {
    if (error instanceof GitFailure) throw error;
    const { code = '' } = error as NodeJS.ErrnoException;
    throw ['ENOENT', 'EACCES'].includes(code) ? new GitFailure('git_missing') : GitFailure.saying('');
  }
}

/** Null where git answers no, which some commands do by failing. */
export async function tryGit(...asked: Parameters<typeof askGit>): Promise<string | null> {
  try {
    return (await askGit(...asked)).trim();
  } catch (error) {
    if (error instanceof GitFailure && error.isNo) return null;
    throw error;
  }
}

let hasAppleTools = false;

/** Without Apple's developer tools, the git of a Mac only opens a window that offers to install them. */
function assertInstalled(): void {
  if (process.platform !== 'darwin' || hasAppleTools) return;
  const programs = (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, 'git'));
  if (programs.find((program) => existsSync(program)) !== '/usr/bin/git') return;
  try {
    execFileSync('xcode-select', ['-p'], { stdio: 'ignore', timeout: 5_000 });
    hasAppleTools = true;
  } catch {
    throw new GitFailure('git_missing');
  }
}

/** Nobody sits there to read, and names are names, not patterns. */
export function commandIn(
  { folder, sees }: GitPlace,
  args: readonly string[],
): [program: string, args: string[]] {
  const all = [
    ...['-C', folder, '--no-pager', '--no-optional-locks', '--literal-pathspecs'],
    // A power cut would empty what a merge has just written, and git never replaces an object that is there.
    ...['-c', 'core.fsync=loose-object'],
    ...args,
  ];
  return sees && hasSandbox() ? ['bwrap', [...sandbox(sees), 'git', ...all]] : ['git', all];
}

/** The owner's own environment names the files of their settings and how they log in. All else would change answers. */
const OWNERS = /^GIT_(?:CONFIG_(?:GLOBAL|SYSTEM|NOSYSTEM)|SSH(?:_COMMAND|_VARIANT)?)$/;

export function gitEnvironment({ env }: GitPlace): NodeJS.ProcessEnv {
  const inherited = Object.entries(process.env).filter(
    ([name]) => !name.startsWith('GIT_') || OWNERS.test(name),
  );
  return {
    ...Object.fromEntries(inherited),
    GIT_ALLOW_PROTOCOL: 'none',
    GIT_TERMINAL_PROMPT: '0',
    // What replaces others shows another history than the one that is pushed.
    GIT_NO_REPLACE_OBJECTS: '1',
    // What git says is told apart by its words.
    LC_ALL: 'C',
    ...(process.platform === 'win32' && { PATH: withGitsFolders(process.env) }),
    ...env,
  };
}

/** Windows tells programs that already run nothing of a Git that is installed now. */
function withGitsFolders({ PATH, ProgramFiles, LOCALAPPDATA }: NodeJS.ProcessEnv): string {
  return `${PATH};${ProgramFiles}\\Git\\cmd;${LOCALAPPDATA}\\Programs\\Git\\cmd`;
}
