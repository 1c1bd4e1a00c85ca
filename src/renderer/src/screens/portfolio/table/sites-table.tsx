/*
 * Draws the portfolio as one table whose columns follow the measured width of the box around it.
 * The ref feeds the width hook, the width picks a room, and both reach the column builder; the box
 * also carries the room as a data attribute. The health object orders the rows before the table
 * gets them. A click on the health header flips its problems-first switch, while any other column
 * goes through nextSort to the parent.
 */
import { useRef } from 'react';
import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { useContainerWidth } from '../../../components/charts/use-container-width.ts';
import { Table } from '../../../components/pieces/table.tsx';
import { nextSort, type PortfolioSort, type SortColumn } from '../model/portfolio-view.ts';
import type { PortfolioHealth } from '../use-portfolio-health.ts';
import { type Room, siteColumns } from './site-columns.tsx';
import styles from './sites-table.module.css';

interface SitesTableProps {
  rows: readonly PortfolioRow[];
  health: PortfolioHealth;
  sort: PortfolioSort | null;
  onSort: (sort: PortfolioSort | null) => void;
  onSelectSite: (siteUid: string, lens?: InboxSiteLens) => void;
}

/** Every shown site with its latest figures. */
export function SitesTable({ rows, health, sort, onSort, onSelectSite }: SitesTableProps) {
  const box = useRef<HTMLDivElement>(null);
  const width = useContainerWidth(box);
  const room = roomFor(width);
  return (
    <div ref={box} className={styles.sites} data-room={room}>
      <Table
        label="Sites in the portfolio"
        regionLabel="Portfolio metrics"
        columns={siteColumns({ rows, health, onSelectSite, room, width })}
        rows={health.order(rows)}
        rowKey={({ site_uid }) => site_uid}
        rowProps={({ site_uid }) => ({
          // Whoever marks a figure wants to copy it.
          onClick: () => getSelection()?.isCollapsed !== false && onSelectSite(site_uid),
        })}
        sort={sort}
        onSort={(column) =>
          column === 'health' ? health.toggleProblemsFirst() : onSort(nextSort(sort, column as SortColumn))
        }
        density="tight"
      />
      <p className={styles.key}>
        <span>Table trends exclude brand searches where classified. Gaps mark missing days.</span>{' '}
        <span>Spend is month to date.</span>
      </p>
    </div>
  );
}

/**
 * Checks run from the widest bound down, so the first match wins: 1100 misses 1150, reaches 1098
 * and gives 'tight', while 849 falls through to 'narrow'. A null width counts as wide, so there is
 * a layout to draw even without a measurement.
 */
function roomFor(width: number | null): Room {
  if (width === null || width >= 1150) return 'wide';
  if (width >= 1098) return 'tight';
  return width >= 850 ? 'close' : 'narrow';
}
