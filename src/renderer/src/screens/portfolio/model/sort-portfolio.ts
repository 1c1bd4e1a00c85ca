import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { compareNames } from '#shared/compare-names.ts';
import { LOCALE } from '#shared/plain-date.ts';
import type { PortfolioSort, SortColumn } from './portfolio-view.ts';

type MeasuredColumn = Exclude<SortColumn, 'site' | 'health'>;
type Row = Pick<
  PortfolioRow,
  | 'name'
  | 'gsc_clicks_28d'
  | 'gsc_clicks_prev_28d'
  | 'gsc_avg_position_28d'
  | 'pending_actions'
  | 'mtd_spend_micros'
>;

/** For lists that break a tie by name. */
export function byName(a: { name: string }, b: { name: string }): number {
  return a.name.localeCompare(b.name, LOCALE);
}

/** What a row is sorted by. Null is unknown. */
export function measure(row: Row, column: MeasuredColumn): number | null {
  switch (column) {
    case 'clicks':
      return row.gsc_clicks_28d;
    case 'position':
      return row.gsc_avg_position_28d;
    case 'findings':
      return row.pending_actions;
    case 'spend':
      return row.mtd_spend_micros;
    case 'change':
      return growth(row.gsc_clicks_prev_28d, row.gsc_clicks_28d);
  }
}

/** Without a sort, and for that by health, the rows keep the order they came in. */
export function sortPortfolio<Site extends Row>(
  rows: readonly Site[],
  sort: PortfolioSort | null,
): readonly Site[] {
  if (sort === null || sort.column === 'health') return rows;
  const { column, direction } = sort;
  const sign = direction === 'ascending' ? 1 : -1;
  if (column === 'site') return rows.toSorted((a, b) => sign * compareNames(a, b));
  return rows.toSorted((a, b) => {
    const [one, other] = [measure(a, column), measure(b, column)];
    if (one === other) return 0;
    if (one === null) return 1;
    if (other === null) return -1;
    // Not their difference: that of two infinite ones is no number.
    return one < other ? -sign : sign;
  });
}

function growth(previous: number | null, latest: number | null): number | null {
  if (previous === null || latest === null) return null;
  if (previous === 0) return latest === 0 ? 0 : Number.POSITIVE_INFINITY;
  return (latest - previous) / previous;
}
