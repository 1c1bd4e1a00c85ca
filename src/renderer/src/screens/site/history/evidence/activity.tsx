import { useState } from 'react';
import { windowLabel } from '#shared/history/history-metrics.ts';
import type { HistoryEvent } from '#shared/history/history-signals.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { Button, LinkButton } from '../../../../components/pieces/button.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { eventNames } from '../signals/event-names.ts';
import styles from './activity.module.css';

interface ActivityProps {
  report: SiteHistory;
  onInspect(date: string): void;
}

type Kind = HistoryEvent['kind'] | 'all';

const STEP = 12;
const KINDS: readonly HistoryEvent['kind'][] = ['ai', 'rank', 'release', 'page_change', 'crawl', 'health'];
const OPTIONS: { value: Kind; label: string }[] = [
  { value: 'all', label: 'All events' },
  ...KINDS.map((kind) => ({ value: kind, label: eventNames[kind] })),
];

/** What happened to the site in the selected period, and what was looked at. */
export function Activity({ report, onInspect }: ActivityProps) {
  const [kind, setKind] = useState<Kind>('all');
  const [count, setCount] = useState(STEP);
  const { events } = report.current.signals;
  if (events.length === 0) return <p className="muted">No saved events for these dates.</p>;
  const matching = events.filter((event) => kind === 'all' || event.kind === kind);

  return (
    <>
      <div className={styles.filter}>
        <p className="muted">
          Events during {windowLabel(report.current)}. Timing alone cannot establish a cause.
        </p>
        <SelectField
          layout="bare"
          label="Event type"
          data-offline-ok=""
          options={OPTIONS}
          value={kind}
          onChange={(next) => {
            setKind(next);
            setCount(STEP);
          }}
        />
      </div>
      {matching.length === 0 ? (
        <p className="muted">No matching events.</p>
      ) : (
        <ul className={styles.events}>
          {matching.slice(0, count).map((event, index) => (
            <li key={index}>
              <time dateTime={event.date} className="muted">
                {formatCalendarDate(event.date)}
              </time>
              <b className="strong">{eventNames[event.kind]}</b>
              <span>
                {event.label}
                {event.kind === 'page_change' && (
                  <span className="small muted">
                    First observed on this check. The edit may have gone live earlier.
                  </span>
                )}
              </span>
              {report.days > 1 && <LinkButton onClick={() => onInspect(event.date)}>Inspect day</LinkButton>}
            </li>
          ))}
        </ul>
      )}
      {matching.length > count && (
        <Button size="small" data-offline-ok="" onClick={() => setCount(count + STEP)}>
          Show more events
        </Button>
      )}
    </>
  );
}
