import { type DaemonTarget, waitForDaemonExit } from '#engine/daemon/await-daemon.ts';
import { isDefaultDataDir } from '#engine/daemon/log-paths.ts';
import { createServiceManager } from '#engine/daemon/login-service/create-service-manager.ts';
import type {
  EndDaemon,
  ProgramSettings,
  RunningDaemon,
} from '#engine/daemon/login-service/login-service-switch.ts';
import type { ServiceChangeResult, ServiceManager } from '#engine/daemon/login-service/service-manager.ts';
import { installedBuild } from '#engine/install/install-manifest.ts';
import { defaultDataDir } from '#engine/storage/data-dir.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { stopService } from './stop-service.ts';
import { withServiceIfAny } from './workspace-options.ts';

/** What starts the service when the user logs in. It knows only the user's own data directory. */
export function loginService(): ServiceManager {
  if (isDefaultDataDir(defaultDataDir())) return createServiceManager({ installed: installedBuild() });
  throw new AppError(
    'conflict',
    'No login service applies to this workspace.',
    {},
    'Unset DRUMEL_DATA_DIR to use the one of your own data directory.',
  );
}

/** The service of the user's own workspace, and how to end it for another to take its place. */
export async function ownService(): Promise<{ target: DaemonTarget; daemon: RunningDaemon; end: EndDaemon }> {
  const target = { dataDir: defaultDataDir() };
  return {
    target,
    daemon: await withServiceIfAny(target, (client) => client.call('daemon.status')),
    end: {
      stop: () => stopService(target),
      waitForExit: (pid) => waitForDaemonExit(target, pid),
    },
  };
}

/** How this very program is started: as it was installed, or as it runs now. */
export function ownProgram(): ProgramSettings {
  const installed = installedBuild();
  return {
    unitCliCommand: installed?.cliCommand ?? null,
    runtimeExecutable: installed?.nodeExecutable ?? process.execPath,
    cliEntryPath: installed?.cliEntry ?? process.argv[1] ?? null,
  };
}

/** Tells what a change did, also when it then failed. */
export function reportChange({ ok, steps, error }: ServiceChangeResult): void {
  for (const step of steps) console.log(step);
  if (!ok) throw new AppError('conflict', error ?? 'The login service could not be changed.');
}
