import { existsSync } from 'node:fs';
import { CLI_NAME, DEFAULT_MCP_PORT, PRODUCT_NAME } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { InstalledBuild } from '../install/install-manifest.ts';
import { readLogTail } from './log-tail.ts';
import { scrubLogText } from './scrub-log-text.ts';
import { type SpawnProcess, spawnDetachedDaemon } from './spawn-daemon.ts';

export interface OwnDaemonSettings {
  dataDir: string;
  socketPath?: string | undefined;
  mcpPort: number;
  /** Null when this build has none. */
  cliEntryPath: string | null;
  runtimeExecutable: string;
  env: NodeJS.ProcessEnv;
  installed: InstalledBuild | null;
  spawnImpl?: SpawnProcess | undefined;
}

/** A service that we started ourselves, and not the login service. */
export interface OwnDaemon {
  readonly pid: number;
  /** Null while it runs, and -1 when a signal ended it. */
  exitCode: number | null;
  readonly consoleLogPath: string;
}

export async function startOwnDaemon(
  settings: OwnDaemonSettings,
  onExit: () => void = () => {},
): Promise<OwnDaemon> {
  const { cliEntryPath, env, mcpPort } = settings;
  if (cliEntryPath === null || !existsSync(cliEntryPath)) {
    throw startFailure(
      `The CLI entry that starts the daemon could not be found. If the folder of ${PRODUCT_NAME} itself was moved, close this window and start ${PRODUCT_NAME} from where that folder is now.`,
    );
  }
  const { NODE_OPTIONS: _options, ...installedEnv } = env;
  const { pid, child, consoleLogPath } = await spawnDetachedDaemon({
    runtimeExecutable: settings.runtimeExecutable,
    cliEntryPath,
    dataDir: settings.dataDir,
    launchedBy: 'app',
    socketPath: settings.socketPath,
    mcpPort: mcpPort === DEFAULT_MCP_PORT ? undefined : mcpPort,
    env: settings.installed ? installedEnv : env,
    spawnImpl: settings.spawnImpl,
  });
  const daemon: OwnDaemon = { pid, exitCode: null, consoleLogPath };
  child.once('exit', (code) => {
    daemon.exitCode = code ?? -1;
    onExit();
  });
  return daemon;
}

/** Why a service ended before it answered, in its own last words. */
export async function earlyExit({ exitCode, consoleLogPath }: OwnDaemon): Promise<AppError> {
  const lines = (await readLogTail(consoleLogPath, 6)) ?? [];
  // What begins with a time is a log entry, and tells nothing to somebody who waits for the window.
  const printed = lines.filter((line) => !/^\[?\d{4}-\d\d-\d\dT/.test(line));
  const words = scrubLogText(printed.join('\n').trim());
  const message = `The background service exited during startup (code ${exitCode}).`;
  return startFailure(`${message}${words && ` ${words}`} See \`${CLI_NAME} logs\` for details.`);
}

export function startFailure(message: string): AppError {
  return new AppError('provider_unavailable', message);
}
