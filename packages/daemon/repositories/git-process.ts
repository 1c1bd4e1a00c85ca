import { execFile, execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { promisify } from 'node:util';
import { fromNode } from '#shared/errors/system-error.ts';
import { hasSandbox, sandbox } from './git-sandbox.ts';
import type { Places } from './places.ts';

/** Git knows it by this name on Windows, too, and not by the system's own. */
export const NO_FILE = '/dev/null';

const LONGEST_MS = 30_000;
/** For an answer at once, for which the whole service stands still. */
const LONGEST_AT_ONCE_MS = 5_000;
const LARGEST_ANSWER = 64 * 1024 * 1024;

/** Where git runs, and what it is told by its environment. */
export interface GitPlace {
  folder: string;
  env: Readonly<Record<string, string>>;
  /** All of the owner's files that it may see, where a sandbox is there to see to that. Without them it sees every file. */
  sees?: Places;
}

export class GitFailure extends Error {
  /** Whether git itself could not be started. */
  readonly isMissing: boolean;
  /** What it had printed before it failed. */
  readonly answer: string;

  constructor(message: string, isMissing = false, answer = '') {
    super(message);
    this.isMissing = isMissing;
    this.answer = answer;
  }

  /** What helps where the system keeps git out of a folder, whoever owns it. Otherwise null. */
  get refusalAdvice(): string | null {
    const isRefused = this.message.includes('Operation not permitted');
    return isRefused ? (fromNode({ code: 'EPERM' })?.next ?? null) : null;
  }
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
      ...processOptions(place),
      timeout: longestMs,
    });
    // Git can end before it has read everything, and then says why.
    running.child.stdin?.on('error', () => {}).end(input);
    return (await running).stdout;
  } catch (error) {
    throw failureOf(error);
  }
}

export function askGitAtOnce(place: GitPlace, args: readonly string[]): string {
  assertInstalled();
  try {
    return execFileSync(...commandIn(place, args), {
      ...processOptions(place),
      timeout: LONGEST_AT_ONCE_MS,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'pipe'],
    });
  } catch (error) {
    throw failureOf(error);
  }
}

let hasAppleTools = false;

/** Without Apple's developer tools, the git of a Mac only opens a window that offers to install them. */
function assertInstalled(): void {
  if (process.platform !== 'darwin' || hasAppleTools) return;
  const programs = (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, 'git'));
  if (programs.find((program) => existsSync(program)) !== '/usr/bin/git') return;
  try {
    execFileSync('xcode-select', ['-p'], { stdio: 'ignore', timeout: LONGEST_AT_ONCE_MS });
    hasAppleTools = true;
  } catch {
    throw new GitFailure('', true);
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
    GIT_NO_LAZY_FETCH: '1',
    GIT_TERMINAL_PROMPT: '0',
    // Both show another history than the one that is pushed.
    GIT_NO_REPLACE_OBJECTS: '1',
    GIT_GRAFT_FILE: NO_FILE,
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

function processOptions(place: GitPlace) {
  return {
    env: gitEnvironment(place),
    killSignal: 'SIGKILL',
    maxBuffer: LARGEST_ANSWER,
    windowsHide: true,
  } as const;
}

function failureOf(error: unknown): GitFailure {
  const { code, killed, signal, stderr, stdout } = error as Record<string, unknown>;
  const isLate = killed === true || signal === 'SIGKILL' || code === 'ETIMEDOUT';
  const said = String(stderr ?? '');
  // An update of macOS can take the developer tools away, but for the note of where they were.
  const hasLostTools = said.startsWith('xcrun: error: invalid active developer path');
  return new GitFailure(
    isLate ? 'It took too long.' : said,
    code === 'ENOENT' || code === 'EACCES' || hasLostTools,
    String(stdout ?? ''),
  );
}
