import { get } from '#engine/storage/query.ts';
import { listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';

const SOURCE = 'ga4';
const METRIC = 'ga4_withheld';

/** The oldest day without figures that isn't known to have been withheld by Google. Days without visits once were such. */
export function oldestOpenGap({ db }: WorkspaceStore, siteUid: string, property: string): string | null {
  const oldest = get<{ date: string | null }>(
    db,
    `SELECT min(date) AS date FROM ga4_daily AS day
     WHERE site_uid = :siteUid AND property_id = :property AND reported = 0 AND NOT EXISTS (
       SELECT 1 FROM metric_observations
       WHERE site_uid = day.site_uid AND observed_date = day.date AND source = :source AND metric_key = :metric
         AND dimension_key = day.property_id
     )`,
    { siteUid, property, source: SOURCE, metric: METRIC },
  );
  return oldest!.date;
}

/** Notes which days stay without figures although a later one has some, so that they aren't read for ever. */
export function settleGaps(
  workspace: WorkspaceStore,
  siteUid: string,
  property: string,
  startDate: string,
  lastReported: string,
): void {
  const days = listGa4Daily(workspace, siteUid, { propertyId: property, startDate });
  upsertMetricObservations(
    workspace,
    days
      .filter(({ date, reported }) => reported === 0 && date < lastReported)
      .map(({ date }) => ({
        siteUid,
        observedDate: date,
        source: SOURCE,
        metricKey: METRIC,
        dimensionKey: property,
        valueNum: 1,
      })),
  );
}
