import type { ReportExportSummary } from '#shared/daemon-registry/outputs/report-exports.ts';
import type { Daemon } from '../handlers/app-handlers.ts';

/** What the service recorded of an export of that site, if it is among so many of the newest. */
export async function findRecordedExport(
  daemon: Pick<Daemon, 'call'>,
  siteUid: string,
  exportId: string,
  limit: number,
): Promise<ReportExportSummary | undefined> {
  const { exports } = await daemon.call('reports.list', { siteUid, limit });
  return exports.find(({ id, site_uid }) => id === exportId && site_uid === siteUid);
}
