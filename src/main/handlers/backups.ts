import type { AppHandlers, Daemon } from './app-handlers.ts';

/** Passphrases pass through here once, and no answer carries one back. */
export function backupHandlers(daemon: Daemon) {
  // A large workspace takes longer than an answer may, so the window follows the job.
  return {
    'backup.export': async ({ outputPath, passphrase }) => {
      const { job } = await daemon.call('backup.export', { outputPath, passphrase, async: true });
      return { job };
    },
    'backup.verify': async ({ archivePath, passphrase }) => {
      const { job } = await daemon.call('backup.verify', { archivePath, passphrase, async: true });
      return { job };
    },
    'backup.restore': async ({ archivePath, passphrase, targetDataDir }) => {
      const { job } = await daemon.call('backup.restore', {
        archivePath,
        passphrase,
        ...(targetDataDir && { targetDataDir }),
        async: true,
      });
      return { job };
    },
    'maintenance.compact': ({ retainPreviousGenerations, vacuum, dryRun }) =>
      daemon.call('maintenance.compact', {
        retainPreviousGenerations,
        vacuum,
        ...(dryRun && { dryRun }),
      }),
  } satisfies Partial<AppHandlers>;
}
