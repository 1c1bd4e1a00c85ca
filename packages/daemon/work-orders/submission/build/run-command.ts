import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { stripVTControlCharacters } from 'node:util';
import { endAll } from '../../../end-all.ts';

export interface CommandRun {
  /** Null when it was stopped. */
  exitCode: number | null;
  timedOut: boolean;
  /** Whether a sandbox let the command begin, which it says on a line of its own. */
  began: boolean;
  /** The end of what it said. */
  output: string;
}

export interface CommandOptions {
  cwd: string;
  env: Record<string, string>;
  timeoutMs: number;
  signal: AbortSignal;
}

const LONGEST_OUTPUT = 4_000;
/** How long its last words may take to arrive. */
const LAST_WORDS_MS = 1_000;

/** Runs a program that gets nothing to read, and ends it with all it started when its time is up. */
export async function runCommand(
  [program, ...args]: [string, ...string[]],
  { cwd, env, timeoutMs, signal }: CommandOptions,
): Promise<CommandRun> {
  const child = spawn(program, args, {
    cwd,
    env,
    stdio: ['ignore', 'pipe', 'pipe', 'pipe'],
    windowsHide: true,
    // The command's own quotes are meant for the shell.
    windowsVerbatimArguments: true,
    // A group of its own, so that it can be ended whole.
    detached: process.platform !== 'win32',
  });
  const end = () => endAll(child);
  let timedOut = false;
  const timer = setTimeout(() => {
    timedOut = true;
    end();
  }, timeoutMs);
  signal.addEventListener('abort', end, { once: true });
  if (signal.aborted) end();
  let began = false;
  child.stdio[3]!.once('data', () => {
    began = true;
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream!.setEncoding('utf8').on('data', (text: string) => {
      output = (output + text).slice(-LONGEST_OUTPUT);
    });
  }
  let lastWords: NodeJS.Timeout | undefined;
  try {
    // What it left running would keep its output open, and may have left its group.
    child.once('exit', () => {
      end();
      lastWords = setTimeout(() => {
        for (const stream of child.stdio) stream?.destroy();
      }, LAST_WORDS_MS);
    });
    const [exitCode] = (await once(child, 'close')) as [number | null];
    return {
      exitCode: timedOut ? null : exitCode,
      timedOut,
      began,
      output: stripVTControlCharacters(output),
    };
  } finally {
    clearTimeout(timer);
    clearTimeout(lastWords);
    signal.removeEventListener('abort', end);
  }
}
