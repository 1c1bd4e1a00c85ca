/*
 * Works out what the portfolio shows of each site's searches from the collected days in the
 * warehouse. `latestFigures` reads the days of all sites first, since only together do they give
 * the common day up to which they are compared; periods and trends are then cut from those same
 * days without reading them again. `searchFigures` adds how complete the collecting is and whose
 * figures they are. A number that can't be known is null, never 0.
 */
import { getCoverage } from '#engine/storage/warehouse/coverage.ts';
import type { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import {
  getNonBrandClicks,
  getPropertyDays,
  type PropertyDay,
  sinceShown,
} from '#engine/storage/warehouse/property-days.ts';
import { listSites, type SiteRow } from '#engine/storage/workspace/sites.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import type { PortfolioRow } from '#shared/daemon-registry/outputs/portfolio.ts';
import { periodEnding } from '#shared/history/periods.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { type SearchActivity, searchCoverage } from '../sites/search-coverage.ts';
import { type SearchProperty, searchPropertyOf } from '../sites/search-property.ts';
import { whoseSearches } from '../sites/whose-figures.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { commonSearchDay, MOST_DAYS_BACK } from './common-search-day.ts';

type PeriodFigures = Pick<
  PortfolioRow,
  | 'gsc_clicks_28d'
  | 'gsc_clicks_prev_28d'
  | 'gsc_impressions_28d'
  | 'gsc_avg_position_28d'
  | 'gsc_daily_sparkline'
>;
type Trend = Pick<PortfolioRow, 'gsc_property_trend'>;
export type SearchFigures = PeriodFigures & Trend & Pick<PortfolioRow, 'gsc_coverage'>;

/** The collected days of one property by date. */
type Days = ReadonlyMap<string, PropertyDay>;

/**
 * A site gets one only when its property has a last collected day. Both maps come from a single
 * read of the warehouse.
 */
interface CollectedSite {
  site: SiteRow;
  property: SearchProperty;
  days: Days;
  /** Those since Google first showed the site: all but the latest total goes by them. */
  shown: Days;
}

const PERIOD = 28;
/**
 * The trend spans the latest period and the one before it, 56 days.
 */
const TREND = 2 * PERIOD;
/** A site that lags no further behind the others shows its own latest days. */
const MOST_DAYS_BEHIND = 7;

/** What a site does that was added a moment ago */
const IDLE: SearchActivity = { isCollecting: false, stop: null };

const UNKNOWN: PeriodFigures = {
  gsc_clicks_28d: null,
  gsc_clicks_prev_28d: null,
  gsc_impressions_28d: null,
  gsc_avg_position_28d: null,
  gsc_daily_sparkline: [],
};

/** What the portfolio shows of every site's searches. `activity` tells how it goes with collecting them, by site. */
export function searchFigures(
  { gsc, workspace }: TaskStores,
  activity: ReadonlyMap<string, SearchActivity>,
): Map<string, SearchFigures> {
  const sites = listSites(workspace).map((site) => ({ site, property: searchPropertyOf(gsc, site) }));
  const latest = latestFigures(gsc, sites);
  return new Map(
    sites.map(({ site, property }) => {
      // Missing from `latest` is a site with a linked property but no collected day, or every site
      // while none has a day. Such a site gets no trend at all, whereas one without a linked
      // property gets a trend of nulls.
      const figures = latest.get(site.site_uid) ?? UNKNOWN;
      // Counting takes a while, and tells most where a total is unknown.
      const gaps =
        property && figures.gsc_clicks_28d === null
          ? getCoverage(gsc, property.sourceId, property.filterScope)
          : null;
      return [
        site.site_uid,
        {
          ...figures,
          gsc_coverage: {
            ...searchCoverage(gsc, site, property, activity.get(site.site_uid) ?? IDLE, gaps),
            ...whoseLatest({ gsc, workspace }, site, property),
          },
        },
      ];
    }),
  );
}

function whoseLatest(
  stores: Pick<TaskStores, 'gsc' | 'workspace'>,
  site: SiteRow,
  property: SearchProperty | null,
) {
  // This goes by the property's own last day, not by the common one, and covers the 56 days up to
  // it.
  const endDate = property?.dataThrough;
  return endDate ? whoseSearches(stores, site, property, periodEnding(endDate, TREND)) : {};
}

function latestFigures(
  gsc: GscStore,
  sites: { site: SiteRow; property: SearchProperty | null }[],
): Map<string, PeriodFigures & Trend> {
  const lastDays = sites.flatMap(({ property }) => property?.dataThrough ?? []);
  // Dates written as year-month-day sort as text in the order of time, so the last is the newest.
  const newest = lastDays.sort().at(-1);
  if (newest === undefined) return new Map();

  const oldest = addDays(newest, -MOST_DAYS_BACK);
  const collected = sites.flatMap(({ site, property }): CollectedSite[] => {
    if (!property?.dataThrough) return [];
    // The common day can be as early as 35 days before the newest, and its trend starts 55 days
    // before that. So reading begins 90 days before the newest.
    const days = getPropertyDays(gsc, property, addDays(oldest, 1 - TREND), newest);
    return [{ site, property, days: byDate(days), shown: byDate(sinceShown(gsc, property, days)) }];
  });
  const through = commonSearchDay(
    collected.map(({ days }) => days),
    newest,
  );
  const figures = collected.map((site): [string, PeriodFigures & Trend] => [
    site.site.site_uid,
    { ...periodUpTo(gsc, site, through), ...trendUpTo(site.shown, through) },
  ]);
  // A site without a property is known to have nothing to compare.
  const unlinked = sites
    .filter(({ site }) => !site.gsc_property?.trim())
    .map(({ site }): [string, PeriodFigures & Trend] => [
      site.site_uid,
      { ...UNKNOWN, ...trendUpTo(new Map(), through) },
    ]);
  return new Map([...figures, ...unlinked]);
}

/**
 * A day without figures stays in the list as null. So the list has 56 entries for each site, and
 * the same place in two lists means the same date.
 */
function trendUpTo(days: Days, through: string): Trend {
  const clicks = datesUpTo(through, TREND).map((date) => days.get(date)?.clicks ?? null);
  return { gsc_property_trend: { through, clicks } };
}

function periodUpTo(gsc: GscStore, collected: CollectedSite, end: string): PeriodFigures {
  const { days, shown } = collected;
  // With a common day of 2026-03-20 and a site whose newest day is 2026-03-17, the period runs
  // from 2026-02-18 to 2026-03-17 and the one before ends on 2026-02-17. A site with no day in
  // this window keeps the common day, and its latest totals come out as null.
  const last = datesBetween(addDays(end, -MOST_DAYS_BEHIND), end).findLast((date) => days.has(date)) ?? end;
  const latest = periodTotals(days, last);
  return {
    gsc_clicks_28d: latest.clicks,
    gsc_clicks_prev_28d: periodTotals(shown, addDays(last, -PERIOD)).clicks,
    gsc_impressions_28d: latest.impressions,
    gsc_avg_position_28d: latest.position,
    gsc_daily_sparkline: dailyClicks(gsc, collected, datesUpTo(last, PERIOD)),
  };
}

/** Without the searches for the brand itself, where these are told apart. */
function dailyClicks(
  gsc: GscStore,
  { site, property, shown }: CollectedSite,
  dates: string[],
): (number | null)[] {
  const { gsc_ruleset_hash: ruleset, brand_exclude_regex: brand } = site;
  if (!ruleset || !brand) return dates.map((date) => shown.get(date)?.clicks ?? null);
  // `dates` holds the 28 days of a period here, so its first and last exist. An empty list would
  // break this call.
  const clicks = getNonBrandClicks(gsc, property, ruleset, dates[0]!, dates.at(-1)!);
  return dates.map((date) => clicks.get(date) ?? null);
}

/** Nobody knows the totals of a period when one of its days is missing. */
function periodTotals(days: Days, last: string) {
  // Missing days drop out here, so the count tells whether the period is whole. With 27 of 28 days
  // all three totals are null, rather than a sum that is too low and looks like a loss.
  const known = datesUpTo(last, PERIOD).flatMap((date) => days.get(date) ?? []);
  return known.length === PERIOD ? searchTotals(known) : { clicks: null, impressions: null, position: null };
}

function byDate(days: readonly PropertyDay[]): Days {
  return new Map(days.map((day) => [day.date, day]));
}

/**
 * `last` counts as one of the days, hence `1 - count`: 28 days up to 2026-03-28 begin on
 * 2026-03-01.
 */
function datesUpTo(last: string, count: number): string[] {
  return datesBetween(addDays(last, 1 - count), last);
}
