import type { AppHandlers, Daemon } from './app-handlers.ts';
import { given } from './given.ts';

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
      const folder = given({ targetDataDir: targetDataDir || undefined });
      const { job } = await daemon.call('backup.restore', {
        archivePath,
        passphrase,
        ...folder,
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
    'settings.importLegacy': async ({ seoRoot, googleConfigPath, dryRun, overwriteSiteUids, siteGroups }) => {
      const report = await daemon.call('import.legacy', {
        seoRoot,
        ...(googleConfigPath && { googleConfigPath }),
        dryRun,
        overwriteSiteUids,
        ...(Object.keys(siteGroups).length > 0 && { siteGroups }),
      });
      return {
        ...report,
        spendRowsImported: report.dfsLedgerRowsImported,
        keywordMetricsImported: report.dfsKeywordMetricsImported,
        sitesLeftAlone: report.sitesLeftAlone ?? 0,
        existingSites: report.existingSites ?? [],
        newSites: report.newSites ?? [],
      };
    },
  } satisfies Partial<AppHandlers>;
}
