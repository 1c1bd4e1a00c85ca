import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { plainDate } from '#shared/plain-date.ts';
import { sumOf } from '#shared/sum.ts';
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
 * "tight" has the trends read out over what stands beside them. "close" gives figures only the width they need, and
 * "narrow" takes signs without their words too, so that all columns stay on the screen.
 */
export type Room = 'wide' | 'tight' | 'close' | 'narrow';

interface ColumnOptions {
  rows: readonly PortfolioRow[];
  health: PortfolioHealth;
  onSelectSite: (siteUid: string) => void;
  room: Room;
  /** The width of the whole table; null before it is there */
  width: number | null;
}

interface SiteColumn extends Column<PortfolioRow> {
  id: SortColumn | 'group' | 'trend' | 'enquiries';
  /** Its width where there is little room */
  narrow: number;
}

/** The width of a digit in the table's largest figures, in pixels */
const DIGIT = 8;
/** What a site's icon, name and domain take. With more, a name would stand far from its figures. */
const SITE_WIDTH = 300;
/** With its icon and its word */
const HEALTH_WIDTH = 116;

/** The columns of the portfolio's table. */
export function siteColumns({
  rows,
  health,
  onSelectSite,
  room,
  width,
}: ColumnOptions): Column<PortfolioRow>[] {
  const hasReceipts = rows.some((row) => row.has_lead_receipts);
  const { problemsFirst } = health;
  const isClose = room === 'close' || room === 'narrow';
  /** Given to the trends, once it is known how much the others leave */
  let spare = 0;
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
      narrow: room === 'narrow' ? 50 : HEALTH_WIDTH,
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
      beside: isClose ? undefined : trendEnd(rows),
      tip: 'Daily Search Console clicks, excluding brand searches when queries are classified. Gaps are unknown days.',
      ruledOff: true,
      width: room === 'wide' ? 184 : 132,
      narrow: room === 'narrow' ? 82 : 90,
      cell: ({ name, gsc_daily_sparkline: days }) => (
        <Sparkline
          values={days}
          width={(isClose ? 60 : 90) + spare}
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
  const fitted = columns.map(({ narrow, ...column }) => (isClose ? { ...column, width: narrow } : column));
  if (width === null) return fitted;
  // The name has what the others leave it. Of more than it needs, the trend makes a longer line.
  const [site, ...others] = fitted as [Column<PortfolioRow>, ...Column<PortfolioRow>[]];
  const left = width - sumOf(others, (column) => column.width!);
  spare = Math.max(0, left - SITE_WIDTH);
  return [
    { ...site, width: Math.max(site.width ?? 0, left - spare) },
    ...others.map((column) => (column.id === 'trend' ? { ...column, width: column.width! + spare } : column)),
  ];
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
