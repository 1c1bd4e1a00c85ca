import { execFile, execFileSync } from 'node:child_process';
import { devNull } from 'node:os';
import { dirname } from 'node:path';
import { promisify } from 'node:util';

const LONGEST_MS = 30_000;
/** For an answer at once, for which the whole service stands still. */
const LONGEST_AT_ONCE_MS = 5_000;
const LARGEST_ANSWER = 64 * 1024 * 1024;

/**
 * A repository's own settings may name programs to run and servers to ask. Whoever reads a history asked for neither,
 * nor for anything to be written.
 */
export const HARMLESS: readonly string[] = [
  '--no-pager',
  '--no-optional-locks',
  '--literal-pathspecs',
  ...['core.fsmonitor=false', `core.hooksPath=${devNull}`, 'log.showSignature=false'].flatMap((set) => [
    '-c',
    set,
  ]),
];
const OFFLINE = { GIT_ALLOW_PROTOCOL: 'none', GIT_NO_LAZY_FETCH: '1' };
/** Whatever can name a program to run as an address is left out. */
const ONLINE = { GIT_ALLOW_PROTOCOL: 'file:git:http:https:ssh' };

export interface GitOptions {
  /** Lets git ask the repository's own remote. */
  online?: boolean;
  env?: Readonly<Record<string, string>>;
  longestMs?: number;
}

export class GitFailure extends Error {
  /** Whether git itself could not be started. */
  readonly isMissing: boolean;
  /** What it had printed before it failed. */
  readonly answer: string;

  constructor(message: string, isMissing: boolean, answer: string) {
    super(message);
    this.isMissing = isMissing;
    this.answer = answer;
  }
}

/** What git answers about the repository in a folder, and in none above it. */
export function runGit(folder: string, ...args: string[]): Promise<string> {
  return runGitWith({}, folder, ...args);
}

export async function runGitWith(options: GitOptions, folder: string, ...args: string[]): Promise<string> {
  const { longestMs = LONGEST_MS } = options;
  try {
    const { stdout } = await promisify(execFile)('git', ['-C', folder, ...HARMLESS, ...args], {
      ...processOptions(folder, options),
      timeout: longestMs,
    });
    return stdout;
  } catch (error) {
    throw failureOf(error);
  }
}

/** For the few short questions whose answer belongs into a write. */
export function runGitAtOnce(folder: string, ...args: string[]): string {
  try {
    return execFileSync('git', ['-C', folder, ...HARMLESS, ...args], {
      ...processOptions(folder, {}),
      timeout: LONGEST_AT_ONCE_MS,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'pipe'],
    });
  } catch (error) {
    throw failureOf(error);
  }
}

export function gitEnvironment(folder: string, { online = false, env }: GitOptions = {}): NodeJS.ProcessEnv {
  const inherited = Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_'));
  return {
    ...Object.fromEntries(inherited),
    ...(online ? ONLINE : OFFLINE),
    GIT_TERMINAL_PROMPT: '0',
    // Both show another history than the one that is pushed.
    GIT_NO_REPLACE_OBJECTS: '1',
    GIT_GRAFT_FILE: devNull,
    // What git says is told apart by its words.
    LC_ALL: 'C',
    GIT_CEILING_DIRECTORIES: dirname(folder),
    ...env,
  };
}

function processOptions(folder: string, options: GitOptions) {
  return {
    env: gitEnvironment(folder, options),
    killSignal: 'SIGKILL',
    maxBuffer: LARGEST_ANSWER,
    windowsHide: true,
  } as const;
}

function failureOf(error: unknown): GitFailure {
  const { code, killed, signal, stderr, stdout } = error as Record<string, unknown>;
  const isLate = killed === true || signal === 'SIGKILL' || code === 'ETIMEDOUT';
  return new GitFailure(
    isLate ? 'It took too long.' : String(stderr ?? ''),
    code === 'ENOENT' || code === 'EACCES',
    String(stdout ?? ''),
  );
}
