/*
 * Draws the head cell of one column, with a button in it where the column is sortable. It holds no
 * order itself: `sort` comes in from the table, and a press only reports the column's id through
 * `onSort`, so the arrow turns once a new `sort` arrives.
 */
import { ArrowDown, ArrowUp, ArrowUpDown } from 'lucide-react';
import styles from './table.module.css';
import type { Column, TableProps } from './table.tsx';
import { tip } from './tip.ts';

interface TableHeadingProps<Row> extends Pick<TableProps<Row>, 'sort' | 'onSort'> {
  column: Column<Row>;
}

export function TableHeading<Row>({ column, sort, onSort }: TableHeadingProps<Row>) {
  const { id, heading, beside, figure, sortable, pinned, ruledOff } = column;
  // Undefined for every column but the sorted one, which leaves `aria-sort` out: with `{ column:
  // 'name', direction: 'descending' }`, `name` gets the down arrow and other sortable columns the
  // double one.
  const direction = sort?.column === id ? sort.direction : undefined;
  const Icon = direction ? { ascending: ArrowUp, descending: ArrowDown }[direction] : ArrowUpDown;
  return (
    <th
      scope="col"
      aria-sort={direction}
      className={figure ? styles.figure : undefined}
      data-pinned={pinned ? '' : undefined}
      data-ruled-off={ruledOff ? '' : undefined}
    >
      <span className={styles.heading}>
        {sortable ? (
          // Sorting only changes what is shown, so it works without the service too.
          <button
            type="button"
            data-offline-ok=""
            aria-pressed={column.pressed}
            onClick={() => onSort?.(id)}
            {...tip(column.tip)}
          >
            {heading}
            <Icon />
          </button>
        ) : (
          <span {...tip(column.tip)}>{heading}</span>
        )}
        {beside && <span className={styles.beside}>{beside}</span>}
      </span>
    </th>
  );
}
