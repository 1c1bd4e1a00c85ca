import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { plainDate } from '#shared/plain-date.ts';
import { Sparkline } from '../../../components/charts/sparkline.tsx';
import { formatInt, formatPosition } from '../../../components/format/figures.ts';
import { formatMicros } from '../../../components/format/money.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import type { Column } from '../../../components/pieces/table.tsx';
import { ProvenancePopover } from '../../../components/provenance/provenance-popover.tsx';
import type { SortColumn } from '../model/portfolio-view.ts';
import type { PortfolioHealth } from '../use-portfolio-health.ts';
import { ChangeCell, ClicksCell } from './click-cells.tsx';
import { EnquiriesCell } from './enquiries-cell.tsx';
import { HealthCell } from './health-cell.tsx';
import { JumpColumns } from './jump-columns.tsx';
import { GroupCell, SiteCell } from './site-cells.tsx';

/**
 * "tight" has the trends read out over what stands beside them. "narrow" gives every column only what it needs, so that
 * all of them stay on the screen.
 */
export type Room = 'wide' | 'tight' | 'narrow';

interface ColumnOptions {
  rows: readonly PortfolioRow[];
  health: PortfolioHealth;
  onSelectSite: (siteUid: string) => void;
  room: Room;
}

interface SiteColumn extends Column<PortfolioRow> {
  id: SortColumn | 'group' | 'trend' | 'enquiries';
  /** Its width in a narrow window */
  narrow: number;
}

/** The width of a digit in the table's largest figures, in pixels */
const DIGIT = 8;

/** The columns of the portfolio's table. */
export function siteColumns({ rows, health, onSelectSite, room }: ColumnOptions): Column<PortfolioRow>[] {
  const hasReceipts = rows.some((row) => row.has_lead_receipts);
  const { problemsFirst } = health;
  const isNarrow = room === 'narrow';
  const longest = Math.max(...rows.map((row) => formatInt(row.gsc_clicks_28d ?? 0).length));
  const clicksWidth = { wide: Math.max(72, DIGIT * longest + 16), narrow: Math.max(56, DIGIT * longest + 8) };
  const columns: SiteColumn[] = [
    {
      id: 'site',
      heading: 'Site',
      beside: <JumpColumns />,
      tip: 'Sort by site name',
      sortable: true,
      // Names wrap, figures don't.
      narrow: Math.max(88, (hasReceipts ? 176 : 162) - clicksWidth.narrow),
      cell: (row) => <SiteCell row={row} onSelect={onSelectSite} />,
    },
    {
      id: 'health',
      heading: (
        <>
          Health
          <span className="unseen">
            {problemsFirst ? ', problems first' : ', press to sort problems first'}
          </span>
        </>
      ),
      tip: problemsFirst
        ? 'Sorted with problems first. Press to restore the usual order.'
        : 'Sort with problems first',
      sortable: true,
      pressed: problemsFirst,
      width: 124,
      narrow: 50,
      cell: ({ site_uid }) => <HealthCell health={health.byUid.get(site_uid)} />,
    },
    {
      id: 'group',
      heading: 'Group',
      width: 112,
      narrow: 102,
      cell: (row) => <GroupCell row={row} />,
    },
    {
      id: 'clicks',
      heading: 'Clicks',
      tip: 'Search Console clicks over the last 28 days',
      figure: true,
      sortable: true,
      width: clicksWidth.wide,
      narrow: clicksWidth.narrow,
      cell: (row) => <ClicksCell row={row} />,
    },
    {
      id: 'change',
      heading: 'Change',
      tip: 'Change in clicks compared with the previous 28 days',
      figure: true,
      sortable: true,
      width: 72,
      narrow: 58,
      cell: (row) => <ChangeCell row={row} />,
    },
    {
      id: 'trend',
      heading: 'Daily trend',
      beside: isNarrow ? undefined : trendEnd(rows),
      tip: 'Daily Search Console clicks, excluding brand searches when queries are classified. Gaps are unknown days.',
      ruledOff: true,
      width: room === 'wide' ? 174 : 122,
      narrow: 76,
      cell: ({ name, gsc_daily_sparkline: days }) => (
        <Sparkline
          values={days}
          width={isNarrow ? 60 : 90}
          height={25}
          ariaLabel={`${name} 28-day Search Console clicks, non-brand where classified`}
        />
      ),
    },
    {
      id: 'position',
      heading: 'Avg. pos.',
      tip: 'Average Search Console position',
      figure: true,
      sortable: true,
      width: 68,
      narrow: 38,
      cell: ({ gsc_avg_position_28d: position }) =>
        position === null ? (
          <NullValue reason="GSC average position unavailable" />
        ) : (
          formatPosition(position)
        ),
    },
    {
      id: 'findings',
      heading: 'Crawl issues',
      tip: 'Unresolved crawl findings',
      figure: true,
      sortable: true,
      width: 88,
      narrow: 44,
      cell: ({ pending_actions: findings }) =>
        findings > 0 ? (
          <StatusBadge tone="data" icon="none" label={formatInt(findings)} />
        ) : (
          <span className="muted">0</span>
        ),
    },
    {
      id: 'enquiries',
      heading: hasReceipts ? 'Verified enquiries' : 'Raw events (unverified)',
      tip: hasReceipts
        ? 'First-party verified lead receipts (unlinked rows remain explicitly tagged raw)'
        : 'Raw GA4 key events before verified lead receipt matching',
      figure: true,
      width: hasReceipts ? 124 : 150,
      narrow: hasReceipts ? 60 : 74,
      cell: (row) => <EnquiriesCell row={row} isBesideVerified={hasReceipts} />,
    },
    {
      id: 'spend',
      heading: 'Spend',
      tip: 'DataForSEO spend this month to date',
      figure: true,
      sortable: true,
      width: 82,
      narrow: 78,
      cell: ({ name, mtd_spend_micros: micros, provenance }) => (
        <ProvenancePopover
          provenance={provenance}
          title="DataForSEO spend this month"
          triggerLabel={`${formatMicros(micros)} DataForSEO spend this month, ${name}`}
        >
          <span className={micros === 0 ? 'muted' : undefined}>{formatMicros(micros)}</span>
        </ProvenancePopover>
      ),
    },
  ];
  return columns.map(({ narrow, ...column }) => (isNarrow ? { ...column, width: narrow } : column));
}

/** "to 6 Dec", when all trends end on one day: those of a site that lags a little end on its own last day. */
function trendEnd(rows: readonly PortfolioRow[]): string | undefined {
  const trends = rows.flatMap((row) => row.gsc_property_trend ?? []);
  const lags = rows.some(
    ({ gsc_property_trend: trend, gsc_daily_sparkline: days }) =>
      trend?.clicks.at(-1) === null && typeof days.at(-1) === 'number',
  );
  return trends[0] && !lags ? `to ${plainDate(trends[0].through, { year: false })}` : undefined;
}
