import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { HistorySignals } from '#shared/history/history-signals.ts';
import type { Period } from '#shared/history/periods.ts';
import { answerCounts } from './answer-counts.ts';
import { healthReadings } from './health-readings.ts';
import { rankingCounts } from './ranking-counts.ts';
import { siteEvents } from './site-events.ts';

/** What was collected of a site in some days besides searches and visits. */
export function historySignals(workspace: WorkspaceStore, site: SiteRow, period: Period): HistorySignals {
  const { ai, dailyAi } = answerCounts(workspace, site, period);
  return {
    ai,
    dailyAi,
    rankings: rankingCounts(workspace, site.site_uid, period),
    health: healthReadings(workspace, site.site_uid, period),
    events: siteEvents(workspace, site, period, dailyAi),
    // Nothing is left out: these are counts, and events are few.
    truncated: false,
  };
}
