import { resolve } from 'node:path';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import type { ProspectSummaryItem } from '#shared/daemon-registry/outputs/prospects.ts';
import { countAmongFirst } from '../local-maps/stored-grids.ts';
import type { ServiceContext } from '../service-context.ts';
import { latestLook } from './free-look.ts';
import { latestGrid } from './latest-grid.ts';
import { latestPitch } from './make-pitch.ts';
import { latestOverviews } from './search-results.ts';

type Stores = Pick<ServiceContext['stores'], 'workspace' | 'layout'>;

/** Every prospect with what its latest audits found, the one looked at last first. */
export function listProspects(stores: Stores): ProspectSummaryItem[] {
  return listSites(stores.workspace, { clientGroup: 'prospect' })
    .map((site) => summaryOf(stores, site))
    .sort((a, b) => timeOf(b).localeCompare(timeOf(a)));
}

function summaryOf({ workspace, layout }: Stores, site: SiteRow): ProspectSummaryItem {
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
    mapsTop3Count: grid && countAmongFirst(grid.pins, 3),
    mapsTotalPins: grid?.pins.length ?? null,
    aioCitedCount: latestOverviews(workspace, siteUid).cited,
    latestPitchPath: pitch?.file_path ? resolve(layout.reportsDir, pitch.file_path) : null,
    latestPitchExportId: pitch?.id ?? null,
    latestPitchPdfPath: pitch?.pdf_path ?? null,
    latestPitchAt: pitch?.created_at ?? null,
  };
}

function timeOf({ site, lastRunAt }: ProspectSummaryItem): string {
  return lastRunAt ?? site.created_at;
}
