/*
 * Renders a list entry for each row of AI answer counts. Mentions and citations are worded by
 * assessed(), so a row with nothing assessed shows a null mark and its reason instead of a zero.
 * Cached answers and missing collection details are mentioned only when their count is above zero.
 */
import type { AnswerCounts } from '#shared/history/history-signals.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { shortAssistantNames } from '../../assistant-names.ts';
import { sources } from '../../evidence-labels.ts';
import { assessed } from './assessed.tsx';
import styles from './entries.module.css';

/**
 * Engine and source together form the React key, so each pair may occur once in the array, while
 * one engine may have a row for each source.
 */
export function Answers({ ai }: { ai: readonly AnswerCounts[] }) {
  // Returns before the list is built, so an empty period reads as a sentence and not as a blank
  // column.
  if (ai.length === 0) return <p className={styles.instead}>No AI answers saved for these dates.</p>;
  return (
    <ul className={styles.entries}>
      {ai.map((row) => (
        <li key={`${row.engine} ${row.source}`}>
          <p>
            <b className="strong">{shortAssistantNames[row.engine]}</b>
            <span className="small muted">
              {sources[row.source]} · {formatCalendarDate(row.latestDate)}
            </span>
          </p>
          <p>
            Mentions {assessed(row.mentions, row.mentionsAssessed)} · Citations{' '}
            {assessed(row.citations, row.citationsAssessed)}
          </p>
          <p className="small muted">
            {plural(row.samples, 'answer')} · {plural(row.sourceDomains, 'source domain')}
            {row.cached > 0 && ` · ${formatInt(row.cached)} cached excluded`}
            {row.unverified > 0 && ` · ${formatInt(row.unverified)} missing collection details`}
          </p>
        </li>
      ))}
    </ul>
  );
}
