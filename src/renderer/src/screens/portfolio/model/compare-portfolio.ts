import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { normaliseGscProperty } from '#shared/google-properties.ts';
import { sum, sumOf } from '#shared/sum.ts';
import { plural } from '../../../components/format/figures.ts';
import type { PeriodDays } from './portfolio-view.ts';
import { byName } from './sort-portfolio.ts';

/** The clicks of one site in two periods */
export interface SiteMovement {
  row: PortfolioRow;
  current: number;
  previous: number;
  change: number;
}

/** The clicks of many sites in the latest period and the one before. */
export interface PortfolioComparison {
  days: PeriodDays;
  /** The last day of all trends; empty when no site has one. */
  through: string;
  /** How the sites moved whose clicks can be compared, by uid */
  movements: ReadonlyMap<string, SiteMovement>;
  /** Why the other sites can't be compared, by uid */
  excluded: ReadonlyMap<string, string>;
  /** Null when no site counts */
  current: number | null;
  previous: number | null;
  /** All sites' clicks day by day through both periods, oldest first; null without trends. */
  series: readonly number[] | null;
  /** The countries in which the clicks were counted, in words */
  scope: string;
}

interface Totals {
  current: number;
  previous: number;
  /** Both periods; null where the site came without them. */
  daily: readonly number[] | null;
}

const MOST_LEADERS = 3;

/** Adds up the sites that have two whole periods up to the same day. Each property counts once. */
export function comparePortfolio(rows: readonly PortfolioRow[], days: PeriodDays): PortfolioComparison {
  const lastDays = rows.flatMap((row) => row.gsc_property_trend?.through ?? []);
  const through = lastDays.sort().at(-1) ?? '';
  const movements = new Map<string, SiteMovement>();
  const excluded = new Map<string, string>();
  const properties = new Set<string>();
  const scopes = new Set<string>();
  const series = Array.from({ length: 2 * days }, () => 0);

  for (const row of rows.toSorted(widestFirst)) {
    const totals = through ? trendTotals(row, through, days) : periodTotals(row, days);
    const property = row.gsc_coverage?.property && normaliseGscProperty(row.gsc_coverage.property);
    if (typeof totals === 'string') {
      excluded.set(row.site_uid, totals);
    } else if (property && properties.has(property)) {
      excluded.set(row.site_uid, 'Property already counted');
    } else {
      if (property) properties.add(property);
      scopes.add(row.gsc_coverage?.filterScope ?? 'unknown');
      for (const [day, clicks] of (totals.daily ?? []).entries()) series[day]! += clicks;
      const { current, previous } = totals;
      movements.set(row.site_uid, { row, current, previous, change: current - previous });
    }
  }

  const counted = [...movements.values()];
  const total = (period: 'current' | 'previous') =>
    counted.length > 0 ? sumOf(counted, (movement) => movement[period]) : null;
  return {
    days,
    through,
    movements,
    excluded,
    current: total('current'),
    previous: total('previous'),
    series: through && counted.length > 0 ? series : null,
    scope: searchScope(scopes.size === 1 ? [...scopes][0] : undefined),
  };
}

export function searchScope(scope: string | undefined): string {
  if (scope === 'unfiltered') return 'All countries';
  return /^country:(.+)/.exec(scope ?? '')?.[1]?.toUpperCase() ?? 'Site filters';
}

/** The sites whose clicks moved most, either way. */
export function largestChanges(
  rows: readonly PortfolioRow[],
  comparison = comparePortfolio(rows, 28),
): { compared: number; leaders: SiteMovement[] } {
  const movements = [...comparison.movements.values()];
  const leaders = movements
    .toSorted((a, b) => Math.abs(b.change) - Math.abs(a.change) || byName(a.row, b.row))
    .slice(0, MOST_LEADERS);
  return { compared: movements.length, leaders };
}

/** Where two sites share a property, the one with all its countries first, or else the one whose own clicks they are. */
function widestFirst(a: PortfolioRow, b: PortfolioRow): number {
  const narrowed = (row: PortfolioRow) => Number(row.gsc_coverage?.filterScope !== 'unfiltered');
  const shared = (row: PortfolioRow) => Number(row.gsc_coverage?.whoseSearches !== undefined);
  return narrowed(a) - narrowed(b) || shared(a) - shared(b) || (a.site_uid < b.site_uid ? -1 : 1);
}

/** The site's own clicks day by day, or the words that say why they can't be compared. */
function trendTotals(row: PortfolioRow, through: string, days: PeriodDays): Totals | string {
  const trend = row.gsc_property_trend;
  if (!trend) return 'Daily clicks unavailable';
  if (trend.through !== through) return 'Different reporting dates';
  const daily = trend.clicks.slice(-2 * days).filter((clicks) => clicks !== null);
  const missing = 2 * days - daily.length;
  if (missing > 0) {
    return row.gsc_coverage?.state === 'no_property'
      ? 'No linked property'
      : `${plural(missing, 'day')} missing`;
  }
  return { previous: sum(daily.slice(0, days)), current: sum(daily.slice(days)), daily };
}

/** For a service that doesn't send daily clicks yet. */
function periodTotals(row: PortfolioRow, days: PeriodDays): Totals | string {
  const { gsc_clicks_28d: current, gsc_clicks_prev_28d: previous } = row;
  if (days !== 28 || current === null || previous === null) return 'Incomplete comparison';
  return { current, previous, daily: null };
}
