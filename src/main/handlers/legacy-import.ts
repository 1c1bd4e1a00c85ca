import type { AppHandlers, Daemon } from './app-handlers.ts';

export function legacyImportHandlers(daemon: Daemon) {
  return {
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
