import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { SiteHealthState } from '#shared/inbox/inbox-vocabulary.ts';
import type { Sort } from '../../../components/pieces/table.tsx';

export type SortColumn = 'site' | 'clicks' | 'change' | 'position' | 'findings' | 'spend' | 'health';
export type PortfolioSort = Sort<SortColumn>;

/** Days in each of the two periods that are compared */
export type PeriodDays = 7 | 28;

export type GroupChoice = PortfolioRow['client_group'] | 'all';
export type HealthChoice = SiteHealthState | 'all';

/** What the owner chose to see of the portfolio. */
export interface PortfolioView {
  group: GroupChoice;
  search: string;
  /** Empty for all */
  tag: string;
  days: PeriodDays;
  health: HealthChoice;
  sort: PortfolioSort | null;
}

export const DEFAULT_VIEW: PortfolioView = {
  group: 'all',
  search: '',
  tag: '',
  days: 28,
  health: 'all',
  sort: null,
};

/** A to Z, the best position, problems: there the smallest comes first. Elsewhere the largest does. */
const SMALLEST_FIRST: ReadonlySet<SortColumn> = new Set(['site', 'position', 'health']);

/** Pressing a heading again turns the order round, and then takes it away. */
export function nextSort(sort: PortfolioSort | null, column: SortColumn): PortfolioSort | null {
  const [first, second] = SMALLEST_FIRST.has(column)
    ? (['ascending', 'descending'] as const)
    : (['descending', 'ascending'] as const);
  if (sort?.column !== column) return { column, direction: first };
  // Nobody looks for the sites without problems first.
  return column === 'health' || sort.direction === second ? null : { column, direction: second };
}

/** Whether sites may be hidden. */
export function isFiltered({ group, search, tag, health }: PortfolioView): boolean {
  return group !== 'all' || tag !== '' || search !== '' || health !== 'all';
}
