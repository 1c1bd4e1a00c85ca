import type { WatchSample } from '#shared/history/site-watches.ts';
import { formatPosition, plural } from '../format/figures.ts';
import { NullValue } from '../pieces/null-value.tsx';
import styles from './site-watchlist.module.css';

interface WatchPeriodProps {
  /** The week in words */
  date: string;
  sample: WatchSample | null;
}

const WITHOUT_FIGURES: Readonly<Record<WatchSample['status'], string>> = {
  complete: '',
  unreported: 'No row',
  missing_days: 'Missing days',
  truncated: 'Row limit',
};

/** What one week brought to a watched page or search. */
export function WatchPeriod({ date, sample }: WatchPeriodProps) {
  if (!sample) return null;
  const { status, metrics } = sample;
  return (
    <div className={styles.period}>
      <span className="small muted">{date}</span>
      {metrics ? (
        <>
          <b className="strong num">{plural(metrics.clicks, 'click')}</b>
          <span className="small muted num">
            {plural(metrics.impressions, 'impression')} ·{' '}
            {metrics.position === null ? 'No position' : `Avg. pos. ${formatPosition(metrics.position)}`}
          </span>
        </>
      ) : (
        <NullValue reason={WITHOUT_FIGURES[status]} label={WITHOUT_FIGURES[status]} />
      )}
    </div>
  );
}
