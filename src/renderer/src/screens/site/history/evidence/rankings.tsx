/*
 * Renders a list entry for each kind of ranking check, with how many checks found a rank and the
 * best position where there is one. The line on AI Overviews has totals of its own, as not every
 * check need have looked for them.
 */
import type { RankingCounts } from '#shared/history/history-signals.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt } from '../../../../components/format/figures.ts';
import { search } from '../../evidence-labels.ts';
import { assessed } from './assessed.tsx';
import styles from './entries.module.css';

/**
 * Rows are keyed by kind alone, so a kind may occur only once in the array. Presence is counted
 * out of aioChecked but citations out of aioAssessed, so with 10 checked and 0 assessed the
 * presence figure shows and the citation figure becomes a null mark.
 */
export function Rankings({ rows }: { rows: readonly RankingCounts[] }) {
  if (rows.length === 0) return <p className={styles.instead}>No ranking checks saved for these dates.</p>;
  return (
    <ul className={styles.entries}>
      {rows.map((row) => (
        <li key={row.kind}>
          <p>
            <b className="strong">{search[row.kind]}</b>
            <span className="small muted">{formatCalendarDate(row.latestDate)}</span>
          </p>
          <p>
            Ranked in {assessed(row.ranked, row.checks)} checks
            {row.bestPosition !== null && ` · Best position ${formatInt(row.bestPosition)}`}
          </p>
          {row.aioChecked > 0 && (
            <p className="small muted">
              AI Overviews {assessed(row.aioPresent, row.aioChecked)} · Cited{' '}
              {assessed(row.aioCited, row.aioAssessed)}
            </p>
          )}
        </li>
      ))}
    </ul>
  );
}
