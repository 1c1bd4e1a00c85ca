/*
 * Offers the ways back to a working workspace: inspecting the stores, restoring a backup,
 * switching to the restored folder, starting a missing store again, and gathering diagnostics.
 * Restoring fills a target folder, and activating it is a step of its own. Two variables are
 * shared by the handlers: one holds the switch of folders under way, which a status must wait for,
 * the other the inspection under way, which callers share. Switching and reinitialising first
 * check the typed phrase, then that the service is stopped, before they touch a file.
 */
import { findBackups } from '#engine/backup/find-backups.ts';
import { inBackupProcess } from '#engine/backup/in-backup-process.ts';
import { defaultRestoreTarget } from '#engine/backup/restore-backup.ts';
import type { StoreInspection } from '#engine/daemon/inspect-stores.ts';
import { logPathFor } from '#engine/daemon/log-paths.ts';
import { problemFromInspection } from '#engine/daemon/storage-problem.ts';
import { reinitialiseMissingStore } from '#engine/storage/generations/reinitialise-missing-store.ts';
import { wholePath } from '#engine/storage/whole-path.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { withoutUserPaths } from '#shared/errors/user-paths.ts';
import { diagnosticReport } from '../recovery/diagnostic-report.ts';
import type { AppHandlerHost, AppHandlers, Daemon } from './app-handlers.ts';

const ACTIVATE_CONFIRMATION = 'switch';
const MOST_BACKUPS = 5;

/** What helps while no service can start, so none of it asks one. */
export function recoveryHandlers(daemon: Daemon, host: AppHandlerHost) {
  // A failed connection becomes false instead of an error, so a repair that succeeded isn't
  // reported as failed because the service didn't come back.
  const connect = () => daemon.ensureConnected().catch(() => false);
  /** Windows moves no folder with an open file in it, and the window asks for the status as soon as one is to move. */
  let moving: Promise<unknown> = Promise.resolve();
  const statusOnceMoved = async () => {
    await moving;
    return recoveryStatus(daemon, inspect);
  };
  /** Shared by all who ask, until something is repaired: the window asks at each try to reach the service. */
  let inspecting: Promise<StoreInspection> | null = null;
  const inspect = (dataDir: string) => {
    if (inspecting) return inspecting;
    const begun = inBackupProcess('inspectStores', dataDir).finally(() => {
      // A repair may have dropped this inspection and a newer one may have begun since. The
      // comparison keeps the older one from clearing the newer when it ends.
      if (inspecting === begun) inspecting = null;
    });
    inspecting = begun;
    return begun;
  };
  return {
    'recovery.status': async () => {
      const { connected, dataDir } = daemon.getConnectionInfo();
      // Without a connection the files themselves are inspected. With one, the fixed answer below
      // is given and no store file is looked at.
      if (!connected) return statusOnceMoved();
      return {
        needed: false,
        daemonConnected: true,
        daemonMessage: null,
        dataDir,
        logPath: logPathFor(dataDir),
        problem: null,
        stores: [],
        resets: [],
        previousDataDirs: [],
        backups: [],
      };
    },
    'recovery.restoreToNewDir': async ({ archivePath, passphrase, targetDir }) => {
      const { dataDir } = daemon.getConnectionInfo();
      // A given target must be a whole path; without one, a default is worked out from the live
      // folder.
      const { targetDataDir, verification, migrated, revokedAgentTokens } = await inBackupProcess(
        'restoreBackup',
        {
          archivePath,
          passphrase,
          targetDir: targetDir ? wholePath(targetDir, 'targetDir') : defaultRestoreTarget(dataDir),
          liveDataDir: dataDir,
        },
      ).catch(refuseBackup);
      return {
        targetDataDir,
        backupCreatedAt: verification.manifest.createdAt,
        sites: verification.contents?.sites.map(({ name }) => name) ?? [],
        migrated,
        revokedAgentTokens,
        warnings: verification.warnings.map((warning) => withoutUserPaths(warning)),
      };
    },
    'recovery.activate': async ({ restoredDir, confirmation }) => {
      // Spaces around the phrase and capitals are forgiven, so " SWITCH " is accepted.
      assertTyped(confirmation.trim().toLowerCase(), ACTIVATE_CONFIRMATION);
      assertServiceStopped(daemon, 'switching folders');
      const { dataDir } = daemon.getConnectionInfo();
      // Set before the folders begin to move, and taken back in the finally below, so a failed
      // switch doesn't leave it on.
      daemon.setRestoring(true);
      const switching = inBackupProcess('switchFolders', { restoredDir, liveDataDir: dataDir }).finally(
        () => {
          // An inspection begun before the switch describes the folder that was there then, so it
          // must not be shared any longer.
          inspecting = null;
          daemon.setRestoring(false);
        },
      );
      // Assigned before the first await, so a status asked for right after this call already
      // waits. The failure is swallowed in this copy alone: the caller still gets it from the
      // await below, and a waiting status goes on to inspect what is there.
      moving = switching.catch(() => {});
      return { ...(await switching), connected: await connect() };
    },
    'recovery.reinitialiseStore': async ({ store, confirmation }) => {
      // The store's name is part of the phrase, as in "reinitialise gsc", so a confirmation meant
      // for one store doesn't serve for another.
      assertTyped(confirmation.trim(), `reinitialise ${store}`);
      assertServiceStopped(daemon, 'starting a store again');
      const { dataDir } = daemon.getConnectionInfo();
      const { file, reinitialisedAt } = await reinitialiseMissingStore({ dataDir, store });
      // Drops an inspection that may have looked at the folder before the store was there again.
      inspecting = null;
      return { file, reinitialisedAt, connected: await connect() };
    },
    'recovery.openLog': async () => {
      const logPath = logPathFor(daemon.getConnectionInfo().dataDir);
      const problem = await host.openPath(logPath);
      return { opened: problem === '', logPath };
    },
    'recovery.copyDiagnostics': async () => {
      // Goes the same way as the status, so the report too opens no store while folders are
      // moving.
      const text = await diagnosticReport(await statusOnceMoved(), host.appVersion);
      return { copied: await host.copyText(text), text };
    },
    'recovery.retry': async () => ({ connected: await connect() }),
  } satisfies Partial<AppHandlers>;
}

async function recoveryStatus(daemon: Daemon, inspect: (dataDir: string) => Promise<StoreInspection>) {
  // Read after the wait for a switch, so it tells how the connection stands now and not when the
  // question was asked.
  const { connected, dataDir, lastError } = daemon.getConnectionInfo();
  // A failed search for backups gives an empty list, since the state of the stores is still worth
  // showing. A failed inspection does fail the status.
  const [inspection, backups] = await Promise.all([
    inspect(dataDir),
    findBackups({ dataDir, limit: MOST_BACKUPS }).catch(() => []),
  ]);
  const { stores, resets, previousDataDirs } = inspection;
  const problem = problemFromInspection(inspection);
  // A problem found on disk doesn't call for recovery while the service is connected.
  return {
    needed: !connected && problem !== null,
    daemonConnected: connected,
    daemonMessage: lastError === null ? null : withoutUserPaths(lastError),
    dataDir,
    logPath: logPathFor(dataDir),
    problem,
    stores,
    resets,
    previousDataDirs,
    backups,
  };
}

/** The window takes "maintenance" for a service that is away, and would say so instead of what a backup lacks. */
function refuseBackup(error: unknown): never {
  // Errors with another code, a wrong passphrase among them if it has one, pass through unchanged.
  // For "maintenance" the code alone is replaced; message, details and next step are kept.
  if (!(error instanceof AppError) || error.code !== 'maintenance') throw error;
  throw new AppError('conflict', error.message, error.details, error.next);
}

function assertTyped(typed: string, phrase: string): void {
  // Compares exactly, so callers first trim the input and change its case where they mean to be
  // lenient.
  if (typed === phrase) return;
  throw new AppError('invalid_input', `Type "${phrase}" to confirm. Nothing was changed.`);
}

function assertServiceStopped(daemon: Daemon, what: string): void {
  if (!daemon.getConnectionInfo().connected) return;
  throw new AppError(
    'conflict',
    `Drumel is running normally, so ${what} is not needed here and nothing was changed.`,
    { reason: 'daemon_running' },
    'Use Settings › Backups and data instead.',
  );
}
