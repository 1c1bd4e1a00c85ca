/*
 * Sums a site's Google clicks and impressions for a period and the one before it, and gathers the
 * sentences a reader needs to judge them. Each period is summed over its known days only, and the
 * notes are then chosen by which totals are null and how many days are missing. Both periods must
 * have a start and an end.
 */
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getShownDays } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import type { ClientReportData, ClientReportSearchWindow } from '#shared/daemon-registry/client-report.ts';
import type { EnquiryPeriod } from '#shared/daemon-registry/enquiry-summary.ts';
import { sumOf } from '#shared/sum.ts';
import { areVisitsApart } from '../../insight/moved-to.ts';
import { onlyOneCountry } from '../../sites/country-code.ts';
import { earlierSources, hasFigures } from '../../sites/earlier-property.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import { whoseSearches } from '../../sites/whose-figures.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';

/** How often a site was found through Google in two periods, by the days whose figures are final. */
export function reportedSearches(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  period: EnquiryPeriod,
  before: EnquiryPeriod,
): ClientReportData['search'] {
  const { gsc } = stores;
  const property = searchPropertyOf(gsc, site);
  const current = searchWindow(gsc, property, period);
  const previous = searchWindow(gsc, property, before);
  // If both periods are unknown, only the reported one is explained.
  const unknown = current.clicks === null ? period : previous.clicks === null ? before : null;
  // Missing days matter only where there are two totals to compare. With 28 of 30 days known in
  // one period and all in the other, the note appears; with one period unknown, the sentence on
  // that says enough.
  const isPartial =
    unknown === null && [current, previous].some(({ knownDays, totalDays }) => knownDays < totalDays);
  const reported = { startDate: before.start!, endDate: period.end! };
  // Each entry is a sentence or something falsy, which is filtered out below. The sentences are
  // read in this order.
  const notes = [
    whoseSearches(stores, site, property, reported).whoseSearches &&
      'Google counts this site together with others: these are the visits to all of them.',
    unknown && whyUnknown(gsc, site, unknown),
    current.clicks !== null &&
      areVisitsApart(stores, site, period.end!) &&
      "Google counts the visits at the site's present address apart, so they are left out.",
    isPartial && 'Some days are missing, so these totals are not directly comparable.',
    property && current.clicks !== null && onlyOneCountry(property.filterScope),
  ];
  return {
    current,
    previous,
    dataThrough: property?.dataThrough ?? null,
    note: notes.filter(Boolean).join(' ') || null,
  };
}

function whyUnknown(gsc: GscStore, site: SiteRow, { start, end, label }: EnquiryPeriod): string {
  if (!site.gsc_property?.trim()) {
    return 'The site is not linked to Google Search Console, so visits from Google are not known.';
  }
  // Figures under an earlier entry aren't added to the totals, but the reader is told that they
  // exist rather than that none were collected.
  const isKept = earlierSources(gsc, site).some(({ source_id }) => hasFigures(gsc, source_id, start!, end!));
  return isKept
    ? `The figures for ${label} belong to the site's earlier entry at Google, and are kept apart.`
    : `No figures from Google have been collected for ${label}.`;
}

function searchWindow(
  gsc: GscStore,
  property: SearchProperty | null,
  { start, end, label }: EnquiryPeriod,
): ClientReportSearchWindow {
  const known = property ? getShownDays(gsc, property, start!, end!) : [];
  // Without a known day the total is null, while known days without visits give 0. The notes above
  // rely on that difference.
  const total = (figure: 'clicks' | 'impressions') =>
    known.length > 0 ? sumOf(known, (day) => day[figure]) : null;
  // `totalDays` counts the whole period, first and last day included, so November gives 30 however
  // few days are known.
  return {
    label,
    start: start!,
    end: end!,
    clicks: total('clicks'),
    impressions: total('impressions'),
    knownDays: known.length,
    totalDays: datesBetween(start!, end!).length,
  };
}
