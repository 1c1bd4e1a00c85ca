import { ChevronLeft, ChevronRight } from 'lucide-react';
import { formatInt } from '../format/figures.ts';
import { IconButton } from './button.tsx';
import styles from './pager.module.css';

interface PagerProps {
  /** The position of the first item shown, from 0. */
  start: number;
  /** Items to a page */
  size: number;
  count: number;
  /** Names the buttons: "site checks" gives "Previous site checks". */
  things: string;
  onStart(start: number): void;
  /** Words around "1–3 of 14" */
  words?(range: string): string;
  /** The service is asked for each page, so that none can be turned while it is away. */
  asksService?: boolean;
}

/** Steps through a list by pages. A list that fits on one page has none. */
export function Pager({
  start,
  size,
  count,
  things,
  onStart,
  words = String,
  asksService = false,
}: PagerProps) {
  if (count <= size) return null;
  const end = Math.min(start + size, count);
  return (
    <div className={styles.pager} data-offline-ok={asksService ? undefined : ''}>
      <span role="status">{words(`${formatInt(start + 1)}–${formatInt(end)} of ${formatInt(count)}`)}</span>
      <IconButton
        icon={ChevronLeft}
        size="small"
        label={`Previous ${things}`}
        disabled={start === 0}
        onClick={() => onStart(Math.max(0, start - size))}
      />
      <IconButton
        icon={ChevronRight}
        size="small"
        label={`Next ${things}`}
        disabled={end === count}
        onClick={() => onStart(end)}
      />
    </div>
  );
}
