import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { getFirstShownDay, getPropertyDays } from '#engine/storage/warehouse/property-days.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { meaningful } from '#shared/history/count-change.ts';
import { type Period, periodsEnding, type TwoPeriods } from '#shared/history/periods.ts';
import { floors } from '#shared/history/source-coverage.ts';
import { plainDate } from '#shared/plain-date.ts';
import type {
  Compared,
  SearchMetrics,
  SearchPeriod,
  SiteSearchChanges,
} from '#shared/search/search-changes.ts';
import { isSearchStale } from '../../sites/is-search-stale.ts';
import { type SearchProperty, searchPropertyOf } from '../../sites/search-property.ts';
import { searchScope } from '../../sites/search-scope.ts';
import { whoseSearches } from '../../sites/whose-figures.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { isUsual, type Season } from '../usual-change.ts';
import { searchPeriod } from './search-period.ts';
import { searchSeason } from './search-season.ts';

/** A site's searches over its latest final days, against as many before them. */
export type LatestSearches = Omit<SiteSearchChanges, 'pages' | 'queries' | 'caveats'>;

/** Where the rows behind those figures are to be read. */
export interface ComparedProperty {
  property: SearchProperty;
  periods: TwoPeriods & { days: number };
  /** The figures of both. Null unless every day is known: other sums say nothing about a change. */
  whole: Compared | null;
  stale: boolean;
}

/**
 * The comparison, and what it was made of; the latter is null while there is no final day. It ends with the latest of
 * these, unless another day is given.
 */
export function latestSearches(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  days: number,
  now: Date,
  lastDay: string | null = null,
): { searches: LatestSearches; compared: ComparedProperty | null } {
  const { gsc } = stores;
  const property = searchPropertyOf(gsc, site);
  const dataThrough = property?.dataThrough ?? null;
  const searches = {
    siteUid: site.site_uid,
    days,
    property: site.gsc_property?.trim() || null,
    filterScope: property?.filterScope ?? searchScope(site),
    dataThrough,
  };
  if (property === null || dataThrough === null) {
    const next = searches.property
      ? 'Collect its Search Console history, or wait for tomorrow morning.'
      : "Link a Search Console property in the site's settings.";
    const unknown = { previous: null, current: null, clicksChange: null, impressionsChange: null };
    return { searches: { ...searches, ...unknown, next }, compared: null };
  }
  const periods = { days, ...periodsEnding(lastDay ?? dataThrough, days) };
  const figures = (period: Period) => searchPeriod(gsc, property, period);
  const [previous, current] = [figures(periods.previous), figures(periods.current)];
  const [before, after] = [wholeFigures(previous, days), wholeFigures(current, days)];
  const whole = before && after && { previous: before, current: after };
  const stale = isSearchStale(dataThrough, now);
  return {
    searches: {
      ...searches,
      previous,
      current,
      ...whoseSearches(stores, site, property, {
        startDate: previous.startDate,
        endDate: current.endDate,
      }),
      clicksChange: whole && whole.current.clicks - whole.previous.clicks,
      impressionsChange: whole && whole.current.impressions - whole.previous.impressions,
      next:
        whole && !stale
          ? nextStep(whole, () => searchSeason(gsc, property, periods))
          : gapStep(gsc, property, periods, now),
    },
    compared: { property, periods, whole, stale },
  };
}

function wholeFigures(
  { knownDays, clicks, impressions, position }: SearchPeriod,
  days: number,
): SearchMetrics | null {
  return knownDays === days && clicks !== null && impressions !== null
    ? { clicks, impressions, position }
    : null;
}

/**
 * What to do where the latest days are missing, or some of two periods are unknown. Those that have been collected all the
 * same lie before Google first showed the property.
 */
export function gapStep(
  gsc: GscStore,
  property: SearchProperty,
  periods: ComparedProperty['periods'],
  now: Date,
): string {
  const { dataThrough } = property;
  if (dataThrough !== null && isSearchStale(dataThrough, now)) {
    return `Find out why no searches have come in since ${plainDate(dataThrough)}.`;
  }
  const { previous, current, days } = periods;
  const collected = getPropertyDays(gsc, property, previous.startDate, current.endDate);
  return collected.length === 2 * days
    ? `Wait for enough to compare: the site's Search Console property has figures only since ${plainDate(getFirstShownDay(gsc, property))}.`
    : 'Collect the days that are missing before comparing the periods.';
}

function nextStep(whole: Compared, season: () => Season): string | null {
  const [previous, current] = [whole.previous.clicks, whole.current.clicks];
  const isLoss = current < previous && meaningful(previous, current, floors.clicks);
  return isLoss && !isUsual({ previous, current }, season())
    ? 'Investigate which pages and searches lost clicks.'
    : null;
}
