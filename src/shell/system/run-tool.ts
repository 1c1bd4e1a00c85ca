import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as delay } from 'node:timers/promises';

export interface ToolResult {
  code: number | null;
  output: string;
  errors: string;
}

interface ToolOptions {
  input?: string | Buffer;
  env?: Record<string, string>;
  /** Ends the program, and fails with its reason. */
  signal?: AbortSignal | undefined;
}

/** Runs one of the system's own programs to its end; null when this computer doesn't have it. */
export async function runTool(
  command: string,
  args: string[],
  { input = '', env = {}, signal }: ToolOptions = {},
): Promise<ToolResult | null> {
  const child = spawn(command, args, { env: { ...process.env, ...env }, windowsHide: true, signal });
  let output = '';
  let errors = '';
  child.stdout.setEncoding('utf8').on('data', (text) => {
    output += text;
  });
  child.stderr.setEncoding('utf8').on('data', (text) => {
    errors += text;
  });
  child.stdin.on('error', () => {});
  child.stdin.end(input);
  const closed = once(child, 'close');
  try {
    const [code] = await once(child, 'exit');
    // Some leave a part of themselves running, which holds their output open.
    await Promise.race([closed, delay(200)]);
    child.stdout.destroy();
    child.stderr.destroy();
    return { code, output, errors };
  } catch (error) {
    closed.catch(() => {});
    // The second is said of a missing program, too, where the search path names a folder that may not be read.
    if (['ENOENT', 'EACCES'].includes((error as NodeJS.ErrnoException).code ?? '')) return null;
    throw error;
  }
}
