/*
 * Lays out one question's previous and latest batch as two blocks of figures, followed by the
 * domains that came and went and by the saved samples. `PeriodBlock` draws a batch with two
 * `Metric` lines, and `DomainList` draws either list of domains. Nothing here holds state: the row
 * comes in ready, and the wording comes from the citation words.
 */
import { Minus, Plus } from 'lucide-react';
import type { AnswerBatch, AnswerCount, CitationComparison } from '#shared/visibility/citation-history.ts';
import { formatTimestamp } from '../../../../components/format/dates.ts';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { assistantNames } from '../../assistant-names.ts';
import { ShareBar } from '../share-bar.tsx';
import { batchProblem, comparisonNote, scopeLabel, score } from './citation-words.ts';
import styles from './compared-batches.module.css';
import { Samples } from './samples.tsx';

/** Before is grey, after is ink. */
type Period = 'previous' | 'latest';

/**
 * Domains shown at once. The rest wait behind a disclosure.
 */
const SHOWN_DOMAINS = 3;

/** One question's two latest batches of answers, side by side. */
export function ComparedBatches({ row }: { row: CitationComparison }) {
  // `previous` is null for a question with one batch, which leaves out its block. The domain lists
  // are drawn only when both are there. Empty lists count as there and read "None".
  const { current, previous, addedDomains, removedDomains } = row;
  return (
    <div className={styles.compared}>
      <header>
        <p className="small muted">
          {assistantNames[row.engine]} · {scopeLabel(row)}
        </p>
        <h3 className="title">
          <bdi>{row.prompt}</bdi>
        </h3>
      </header>
      <div className={styles.periods}>
        {previous && <PeriodBlock period="previous" batch={previous} />}
        <PeriodBlock period="latest" batch={current} />
        {addedDomains && removedDomains && (
          <div className={styles.domains}>
            <DomainList list={addedDomains} added />
            <DomainList list={removedDomains} added={false} />
          </div>
        )}
      </div>
      <Samples current={current} previous={previous} note={comparisonNote(row)} />
    </div>
  );
}

function PeriodBlock({ period, batch }: { period: Period; batch: AnswerBatch }) {
  // Null for a batch that is ready, and then no caution is drawn.
  const problem = batchProblem(batch);
  return (
    <section className={styles.period} data-period={period}>
      <h4 className="small muted">
        {period === 'latest' ? 'Latest' : 'Previous'} · {formatTimestamp(batch.observedAt)}
      </h4>
      <Metric label="Linked to site" count={batch.citations} period={period} />
      <Metric label="Mentioned site" count={batch.mentions} period={period} />
      {problem && <p className="small caution">{problem}</p>}
    </section>
  );
}

/**
 * Unknown answers stand beside the label and stay out of the share: 2 linked, 3 assessed and 1
 * unknown give "2 of 3", "1 unknown" and a bar filled to two thirds. A null count reads "Unknown"
 * and leaves the bar empty.
 */
function Metric({ label, count, period }: { label: string; count: AnswerCount; period: Period }) {
  return (
    <div className={styles.metric}>
      <span>
        {label}
        {count.unknown > 0 && <span className="small muted"> {count.unknown} unknown</span>}
      </span>
      <b className="num">{score(count)}</b>
      <ShareBar part={count.count ?? 0} whole={count.assessed} tone={period} />
    </div>
  );
}

function DomainList({ list, added }: { list: readonly string[]; added: boolean }) {
  // Empty for three domains or fewer. With five, three are shown and the disclosure says "2 more".
  const more = list.slice(SHOWN_DOMAINS);
  return (
    <section>
      <h4 className="strong">
        {added ? <Plus /> : <Minus />}
        {added ? 'Newly linked domains' : 'No longer linked'}
      </h4>
      <p className="muted">{list.slice(0, SHOWN_DOMAINS).join(' · ') || 'None'}</p>
      {more.length > 0 && (
        <Disclosure summary={`${more.length} more`}>
          <p className="muted">{more.join(' · ')}</p>
        </Disclosure>
      )}
    </section>
  );
}
