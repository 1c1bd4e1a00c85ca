import { execFile, execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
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

export async function askGit(
  place: GitPlace,
  args: readonly string[],
  longestMs = LONGEST_MS,
  input = '',
): Promise<string> {
  assertInstalled();
  try {
    const running = promisify(execFile)(...commandIn(place, args), {
      env: gitEnvironment(place),
      ...(place.signal && { signal: place.signal }),
      timeout: longestMs,
      killSignal: 'SIGKILL',
      maxBuffer: LARGEST_ANSWER,
      windowsHide: true,
    });
    // Git can end before it has read everything, and then says why.
    running.child.stdin?.on('error', () => {}).end(input);
    return (await running).stdout;
  } catch (error) {
    throw failureOf(error);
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
  const all = ['-C', folder, '--no-pager', '--no-optional-locks', '--literal-pathspecs', ...args];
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

function failureOf(error: unknown): GitFailure {
  const { code, killed, signal, stderr, stdout } = error as Record<string, unknown>;
  if (code === 'ENOENT' || code === 'EACCES') return new GitFailure('git_missing');
  if (killed === true || signal === 'SIGKILL' || code === 'ABORT_ERR') return new GitFailure('git_too_slow');
  return GitFailure.saying(String(stderr ?? ''), String(stdout ?? ''));
}
