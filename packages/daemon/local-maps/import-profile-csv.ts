import { all } from '#engine/storage/query.ts';
import {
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
import {
  FIRST_DAY,
  KEYWORD_IMPRESSIONS,
  METRIC_KEYS,
  PROFILE_FIGURES,
  type ProfileFigure,
} from './profile-metrics.ts';
import { SUMMARY_DAYS } from './profile-summary.ts';
import { type ProfileCsv, readProfileCsv, refused } from './read-profile-csv.ts';

const SOURCE = 'gbp_csv';

/** A figure stands under the last of its days. */
interface Figure {
  firstDay: string;
  observedDate: string;
  /** The search term that was counted, if any. */
  dimensionKey?: string;
  valueNum: number | null;
}

/** All that a file says of a metric for a day, or for several together. */
interface Told {
  firstDay: string;
  lastDay: string;
  figures: Figure[];
}

/** Stores a file's figures, each over what was known for its days, so the same file twice changes nothing. */
export function importProfileCsv(
  workspace: WorkspaceStore,
  { siteUid, csvText, fileName = '' }: DaemonInput<'gbp.importCsv'>,
): GbpImportResult {
  const site = requireSite(workspace, { siteUid });
  // The profile may be kept in a time zone where the next day has begun.
  const latest = addDays(dayOfSite(site, new Date()), 1);
  const file = readProfileCsv(csvText, fileName, site.name, latest);
  const { rows, days, figures, keywords } = file;
  const total = (name: ProfileFigure) => (figures[name].size === 0 ? null : sum([...figures[name].values()]));
  const changes = (metricKey: string, told: Told[]) =>
    changesOf(workspace, siteUid, metricKey, told).map(({ firstDay, ...figure }): MetricObservationInput => {
      const provenance = {
        ...(fileName && { fileName }),
        ...(firstDay < figure.observedDate && { firstDay }),
      };
      return { ...figure, siteUid, source: SOURCE, metricKey, provenance };
    });
  const counts = PROFILE_FIGURES.flatMap((name) => changes(METRIC_KEYS[name], countsOf(file, name)));
  if (counts.length === 0 && PROFILE_FIGURES.some((name) => figures[name].size > 0))
    throw refused(
      'Nothing was imported: an earlier file has these days in one figure with later ones. Import a file that ends when that one does, or later.',
    );
  upsertMetricObservations(workspace, [...counts, ...changes(KEYWORD_IMPRESSIONS, termsOf(file))]);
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

function countsOf({ days, isByDay, figures }: ProfileCsv, name: ProfileFigure): Told[] {
  const toldOf = (firstDay: string, lastDay: string, valueNum: number | null): Told => {
    // Without a value it speaks for no other day.
    const from = valueNum === null ? lastDay : firstDay;
    return { firstDay, lastDay, figures: [{ firstDay: from, observedDate: lastDay, valueNum }] };
  };
  if (isByDay) return Array.from(figures[name], ([day, count]) => toldOf(day, day, count));
  // What this file withholds isn't known from another one for just these days.
  const lastDay = days.at(-1)!;
  return [toldOf(days[0]!, lastDay, figures[name].get(lastDay) ?? null)];
}

/** Most search terms come without a day: they are those of all the file's days. */
function termsOf({ days, figures, keywords }: ProfileCsv): Told[] {
  if (keywords.size === 0) return [];
  const lastDay = days.at(-1)!;
  // Google counts terms by the month, so a file of nothing else is of more than the one day that it names.
  const hasAllDays = days.length > 1 || PROFILE_FIGURES.some((name) => figures[name].size > 0);
  const firstDay = hasAllDays ? days[0]! : addDays(lastDay, 1 - SUMMARY_DAYS);
  const terms = [...keywords].flatMap(([observedDate, ofDay]) =>
    [...ofDay].map(([dimensionKey, valueNum]) => {
      // Some files tell them day by day.
      return { firstDay: keywords.size > 1 ? observedDate : firstDay, observedDate, dimensionKey, valueNum };
    }),
  );
  return [{ firstDay, lastDay, figures: terms }];
}

/**
 * What a file changes of a metric. It takes the place of what was known for its days, except where a later file has told
 * them together with newer ones: none of them can be taken out.
 */
function changesOf({ db }: WorkspaceStore, siteUid: string, metricKey: string, told: Told[]): Figure[] {
  const known = all<Omit<Figure, 'valueNum'>>(
    db,
    `SELECT ${FIRST_DAY} AS firstDay, observed_date AS observedDate, dimension_key AS dimensionKey
     FROM metric_observations WHERE site_uid = :siteUid AND metric_key = :metricKey AND source = :source`,
    { siteUid, metricKey, source: SOURCE },
  );
  const later = known.filter(({ observedDate }) => told.every(({ lastDay }) => lastDay < observedDate));
  const news = told.filter(({ lastDay }) => !later.some(({ firstDay }) => firstDay <= lastDay));
  const replaced = known.filter(({ firstDay, observedDate }) =>
    news.some((days) => days.firstDay <= observedDate && firstDay <= days.lastDay),
  );
  return [
    ...replaced.map((figure) => ({ ...figure, firstDay: figure.observedDate, valueNum: null })),
    ...news.flatMap(({ figures }) => figures),
  ];
}
