import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { ProspectSummaryItem } from '#shared/daemon-registry/outputs/prospects.ts';
import { latestLook } from './free-look.ts';
import { latestPitch } from './make-pitch.ts';
import { countOverviews, countTop3, latestGrid, searchResults } from './search-results.ts';

/** Every prospect with what its latest audits found, the one looked at last first. */
export function listProspects(workspace: WorkspaceStore): ProspectSummaryItem[] {
  return listSites(workspace, { clientGroup: 'prospect' })
    .map((site) => summaryOf(workspace, site))
    .sort((a, b) => timeOf(b).localeCompare(timeOf(a)));
}

function summaryOf(workspace: WorkspaceStore, site: SiteRow): ProspectSummaryItem {
  const siteUid = site.site_uid;
  const look = latestLook(workspace, siteUid);
  const grid = latestGrid(workspace, siteUid);
  const pitch = latestPitch(workspace, siteUid);
  return {
    site,
    lastRunAt: look?.at ?? null,
    httpStatus: look?.httpStatus ?? null,
    psiMobileLcpMs: look?.lcpMs ?? null,
    psiMobileLcpSource: look?.lcpSource ?? null,
    mapsTop3Count: grid && countTop3(grid.pins),
    mapsTotalPins: grid?.pins.length ?? null,
    aioCitedCount: countOverviews(searchResults(workspace, siteUid)).cited,
    latestPitchPath: pitch?.file_path ?? null,
    latestPitchExportId: pitch?.id ?? null,
    latestPitchPdfPath: pitch?.pdf_path ?? null,
    latestPitchAt: pitch?.created_at ?? null,
  };
}

function timeOf({ site, lastRunAt }: ProspectSummaryItem): string {
  return lastRunAt ?? site.created_at;
}
