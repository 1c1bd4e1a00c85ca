import { z } from 'zod';
import {
  getMetricSeries,
  type MetricObservationInput,
  upsertMetricObservations,
} from '#engine/storage/workspace/metric-observations.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays } from '#shared/calendar-day.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { GbpImportResult } from '#shared/daemon-registry/outputs/local-sources.ts';
import { readForm } from '#shared/read-form.ts';
import { sum } from '#shared/sum.ts';
import { dayOfSite } from '../sites/day-of-site.ts';
import { requireSite } from '../sites/require-site.ts';
import { KEYWORD_IMPRESSIONS, METRIC_KEYS, PROFILE_FIGURES, type ProfileFigure } from './profile-metrics.ts';
import { SUMMARY_DAYS } from './profile-summary.ts';
import { type ProfileCsv, readProfileCsv } from './read-profile-csv.ts';

const SOURCE = 'gbp_csv';
/** The first of the days that search terms are of. They are stored under the last. */
const termsForm = z.object({ termsFrom: z.string() });

/** Stores a file's figures day by day, each over the one it had before, so the same file twice changes nothing. */
export function importProfileCsv(
  workspace: WorkspaceStore,
  { siteUid, csvText, fileName }: DaemonInput<'gbp.importCsv'>,
): GbpImportResult {
  const site = requireSite(workspace, { siteUid });
  // The profile may be kept in a time zone where the next day has begun.
  const latest = addDays(dayOfSite(site, new Date()), 1);
  const file = readProfileCsv(csvText, latest);
  const { rows, days, figures, keywords } = file;
  const figure = { siteUid, source: SOURCE, provenance: fileName ? { fileName } : {} };
  const total = (name: ProfileFigure) => (figures[name].size === 0 ? null : sum([...figures[name].values()]));
  upsertMetricObservations(workspace, [
    ...PROFILE_FIGURES.flatMap((name) =>
      [...figures[name]].map(([observedDate, valueNum]): MetricObservationInput => {
        return { ...figure, observedDate, metricKey: METRIC_KEYS[name], valueNum };
      }),
    ),
    ...termsOf(workspace, siteUid, file).map(({ termsFrom, ...term }): MetricObservationInput => {
      const provenance = { ...figure.provenance, termsFrom };
      return { ...figure, ...term, metricKey: KEYWORD_IMPRESSIONS, provenance };
    }),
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

/**
 * What a file changes of the search terms. Most come without a day: they are those of all its days, and take the place of
 * what was known for these, unless a later file has told them for its last days already.
 */
function termsOf(workspace: WorkspaceStore, siteUid: string, { days, figures, keywords }: ProfileCsv) {
  if (keywords.size === 0) return [];
  const lastDay = days.at(-1)!;
  // Google counts terms by the month, so a file of nothing else is of more than the one day that it names.
  const hasAllDays = days.length > 1 || PROFILE_FIGURES.some((name) => figures[name].size > 0);
  const firstDay = hasAllDays ? days[0]! : addDays(lastDay, 1 - SUMMARY_DAYS);
  const known = getMetricSeries(workspace, siteUid, KEYWORD_IMPRESSIONS, {
    source: SOURCE,
    startDate: firstDay,
  }).map(({ observed_date: observedDate, dimension_key: dimensionKey, provenance_json: provenance }) => {
    const termsFrom = readForm(termsForm, provenance)?.termsFrom ?? observedDate;
    return { observedDate, dimensionKey, termsFrom, valueNum: null };
  });
  if (known.some(({ observedDate, termsFrom }) => termsFrom <= lastDay && lastDay < observedDate)) return [];
  const told = [...keywords].flatMap(([observedDate, terms]) =>
    [...terms].map(([dimensionKey, valueNum]) => {
      // Some files tell them day by day.
      const termsFrom = keywords.size > 1 ? observedDate : firstDay;
      return { observedDate, dimensionKey, termsFrom, valueNum };
    }),
  );
  return [...known.filter(({ observedDate }) => observedDate <= lastDay), ...told];
}
