import {
  getMetricSeries,
  type MetricObservationInput,
  upsertMetricObservations,
} from '#engine/storage/workspace/metric-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { GbpImportResult } from '#shared/daemon-registry/outputs/local-sources.ts';
import { sum } from '#shared/sum.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';
import { KEYWORD_IMPRESSIONS, METRIC_KEYS, PROFILE_FIGURES, type ProfileFigure } from './profile-metrics.ts';
import { readProfileCsv } from './read-profile-csv.ts';

/**
 * Stores a file's figures day by day, each over the one it had before, so the same file twice changes nothing. Its search
 * terms mostly come without a day. They are those of all its days, and take the place of what was known for these.
 */
export function importProfileCsv(
  workspace: WorkspaceStore,
  { siteUid, csvText, fileName }: DaemonInput<'gbp.importCsv'>,
): GbpImportResult {
  const site = requireSite(workspace, { siteUid });
  // The profile may be kept in a time zone where the next day has begun.
  const latest = addDays(dayOfSite(site, new Date()), 1);
  const { rows, days, figures, keywords } = readProfileCsv(csvText, latest);
  const source = 'gbp_csv';
  const figure = { siteUid, source, provenance: fileName ? { fileName } : {} };
  const ofFile = { source, startDate: days[0], endDate: days.at(-1) };
  const termsBefore =
    keywords.size > 0 ? getMetricSeries(workspace, siteUid, KEYWORD_IMPRESSIONS, ofFile) : [];
  const total = (name: ProfileFigure) => (figures[name].size === 0 ? null : sum([...figures[name].values()]));
  upsertMetricObservations(workspace, [
    ...PROFILE_FIGURES.flatMap((name) =>
      [...figures[name]].map(([observedDate, valueNum]): MetricObservationInput => {
        return { ...figure, observedDate, metricKey: METRIC_KEYS[name], valueNum };
      }),
    ),
    ...termsBefore.map(({ observed_date: observedDate, dimension_key: dimensionKey }) => {
      return { ...figure, observedDate, metricKey: KEYWORD_IMPRESSIONS, dimensionKey, valueNum: null };
    }),
    ...[...keywords].flatMap(([observedDate, terms]) =>
      [...terms].map(([dimensionKey, valueNum]): MetricObservationInput => {
        return { ...figure, observedDate, metricKey: KEYWORD_IMPRESSIONS, dimensionKey, valueNum };
      }),
    ),
  ]);
  return {
    siteUid,
    rowsImported: rows,
    callsTotal: total('calls'),
    directionsTotal: total('directions'),
    websiteClicksTotal: total('websiteClicks'),
    searchKeywordsCount: new Set([...keywords.values()].flatMap((terms) => [...terms.keys()])).size,
    dateRange: { start: days[0] ?? null, end: days.at(-1) ?? null },
  };
}
