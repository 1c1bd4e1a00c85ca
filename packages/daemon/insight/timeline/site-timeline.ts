import { getCoverage } from '#engine/storage/warehouse/coverage.ts';
import { getDailySiteTotals } from '#engine/storage/warehouse/daily-figures.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { keptUntilChanged } from '#engine/storage/warehouse/kept-answers.ts';
import { getShownDays, type PropertyDay } from '#engine/storage/warehouse/property-days.ts';
import { listGa4Daily } from '#engine/storage/workspace/ga4-daily.ts';
import { listChangedPages, type PageContentHashRow } from '#engine/storage/workspace/page-content-hashes.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import type { ContentHash, TimelineDay } from '#shared/daemon-registry/outputs/flight-parts.ts';
import type { SiteTimeline } from '#shared/daemon-registry/outputs/site-lenses.ts';
import type { Period } from '#shared/history/periods.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { sumOf } from '#shared/sum.ts';
import { analyticsProperty } from '../../collect/analytics/analytics-property.ts';
import { dailyEnquiries } from '../../enquiries/summarise-enquiries.ts';
import { siteHolidays } from '../../holidays/site-holidays.ts';
import { timelineNotes } from '../../notes/timeline-notes.ts';
import { requireSite } from '../../sites/require-site.ts';
import { type SearchActivity, searchCoverage } from '../../sites/search-coverage.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import { segmentationOf } from '../../sites/segmentation.ts';
import { whoseSearches, whoseVisits } from '../../sites/whose-figures.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { snapshotProvenance } from '../snapshot-provenance.ts';
import { classificationOf, type ListedQueries, listedQueries, searchSegments } from './search-segments.ts';

export interface TimelineRequest {
  siteUid: string;
  rangeDays?: number | undefined;
  activity: SearchActivity;
  now: Date;
}

/** What Search Console looks back, in days */
const USUAL_DAYS = 485;
/** Whoever asks for so many days or more means all there are, from the first that is stored. */
const ALL_DAYS = 3650;
/** The marks of one day lie on top of each other. In all, an answer has room for so many, beside ten years of days. */
const MOST_CHANGED_PAGES = { ofEachDay: 10, inAll: 5000 };

/** A site's days, and what to read them with. The window ends with the latest day that any source has figures for. */
export function siteTimeline(
  { gsc, workspace }: TaskStores,
  { siteUid, rangeDays = USUAL_DAYS, activity, now }: TimelineRequest,
): SiteTimeline {
  const site = requireSite(workspace, { siteUid });
  const today = pacificDateOf(now);
  const property = searchPropertyOf(gsc, site);
  const visits = visitsByDay(workspace, site, addDays(today, 1 - ALL_DAYS), today);
  const endDate = latest(property?.dataThrough ?? null, [...visits.keys()].at(-1) ?? null) ?? today;
  const earliest = addDays(endDate, 1 - Math.min(rangeDays, ALL_DAYS));
  const coverage = property ? getCoverage(gsc, property.sourceId, property.filterScope) : null;
  const startDate =
    rangeDays < ALL_DAYS ? earliest : firstStored(earliest, endDate, coverage?.coveredFrom, visits);
  const window = { startDate, endDate };

  const segmentation = segmentationOf(workspace, site);
  const rules = site.gsc_ruleset_hash;
  const queries = property && rules ? keptQueries(gsc, property, rules, window) : null;
  const totals = property ? getShownDays(gsc, property, startDate, endDate) : [];
  const days = datesBetween(startDate, endDate);
  const notes = timelineNotes(workspace, { siteUid, from: startDate, to: today });
  const { holidays, coverage: holidayCoverage } = siteHolidays(workspace, siteUid, startDate, today);
  return {
    siteUid,
    rangeDays: days.length,
    ...window,
    gscCoverage: {
      ...searchCoverage(gsc, site, property, activity, coverage),
      ...whoseSearches({ gsc, workspace }, site, property, window),
    },
    ...whoseVisits(workspace, site),
    timeline: timelineDays(days, {
      totals: new Map(totals.map((day) => [day.date, day])),
      queries: new Map(queries?.days.map((day) => [day.date, day])),
      visits,
      enquiriesOn: dailyEnquiries(workspace, site, window),
    }),
    segments: searchSegments(
      days.length,
      totals,
      property && pageTotals(gsc, property, window, totals),
      queries,
      classificationOf(Boolean(site.brand_exclude_regex), segmentation, rules !== null),
    ),
    contentHashes: listChangedPages(workspace, siteUid, startDate, MOST_CHANGED_PAGES).map(contentHash),
    annotations: notes,
    holidays,
    holidayCoverage,
    provenance: snapshotProvenance(workspace, siteUid),
  };
}

interface DaySources {
  totals: ReadonlyMap<string, { clicks: number; impressions: number; position: number }>;
  queries: ReadonlyMap<string, ListedQueries['days'][number]>;
  visits: ReturnType<typeof visitsByDay>;
  enquiriesOn: (date: string) => number | null;
}

function timelineDays(
  days: readonly string[],
  { totals, queries, visits, enquiriesOn }: DaySources,
): TimelineDay[] {
  return days.map((date) => {
    const total = totals.get(date);
    const listed = queries.get(date);
    const visit = visits.get(date);
    return {
      date,
      gscClicks: total?.clicks ?? null,
      gscImpressions: total?.impressions ?? null,
      // Shown to nobody, the site had no position.
      gscPosition: total && total.impressions > 0 ? total.position : null,
      gscNonBrandClicks: listed?.nonBrandClicks ?? null,
      gscNonBrandImpressions: listed?.nonBrandImpressions ?? null,
      ga4OrganicSessions: visit?.organic_sessions ?? null,
      ga4KeyEventsRaw: visit?.key_events_raw ?? null,
      verifiedLeads: enquiriesOn(date),
    };
  });
}

/** Reading every query of a year takes long, and the owner goes back and forth between sites and ranges. */
function keptQueries(
  gsc: GscStore,
  property: SearchProperty,
  rulesetHash: string,
  window: { startDate: string; endDate: string },
): ListedQueries {
  const { siteUid, sourceId, filterScope } = property;
  const key = ['listed queries', siteUid, sourceId, filterScope, rulesetHash, ...Object.values(window)].join(
    ' ',
  );
  return keptUntilChanged(gsc, key, () => listedQueries(gsc, property, rulesetHash, window));
}

/** The total by page of the days whose total by property is known, so that the two can be compared. */
function pageTotals(gsc: GscStore, property: SearchProperty, window: Period, totals: readonly PropertyDay[]) {
  const { siteUid, sourceId } = property;
  const isKnown = new Set(totals.map(({ date }) => date));
  const days = getDailySiteTotals(gsc, siteUid, { ...window, sourceId, anchorKind: 'page' }).filter(
    ({ date }) => isKnown.has(date),
  );
  if (days.length === 0) return null;
  return {
    clicks: sumOf(days, ({ clicks }) => clicks),
    impressions: sumOf(days, ({ impressions }) => impressions),
  };
}

/** A day that Google Analytics has not reported has no figures. */
function visitsByDay(workspace: WorkspaceStore, site: SiteRow, startDate: string, endDate: string) {
  const propertyId = analyticsProperty(site);
  const days = propertyId ? listGa4Daily(workspace, site.site_uid, { propertyId, startDate, endDate }) : [];
  return new Map(days.filter(({ reported }) => reported === 1).map((day) => [day.date, day]));
}

function firstStored(
  earliest: string,
  endDate: string,
  searchFrom: string | null | undefined,
  visits: ReadonlyMap<string, unknown>,
): string {
  const [visitsFrom] = visits.keys();
  const stored = [searchFrom, visitsFrom].filter((date) => date !== null && date !== undefined).sort();
  const first = stored[0] ?? endDate;
  return first > earliest ? first : earliest;
}

function latest(a: string | null, b: string | null): string | null {
  return a !== null && (b === null || a > b) ? a : b;
}

function contentHash(page: PageContentHashRow): ContentHash {
  const { observed_at, page_url, http_status, raw_html_sha256, hydrated_text_sha256 } = page;
  const { title, h1, canonical_url, word_count } = page;
  return {
    observed_at,
    page_url,
    http_status,
    raw_html_sha256,
    hydrated_text_sha256,
    title,
    h1,
    canonical_url,
    word_count,
    changed: true,
  };
}
