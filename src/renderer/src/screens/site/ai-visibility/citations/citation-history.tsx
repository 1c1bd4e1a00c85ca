/*
 * Turns a site's saved samples into one row per question through `citationHistory`, lists the rows
 * as buttons and hands one of them to `ComparedBatches`. The only state is the key of the chosen
 * question, and the row is looked up anew on each render. The buttons need at least two rows, and
 * with no row a hint stands in for the details. Another question or a newer latest batch changes
 * the key of the details, which mounts them afresh and so closes any samples opened there.
 */
import { History } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { VisibilitySample } from '#bridge/calls/visibility-calls.ts';
import { citationHistory } from '#shared/visibility/citation-history.ts';
import { Section } from '../../../../components/pieces/section.tsx';
import { assistantNames } from '../../assistant-names.ts';
import styles from './citation-history.module.css';
import { linkSummary, scopeLabel, selectionKey } from './citation-words.ts';
import { ComparedBatches } from './compared-batches.tsx';

/** The service sends no more. */
const MOST_SAMPLES = 500;

interface CitationHistoryProps {
  siteUid: string;
  samples: readonly VisibilitySample[];
  /** The samples are the last that could be read. */
  stale?: boolean;
}

/** Whether AI assistants linked to the site more or less often than when they were last asked the same. */
export function CitationHistory({ siteUid, samples, stale = false }: CitationHistoryProps) {
  // Keeps the key and not the row, since the rows are rebuilt when the samples change and an old
  // row would show old figures.
  const [chosen, setChosen] = useState<string | null>(null);
  const rows = useMemo(() => citationHistory(siteUid, samples), [siteUid, samples]);
  // Falls back to the first row while nothing is chosen, or once the chosen question has left the
  // samples. It is undefined only when there are no rows.
  const shown = rows.find((row) => selectionKey(row) === chosen) ?? rows[0];
  // Rows in states such as `baseline` still count in the total: two compared rows out of three
  // read "2 of 3 comparable".
  const comparable = rows.filter(({ state }) => state === 'compared').length;
  return (
    <Section
      icon={History}
      title="Citation history"
      aria-label="Citation history"
      data-focus="citation-history"
      data-offline-ok=""
      tabIndex={-1}
      actions={
        shown && (
          <span className="small muted">
            {comparable} of {rows.length} comparable · {stale ? 'Offline' : 'Saved answers only'}
          </span>
        )
      }
    >
      {!shown && (
        <p className="muted">
          Compare links and mentions when you have two saved checks for the same question. Manual answers stay
          separate.
        </p>
      )}
      {rows.length > 1 && (
        <div role="group" aria-label="Choose a saved question" className={styles.questions}>
          {rows.map((row) => (
            <button
              key={selectionKey(row)}
              type="button"
              title={row.prompt}
              aria-pressed={row === shown}
              onClick={() => setChosen(selectionKey(row))}
            >
              <span className={styles.line}>
                <b>{assistantNames[row.engine]}</b>
                <span className="num">{linkSummary(row)}</span>
              </span>
              <bdi className={styles.prompt}>{row.prompt}</bdi>
              <span className="small muted clip">{scopeLabel(row)}</span>
            </button>
          ))}
        </div>
      )}
      {shown && <ComparedBatches key={selectionKey(shown) + shown.current.observedAt} row={shown} />}
      {samples.length >= MOST_SAMPLES && (
        <p className="small muted">Latest 500 samples. Older checks may be outside this view.</p>
      )}
    </Section>
  );
}
