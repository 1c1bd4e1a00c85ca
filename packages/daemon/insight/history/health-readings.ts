import { get } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import { psiMetricSourceSchema } from '#shared/daemon-registry/primitives.ts';
import type { HistoryHealth } from '#shared/history/history-signals.ts';
import type { Period } from '#shared/history/periods.ts';

interface Reading {
  /** In UTC, as every day of a site check. */
  date: string;
  value: number;
}

/** The last that checks of the site itself found in some days. */
export function healthReadings(workspace: WorkspaceStore, siteUid: string, period: Period): HistoryHealth {
  const metric = (key: string) => latestMetric(workspace, siteUid, key, period);
  const indexable = metric('home_page_indexable');
  const lcp = metric('mobile_lcp_ms') ?? metric('legacy_mobile_lcp_ms');
  const bing = metric('bing_indexed_pages');
  return {
    homeStatus: homeStatus(workspace, siteUid, period),
    indexable: indexable && { date: indexable.date, value: indexable.value === 1 },
    mobileLcpMs: lcp && {
      date: lcp.date,
      value: lcp.value,
      source: psiMetricSourceSchema.catch('legacy_unknown').parse(lcp.source),
    },
    bingIndexed: bing && { date: bing.date, value: bing.value },
  };
}

function homeStatus({ db }: WorkspaceStore, siteUid: string, { startDate, endDate }: Period): Reading | null {
  return get(
    db,
    `SELECT substr(started_at, 1, 10) AS date, summary_json ->> 'httpStatus' AS value FROM collection_runs
     WHERE site_uid = :siteUid AND started_at >= :startDate AND started_at < :dayAfter
       AND summary_json ->> 'httpStatus' IS NOT NULL
     ORDER BY started_at DESC, id DESC LIMIT 1`,
    { siteUid, startDate, dayAfter: addDays(endDate, 1) },
  );
}

/** Figures are kept under the day that it was where the site is. The run that took them knows the day in UTC. */
function latestMetric(
  { db }: WorkspaceStore,
  siteUid: string,
  metricKey: string,
  { startDate, endDate }: Period,
): (Reading & { source: string | null }) | null {
  return get(
    db,
    `SELECT coalesce(substr(run.started_at, 1, 10), observed_date) AS date, value_num AS value,
       provenance_json ->> 'source' AS source
     FROM metric_observations AS metric LEFT JOIN collection_runs AS run ON run.id = run_id
     WHERE metric.site_uid = :siteUid AND metric_key = :metricKey AND dimension_key = ''
       AND observed_date BETWEEN :dayBefore AND :dayAfter
       AND coalesce(substr(run.started_at, 1, 10), observed_date) BETWEEN :startDate AND :endDate
       AND value_num IS NOT NULL
     ORDER BY observed_date DESC LIMIT 1`,
    {
      siteUid,
      metricKey,
      startDate,
      endDate,
      dayBefore: addDays(startDate, -1),
      dayAfter: addDays(endDate, 1),
    },
  );
}
