import { execFile } from 'node:child_process';
import { devNull } from 'node:os';
import { dirname } from 'node:path';
import { promisify } from 'node:util';

const LONGEST_MS = 30_000;
const LARGEST_ANSWER = 64 * 1024 * 1024;

/**
 * A repository's own settings may name programs to run and servers to ask. Whoever reads a history asked for neither,
 * nor for anything to be written.
 */
const HARMLESS = [
  '--no-pager',
  '--no-optional-locks',
  '--literal-pathspecs',
  ...['core.fsmonitor=false', `core.hooksPath=${devNull}`, 'log.showSignature=false'].flatMap((set) => [
    '-c',
    set,
  ]),
];
const OFFLINE = {
  GIT_ALLOW_PROTOCOL: 'none',
  GIT_NO_LAZY_FETCH: '1',
  GIT_TERMINAL_PROMPT: '0',
  // What git says is told apart by its words.
  LC_ALL: 'C',
};

export class GitFailure extends Error {
  /** Whether git itself could not be started. */
  readonly isMissing: boolean;

  constructor(message: string, isMissing: boolean) {
    super(message);
    this.isMissing = isMissing;
  }
}

/** What git answers about the repository in a folder, and in none above it. */
export async function runGit(folder: string, ...args: string[]): Promise<string> {
  const inherited = Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_'));
  try {
    const { stdout } = await promisify(execFile)('git', ['-C', folder, ...HARMLESS, ...args], {
      env: { ...Object.fromEntries(inherited), ...OFFLINE, GIT_CEILING_DIRECTORIES: dirname(folder) },
      timeout: LONGEST_MS,
      killSignal: 'SIGKILL',
      maxBuffer: LARGEST_ANSWER,
      windowsHide: true,
    });
    return stdout;
  } catch (error) {
    const { code, killed, stderr = '' } = error as { code?: unknown; killed?: boolean; stderr?: string };
    throw new GitFailure(killed ? 'It took too long.' : stderr, code === 'ENOENT' || code === 'EACCES');
  }
}
