import { getMetricSeries, upsertMetricObservations } from '#engine/storage/workspace/metric-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { Period } from '#shared/history/periods.ts';

const SOURCE = 'ga4';
const METRIC = 'ga4_sampled';

/** Notes which days' visits Google worked out from some of them only, and which it has counted since. */
export function saveSampledDays(
  workspace: WorkspaceStore,
  siteUid: string,
  property: string,
  dates: readonly string[],
  isSampled: boolean,
): void {
  const [startDate, endDate] = [dates[0], dates.at(-1)];
  if (!startDate || !endDate) return;
  const marked = new Set(listSampledDays(workspace, siteUid, property, { startDate, endDate }));
  upsertMetricObservations(
    workspace,
    dates
      .filter((date) => marked.has(date) !== isSampled)
      .map((observedDate) => ({
        siteUid,
        observedDate,
        source: SOURCE,
        metricKey: METRIC,
        dimensionKey: property,
        valueNum: isSampled ? 1 : 0,
      })),
  );
}

export function listSampledDays(
  workspace: WorkspaceStore,
  siteUid: string,
  property: string,
  { startDate, endDate }: Period,
): string[] {
  const series = { source: SOURCE, dimensionKey: property, startDate, endDate };
  return getMetricSeries(workspace, siteUid, METRIC, series)
    .filter(({ value_num }) => value_num === 1)
    .map(({ observed_date }) => observed_date);
}
