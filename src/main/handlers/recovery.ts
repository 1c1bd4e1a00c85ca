import { logPathFor } from '#engine/daemon/log-paths.ts';
import { withoutUserPaths } from '#shared/errors/user-paths.ts';
import type { AppHandlerHost, AppHandlers, Daemon } from './app-handlers.ts';

/** What helps while no service can start, so none of it asks one. */
export function recoveryHandlers(daemon: Daemon, host: AppHandlerHost) {
  return {
    'recovery.openLog': async () => {
      const logPath = logPathFor(daemon.getConnectionInfo().dataDir);
      const problem = await host.openPath(logPath);
      return { opened: problem === '', logPath: withoutUserPaths(logPath) };
    },
  } satisfies Partial<AppHandlers>;
}
