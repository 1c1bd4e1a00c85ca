import { isAbsolute } from 'node:path';
import { CLI_NAME } from '#shared/brand.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import type { ServiceChangeResult, ServiceManager } from './service-manager.ts';
import { type ServiceProgram, systemdCommand } from './service-program.ts';

/** The running service, or null when none answers. */
export type RunningDaemon = DaemonOutput<'daemon.status'> | null;

export interface ProgramSettings {
  /** The installed command that a login service runs. */
  unitCliCommand: string | null;
  runtimeExecutable: string;
  cliEntryPath: string | null;
}

export interface EndDaemon {
  /** Asks the service to end, and answers whether it did. */
  stop(pid: number): Promise<boolean>;
  /** Waits for a service that somebody else is ending. */
  waitForExit(pid: number): Promise<boolean>;
}

/**
 * Turns the login service on. A service that was started otherwise holds the workspace, and so makes way first. So does
 * launchd's own, which would be killed to be replaced.
 */
export async function turnOnLoginService(
  manager: ServiceManager,
  program: ServiceProgram,
  daemon: RunningDaemon,
  { stop }: EndDaemon,
): Promise<ServiceChangeResult> {
  if (daemon && (manager.kind === 'launchd' || !belongsTo(manager, daemon))) await stop(daemon.pid);
  return changed(manager.enable({ program }));
}

/**
 * Turns the login service off, and its own service with it. One that was started otherwise goes on running. Unless
 * told otherwise, definitions go where turning the service on writes them again.
 */
export async function turnOffLoginService(
  manager: ServiceManager,
  daemon: RunningDaemon,
  { stop, waitForExit }: EndDaemon,
  removeGenerated?: boolean,
): Promise<ServiceChangeResult> {
  const status = await manager.status().catch(() => null);
  const pid = daemon && belongsTo(manager, daemon) ? daemon.pid : null;
  // systemd lets the service end cleanly as it is disabled; the others would kill it.
  const endsCleanly = manager.kind === 'systemd';
  if (pid !== null && !endsCleanly && !(await stop(pid))) {
    return unchanged(
      `The background service (pid ${pid}) did not stop, so the ${manager.displayName} were left on.`,
    );
  }
  const result = await changed(
    manager.disable({ removeGenerated: removeGenerated ?? status?.installable ?? false }),
  );
  if (result.ok && pid !== null && endsCleanly) await waitForExit(pid);
  return result;
}

/**
 * Has a login service that is on start its background service, and answers whether one can be waited for. Where it can't,
 * since its definitions name another program, perhaps one that was moved, they name this one from then on.
 */
export async function startByLoginService(
  manager: ServiceManager,
  settings: ProgramSettings,
): Promise<boolean> {
  const started = await startedState(manager);
  if (started === 'running') return true;
  const program = loginServiceProgram(settings);
  // A window whose own folder was moved knows no program to name.
  if (program.argv.length === 0 || !manager.isOutdated?.(program)) return started === 'failing';
  return (await manager.enable({ program })).ok;
}

/**
 * systemd reports success as well when it leaves a service alone because its program is gone. Where the service had just
 * failed it doesn't look for the program, and tries in vain for a minute.
 */
async function startedState(manager: ServiceManager): Promise<'running' | 'failing' | 'none'> {
  if ((await manager.start()).code !== 0) return 'none';
  if (manager.kind !== 'systemd') return 'running';
  const { active, details } = await manager.status();
  if (active === false) return 'none';
  return details?.serve?.subState === 'auto-restart' ? 'failing' : 'running';
}

/** How a login service runs this build's command-line program. */
export function loginServiceProgram({
  unitCliCommand,
  runtimeExecutable,
  cliEntryPath,
}: ProgramSettings): ServiceProgram {
  const argv = cliEntryPath === null ? [] : [runtimeExecutable, cliEntryPath];
  const words = unitCliCommand ? [unitCliCommand] : argv.length > 0 ? argv : [`/usr/bin/${CLI_NAME}`];
  return { command: systemdCommand(words), argv: isAbsolute(runtimeExecutable) ? argv : [] };
}

export function unchanged(error: string): ServiceChangeResult {
  return { ok: false, steps: [], error, wroteUnitFiles: [] };
}

function belongsTo(manager: ServiceManager, daemon: NonNullable<RunningDaemon>): boolean {
  return daemon.runtime?.launchedBy === manager.launchedBy;
}

/** A change that the file system broke off ends in a result too, since the workspace needs its service back. */
async function changed(change: Promise<ServiceChangeResult>): Promise<ServiceChangeResult> {
  return change.catch((error) => unchanged(plainErrorMessage(error)));
}
