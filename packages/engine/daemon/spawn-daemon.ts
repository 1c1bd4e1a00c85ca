import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, constants, openSync, writeSync } from 'node:fs';
import { dirname } from 'node:path';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { describeOsError } from '#shared/errors/os-error.ts';
import type { Optional } from '#shared/optional.ts';
import { createPrivateFolder } from '../storage/private-folder.ts';
import { consoleLogPathFor } from './log-paths.ts';

export type SpawnProcess = (command: string, args: string[], options: SpawnOptions) => ChildProcess;

export interface DaemonSpawnOptions
  extends Optional<{
    /** Listened on in place of the data directory's own socket. */
    socketPath: string;
    mcpPort: number;
    env: NodeJS.ProcessEnv;
    consoleLogPath: string;
    spawnImpl: SpawnProcess;
  }> {
  /** The script runtime. */
  runtimeExecutable: string;
  cliEntryPath: string;
  dataDir: string;
  launchedBy: string;
}

export interface SpawnedDaemon {
  /** -1 when the system gave none. */
  pid: number;
  child: ChildProcess;
  consoleLogPath: string;
}

/** Starts a service that outlives us. It shares no pipe with us: what it prints goes to its console log. */
export async function spawnDetachedDaemon(options: DaemonSpawnOptions): Promise<SpawnedDaemon> {
  const { runtimeExecutable, launchedBy, env = process.env, spawnImpl = spawn } = options;
  const consoleLogPath = options.consoleLogPath ?? consoleLogPathFor(options.dataDir, env);
  const log = openConsoleLog(consoleLogPath);
  try {
    writeSync(log, `[${new Date().toISOString()}] starting drumel serve (launched by ${launchedBy})\n`);
    const child = spawnImpl(runtimeExecutable, serveArguments(options), {
      detached: true,
      stdio: ['ignore', log, log],
      windowsHide: true,
      env: { NODE_ENV: 'production', MALLOC_ARENA_MAX: '2', ...env },
    });
    // What goes wrong with it later shows in its exit code and its log.
    child.on('error', () => {});
    await once(child, 'spawn');
    child.unref();
    return { pid: child.pid ?? -1, child, consoleLogPath };
  } catch (error) {
    throw new AppError('provider_unavailable', describeSpawnFailure(error, runtimeExecutable));
  } finally {
    closeSync(log);
  }
}

export function describeSpawnFailure(error: unknown, runtimeExecutable: string): string {
  return `Could not start the ${PRODUCT_NAME} background service: ${reasonOf(error, runtimeExecutable)}`;
}

function reasonOf(error: unknown, runtimeExecutable: string): string {
  switch ((error as NodeJS.ErrnoException | null)?.code) {
    case 'ENOENT':
      return `"${runtimeExecutable}" was not found on the PATH of the current login. Install Node.js 26 or later, or run \`${CLI_NAME} service enable\` so that systemd starts the service.`;
    case 'EACCES':
    case 'EPERM':
      return `permission denied running "${runtimeExecutable}".`;
    default:
      return describeOsError(error);
  }
}

/** Emptied, and written at its end only: an earlier service may still hold it open. */
function openConsoleLog(path: string): number {
  createPrivateFolder(dirname(path));
  const { O_WRONLY, O_CREAT, O_TRUNC, O_APPEND } = constants;
  return openSync(path, O_WRONLY | O_CREAT | O_TRUNC | O_APPEND, 0o600);
}

function serveArguments({
  cliEntryPath,
  dataDir,
  launchedBy,
  socketPath,
  mcpPort,
}: DaemonSpawnOptions): string[] {
  return [
    cliEntryPath,
    'serve',
    '--data-dir',
    dataDir,
    '--launched-by',
    launchedBy,
    ...(socketPath === undefined ? [] : ['--socket', socketPath]),
    ...(mcpPort === undefined ? [] : ['--mcp-port', String(mcpPort)]),
  ];
}
