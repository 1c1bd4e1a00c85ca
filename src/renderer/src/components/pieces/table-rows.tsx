import { type ReactNode, useEffect, useRef, useState } from 'react';
import styles from './table.module.css';
import type { TableProps } from './table.tsx';

/** A multiple of 5, so that every fifth line of the whole table is firmer. */
const GROUP_SIZE = 50;
/** How far outside the screen cells are drawn already. */
const AHEAD = '1200px';

type TableRowsProps<Row> = Pick<TableProps<Row>, 'columns' | 'rows' | 'instead' | 'rowKey' | 'rowProps'>;

/** The rows in groups, so that a list of thousands opens as quickly as a short one. */
export function TableRows<Row>({ rows, instead, ...props }: TableRowsProps<Row>): ReactNode {
  if (rows.length === 0 && instead) {
    return (
      <tbody>
        <tr className={styles.instead}>
          <td colSpan={props.columns.length}>{instead}</td>
        </tr>
      </tbody>
    );
  }
  const starts = Array.from(
    { length: Math.ceil(rows.length / GROUP_SIZE) },
    (_, group) => group * GROUP_SIZE,
  );
  return starts.map((start) => (
    <RowGroup key={start} rows={rows.slice(start, start + GROUP_SIZE)} atOnce={start === 0} {...props} />
  ));
}

interface RowGroupProps<Row> extends Omit<TableRowsProps<Row>, 'instead'> {
  atOnce: boolean;
}

/** Until it is about to be seen, a group has its rows but not their cells: links to a row find it all the same. */
function RowGroup<Row>({ columns, rows, rowKey, rowProps, atOnce }: RowGroupProps<Row>) {
  const [drawn, setDrawn] = useState(atOnce);
  const body = useRef<HTMLTableSectionElement>(null);

  useEffect(() => {
    if (drawn || !body.current) return;
    const observer = new IntersectionObserver(
      (entries) => setDrawn(entries.some(({ isIntersecting }) => isIntersecting)),
      { scrollMargin: AHEAD },
    );
    observer.observe(body.current);
    return () => observer.disconnect();
  }, [drawn]);

  return (
    <tbody ref={body}>
      {rows.map((row) => (
        <tr key={rowKey(row)} {...rowProps?.(row)}>
          {drawn &&
            columns.map(({ id, cell, figure, pinned, ruledOff }, index) => {
              const Cell = index === 0 ? 'th' : 'td';
              return (
                <Cell
                  key={id}
                  scope={index === 0 ? 'row' : undefined}
                  className={figure ? styles.figure : undefined}
                  data-pinned={pinned ? '' : undefined}
                  data-ruled-off={ruledOff ? '' : undefined}
                >
                  {cell(row)}
                </Cell>
              );
            })}
        </tr>
      ))}
    </tbody>
  );
}
