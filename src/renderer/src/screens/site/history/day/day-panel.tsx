import { ChevronLeft, ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { IconButton } from '../../../../components/pieces/button.tsx';
import styles from './day-panel.module.css';
import type { DayCursor } from './use-day-cursor.ts';

interface DayPanelProps {
  label: string;
  date: string;
  days: number;
  cursor: DayCursor;
  children: ReactNode;
}

/** What is known of the chosen day, beside the drawing that it was chosen in. */
export function DayPanel({ label, date, days, cursor, children }: DayPanelProps) {
  const { day, select } = cursor;
  return (
    <aside aria-label={label} className={styles.day}>
      <header>
        <h3 className="head">
          <time dateTime={date}>{formatCalendarDate(date)}</time>
        </h3>
        {days > 1 && (
          <>
            <IconButton
              icon={ChevronLeft}
              size="small"
              label="Previous day"
              data-offline-ok=""
              disabled={day === 0 && 'This is the first day.'}
              onClick={() => select(day - 1)}
            />
            <IconButton
              icon={ChevronRight}
              size="small"
              label="Next day"
              data-offline-ok=""
              disabled={day === days - 1 && 'This is the last day.'}
              onClick={() => select(day + 1)}
            />
          </>
        )}
      </header>
      {children}
    </aside>
  );
}

/** A drawing, and the panel of its chosen day. */
export function WithDay({ children }: { children: ReactNode }) {
  return <div className={styles.withDay}>{children}</div>;
}
