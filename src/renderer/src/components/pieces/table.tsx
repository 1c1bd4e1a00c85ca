import { type ComponentProps, type ReactNode, useRef } from 'react';
import { sumOf } from '#shared/sum.ts';
import { useScrollStop } from '../keyboard/use-scroll-stop.ts';
import styles from './table.module.css';
import { TableHeading } from './table-heading.tsx';
import { TableRows } from './table-rows.tsx';

export interface Column<Row> {
  id: string;
  heading: ReactNode;
  /** At the right end of the heading, and no part of its button. */
  beside?: ReactNode;
  tip?: string;
  cell(row: Row): ReactNode;
  /** Set right, in figures of equal width. */
  figure?: boolean;
  /** In pixels. Columns without one share what is left. */
  width?: number;
  /** What a column without a width keeps in a narrow window, where the usual would push others out of view. */
  least?: number;
  sortable?: boolean;
  /** For a heading that only switches its order on and off: whether it is on. */
  pressed?: boolean;
  /** Stays in view at the right end, for what can be done about a row. */
  pinned?: boolean;
  /** Closes the column with the upright double rule: what it shows is final up to there. */
  ruledOff?: boolean;
}

export interface Sort<Id extends string = string> {
  column: Id;
  direction: 'ascending' | 'descending';
}

export interface TableProps<Row> {
  label: string;
  columns: readonly Column<Row>[];
  /** In the order to show: whoever sorts them knows where unknown values belong. */
  rows: readonly Row[];
  /** Stands across all columns while there are no rows. */
  instead?: ReactNode;
  rowKey(row: Row): string;
  /** With the focus string by which links find the row. */
  rowProps?(row: Row): ComponentProps<'tr'> & { 'data-focus'?: string };
  sort?: Sort | null;
  onSort?(column: string): void;
  /** False while more rows are to come: the list then ends in a dashed rule. */
  complete?: boolean;
  /** "tight" for a screen of many rows, "tall" for cells of several lines. */
  density?: 'tight' | 'tall';
  /** Names the region that scrolls sideways when the columns don't fit. */
  regionLabel?: string;
  /** For a button that changes what it shows. */
  id?: string;
  /** The id of a text elsewhere that explains it. */
  describedBy?: string | undefined;
}

/** What a column without a width keeps when the window is narrow: enough for most names. */
const SHARED_COLUMN_MIN = 208;

/** Names left, figures right. The first column names its row and stays in view, as does the head. */
export function Table<Row>({
  label,
  regionLabel = label,
  density,
  complete = true,
  id,
  describedBy,
  ...props
}: TableProps<Row>) {
  const { columns, sort, onSort } = props;
  const region = useRef<HTMLElement>(null);
  useScrollStop(region);
  const isInstead = props.rows.length === 0 && props.instead !== undefined;
  // Nothing else keeps headings apart that are wider than their columns.
  const hasWidths = !isInstead && columns.some(({ width }) => width !== undefined);
  const minWidth = sumOf(columns, ({ least = SHARED_COLUMN_MIN, width = least }) => width);
  return (
    <section ref={region} className={styles.scroller} aria-label={regionLabel}>
      <table
        id={id}
        className={styles.table}
        aria-label={label}
        aria-describedby={describedBy}
        data-density={density}
        data-complete={isInstead ? undefined : complete}
        data-widths={hasWidths ? 'fixed' : undefined}
        style={hasWidths ? { minWidth } : undefined}
      >
        <colgroup>
          {columns.map(({ id, width }) => (
            <col key={id} style={{ width }} />
          ))}
        </colgroup>
        <thead>
          <tr>
            {columns.map((column) => (
              <TableHeading key={column.id} column={column} sort={sort} onSort={onSort} />
            ))}
          </tr>
        </thead>
        <TableRows {...props} />
      </table>
    </section>
  );
}
