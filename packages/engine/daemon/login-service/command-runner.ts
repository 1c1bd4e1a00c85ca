import { execFile } from 'node:child_process';
import { basename } from 'node:path';
import { promisify } from 'node:util';

/** How one of the operating system's tools ended. */
export interface CommandResult {
  /** 127 when the tool could not be started, 1 when it ended without an exit code, as at the time-out. */
  code: number;
  stdout: string;
  stderr: string;
  /** The system's code, such as "ENOENT". Only there when the tool could not be started. */
  spawnError?: string;
}

/** Runs a tool and never fails: every failure is a result. */
export type CommandRunner = (
  program: string,
  args: string[],
  timeoutMs?: number,
  /** What the tool reads from its standard input. */
  input?: string,
) => Promise<CommandResult>;

const run = promisify(execFile);

interface ToolFailure {
  /** The exit code, or the system's code when the tool never started. */
  code?: number | string | null;
  stdout?: string;
  stderr?: string;
}

/** Runs the program itself, without a shell that would read the arguments again. */
export const defaultCommandRunner: CommandRunner = async (program, args, timeoutMs = 10_000, input) => {
  try {
    const running = run(program, args, {
      timeout: timeoutMs,
      // A tool that ignores a polite signal would keep its caller waiting for good.
      killSignal: 'SIGKILL',
      maxBuffer: Number.POSITIVE_INFINITY,
      windowsHide: true,
    });
    const { stdin } = running.child;
    // A tool that ends without reading it all tells why itself.
    stdin?.on('error', () => {});
    stdin?.end(input);
    return { code: 0, ...(await running) };
  } catch (error) {
    const { code, stdout = '', stderr = '' } = error as ToolFailure;
    if (typeof code === 'string') return { code: 127, stdout, stderr, spawnError: reasonFor(program, code) };
    return { code: code ?? 1, stdout, stderr };
  }
};

/** Where the search path names a folder that may not be read, the system says so of every tool that is missing. */
function reasonFor(program: string, code: string): string {
  return code === 'EACCES' && basename(program) === program ? 'ENOENT' : code;
}

/** One sentence for a failed step; `what` names the step, `tool` the program it needed. */
export function describeCommandFailure(tool: string, what: string, result: CommandResult): string {
  if (result.spawnError) return `${tool} could not be run (${result.spawnError}).`;
  const detail = commandOutput(result);
  return `${what} failed (exit ${result.code})${detail && `: ${detail}`}`;
}

/** What a failed tool said. */
export function commandOutput({ stdout, stderr }: CommandResult): string {
  return stderr.trim() || stdout.trim();
}
