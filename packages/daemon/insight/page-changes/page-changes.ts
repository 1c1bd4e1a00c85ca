/*
 * Turns the changes between successive page checks into the list that a caller sees, each with its
 * release, its new page if there is one, and its searches on both sides. The changes are found
 * once for the whole site, then narrowed to one unlogged day if asked, and cut to the most that
 * are listed. Search figures come from a function made once per call, which holds the site and its
 * property. Figures that aren't completely known stay null, so that they can't be taken for a
 * loss.
 */
import { UNFILTERED } from '#engine/storage/warehouse/partition-rules.ts';
import { shownAddresses } from '#engine/storage/warehouse/shown-addresses.ts';
import { getWatchedSearchRows } from '#engine/storage/warehouse/window-figures.ts';
import {
  listPageContentHashes,
  type PageContentHashRow,
} from '#engine/storage/workspace/page-content-hashes.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays } from '#shared/calendar-day.ts';
import type {
  PageChange,
  PageChanges,
  PageChangesInput,
  PageObservation,
} from '#shared/history/page-changes.ts';
import { type Period, periodEnding } from '#shared/history/periods.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { pageAddresses, pathOnSite, withoutIndexFile } from '#shared/page-address.ts';
import { sumOf } from '#shared/sum.ts';
import { timeZoneOf } from '../../sites/day-of-site.ts';
import { isSearchStale } from '../../sites/is-search-stale.ts';
import { requireSite } from '../../sites/require-site.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import { withoutParameters } from '../../sites/without-parameters.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { periodCoverage } from '../search/row-coverage.ts';
import { type FoundChange, foundChanges, linksOf } from './found-changes.ts';
import { newPageOf } from './new-page.ts';

/**
 * The total still counts those beyond this.
 */
const MOST_LISTED = 60;
const MOST_LINKS = 20;
/** Days of searches on either side of the time in which the page changed */
const DAYS = 7;

/** What successive checks of a site's pages found different, and how each page did in search before and after. */
export function pageChanges(
  { gsc, workspace }: TaskStores,
  { siteUid, unloggedDay, now }: PageChangesInput & { now: Date },
): PageChanges {
  const site = requireSite(workspace, { siteUid });
  const property = searchPropertyOf(gsc, site);
  const through = property?.dataThrough ?? null;
  // Kept whole beside the narrowed list: newPageOf looks among the other pages' changes of that
  // day for the same new link, and a logged or unlisted one counts there too.
  const all = foundChanges(workspace, site, now);
  const held = unloggedDay ? all.filter(({ day, release }) => day === unloggedDay && !release) : all;
  const performance = pagePerformance(gsc, site, property, now);
  // The cut comes before the mapping, so the queries for new pages and searches run for at most 60
  // changes.
  return {
    siteUid,
    timeZone: timeZoneOf(site),
    property: site.gsc_property,
    dataThrough: through,
    stale: through !== null && isSearchStale(through, now),
    latestObservedAt: listPageContentHashes(workspace, siteUid, null, 1, 'site')[0]?.observed_at ?? null,
    total: held.length,
    changes: held
      .slice(0, MOST_LISTED)
      .map((change) => shownChange(change, newPageOf(workspace, change, all, now), performance(change))),
  };
}

function shownChange(
  change: FoundChange,
  newPage: string | null,
  performance: PageChange['performance'],
): PageChange {
  const { before, after, release } = change;
  // Two addresses that differ only in their parameters get the same url and path here. The variant
  // is what still tells them apart.
  const { url, path, variant } = withoutParameters(change.url);
  return {
    url,
    path,
    ...(variant !== null && { queryOmitted: true, variant }),
    day: change.day,
    previousDay: change.previousDay,
    observedAt: after.observed_at,
    previousObservedAt: before.observed_at,
    fields: change.fields,
    before: observation(before),
    after: observation(after),
    links: changedLinks(before, after),
    ...(newPage !== null && { newPage }),
    release: release && { id: String(release.id), title: release.label, date: release.release_date },
    performance,
  };
}

function observation(page: PageContentHashRow): PageObservation {
  return {
    title: page.title,
    h1: page.h1,
    canonical: page.canonical_url && withoutParameters(page.canonical_url).url,
    wordCount: page.word_count,
    textHash: page.raw_visible_text_sha256,
  };
}

/** Null when the links of one of the two checks aren't known. */
function changedLinks(before: PageContentHashRow, after: PageContentHashRow): PageChange['links'] {
  // Must come before linksOf, which would read null as an empty set: every link of the other check
  // would then seem added or removed.
  if (before.internal_links_json === null || after.internal_links_json === null) return null;
  const [was, is] = [linksOf(before), linksOf(after)];
  const added = [...is.difference(was)];
  const removed = [...was.difference(is)];
  // The counts are of the full lists, so 50 added links show as 20 with a count of 50.
  return {
    added: added.slice(0, MOST_LINKS),
    removed: removed.slice(0, MOST_LINKS),
    addedCount: added.length,
    removedCount: removed.length,
  };
}

/** Looks up a changed page's searches. Between the two checks nobody knows which page was found, so that is left out. */
function pagePerformance(
  gsc: TaskStores['gsc'],
  site: SiteRow,
  property: SearchProperty | null,
  now: Date,
): (change: FoundChange) => PageChange['performance'] {
  return ({ url, before, after }) => {
    // Search Console's days are Pacific ones, so a check early in the UTC day belongs to the day
    // before.
    const firstDay = pacificDateOf(new Date(before.observed_at));
    const lastDay = pacificDateOf(new Date(after.observed_at));
    // With checks on 18 and 22 November, before is the 11th to the 17th and after the 23rd to the
    // 29th. Both days of the checks are left out too.
    const periods = {
      before: periodEnding(addDays(firstDay, -1), DAYS),
      after: periodEnding(addDays(lastDay, DAYS), DAYS),
    };
    const nothing = (period: Period) => ({ ...period, knownDays: 0, clicks: null, impressions: null });
    if (!property) {
      return { state: 'unlinked', before: nothing(periods.before), after: nothing(periods.after) };
    }
    // Google counts a page under the address that it names as its own.
    const own = pathOnSite(site, url);
    const canonical = after.canonical_url && pathOnSite(site, after.canonical_url);
    // A canonical address that has no path on this site falls back to the page's own.
    const named = canonical ?? own ?? URL.parse(url)!.pathname;
    const shownAt = (path: string) => shownAddresses(gsc, pageAddresses(site, path).slice(0, 1)).flat();
    // A crawl reads an index file in its folder's place where a link leads to it first.
    const shown = shownAt(named);
    // The folder is tried only if searches don't know the named path. If they know neither, the
    // folder's path is measured and can be reported as measuredPath.
    const path = shown.length > 0 ? named : withoutIndexFile(named);
    const addresses = path === named ? shown : shownAt(path);
    const measure = (period: Period) => measuredPeriod(gsc, property, addresses, period);
    const measured = { before: measure(periods.before), after: measure(periods.after) };
    const isWhole = measured.before.clicks !== null && measured.after.clicks !== null;
    // Days compare as text. Without any data yet the empty string sorts before every date, so the
    // period is awaited.
    const isAwaited = periods.after.endDate > (property.dataThrough ?? '');
    const isLate = property.dataThrough !== null && isSearchStale(property.dataThrough, now);
    // Waiting promises that the figures will still come. Once the data is stale, or reaches past
    // the period and still has gaps, the state is incomplete instead.
    return {
      state: isWhole ? 'ready' : isAwaited && !isLate ? 'waiting' : 'incomplete',
      ...(path !== own && { measuredPath: path.replace(/\?.*$/s, '') }),
      ...measured,
    };
  };
}

/** A page without a row had no clicks, as long as every row of every day is there. */
function measuredPeriod(
  gsc: TaskStores['gsc'],
  { siteUid, sourceId }: SearchProperty,
  addresses: string[],
  period: Period,
): PageChange['performance']['before'] {
  const { startDate, endDate } = period;
  const coverage = periodCoverage(gsc, sourceId, { grain: 'page', filterScope: UNFILTERED }, period);
  const knownDays = coverage.finalDays - coverage.truncatedDays;
  // A truncated day lacks some rows, so it doesn't count as known. With 6 of 7 days the sum would
  // be too low, and null says so.
  if (knownDays < DAYS) return { startDate, endDate, knownDays, clicks: null, impressions: null };
  const rows = getWatchedSearchRows(
    gsc,
    siteUid,
    sourceId,
    'page',
    addresses,
    startDate,
    endDate,
    UNFILTERED,
  );
  return {
    startDate,
    endDate,
    knownDays,
    clicks: sumOf(rows, ({ clicks }) => clicks),
    impressions: sumOf(rows, ({ impressions }) => impressions),
  };
}
