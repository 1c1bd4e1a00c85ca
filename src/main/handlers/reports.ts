import { weeklyDigestPath } from '#engine/service/weekly-digest-path.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import type { AppHandlerHost, AppHandlers, Daemon } from './app-handlers.ts';

export function reportHandlers(daemon: Daemon, host: AppHandlerHost) {
  return {
    'site.revealWeeklyDigest': async ({ siteUid }) => {
      const digest = await daemon.call('site.weeklyDigest', { siteUid });
      if (digest.siteUid !== siteUid || !digest.canReveal || !digest.endDate) return { ok: false };
      const { reportsDir } = layoutFor(daemon.getConnectionInfo().dataDir);
      const path = weeklyDigestPath(reportsDir, siteUid, digest.endDate);
      return { ok: path !== null && (await host.showInFolder(path)) === '' };
    },
  } satisfies Partial<AppHandlers>;
}
