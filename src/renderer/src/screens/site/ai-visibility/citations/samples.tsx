/*
 * Shows the note on a comparison and, on request, the saved samples of its batches. `Samples`
 * holds two pieces of state: whether the list is open, and which single answer is being read.
 * `SampleAnswer` is mounted only for that answer, so its text is asked for when it is opened and
 * not along with the list.
 */
import { ChevronDown, ChevronUp } from 'lucide-react';
import { useState } from 'react';
import type { AnswerBatch } from '#shared/visibility/citation-history.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { formatTimestamp } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { match } from './citation-words.ts';
import styles from './samples.module.css';

/** The most that can be read at once */
const SHOWN_BYTES = 16_384;

/**
 * `previous` is null when the question has only one batch.
 */
interface SamplesProps {
  current: AnswerBatch;
  previous: AnswerBatch | null;
  /** What to make of the comparison */
  note: string;
}

/** The answers behind a comparison, for whoever wants to read them. */
export function Samples({ current, previous, note }: SamplesProps) {
  const [isOpen, setOpen] = useState(false);
  // One id serves both batches, so opening an answer closes the one that was open, even in the
  // other block. Null means that none is open.
  const [openAnswer, setOpenAnswer] = useState<string | null>(null);
  // Latest comes first. The names serve as keys and, in lower case, as part of each button's
  // label, so they have to differ.
  const blocks = [
    { name: 'Latest', batch: current },
    ...(previous ? [{ name: 'Previous', batch: previous }] : []),
  ];

  // Forgets the open answer along with the list, so the list opens again with its answers closed.
  function toggle() {
    setOpen(!isOpen);
    setOpenAnswer(null);
  }
  return (
    <div className={styles.samples}>
      <footer>
        <p className="small muted">{note}</p>
        <Button look="quiet" size="small" aria-expanded={isOpen} onClick={toggle}>
          {isOpen ? 'Hide samples' : 'Inspect saved samples'}
          {isOpen ? <ChevronUp /> : <ChevronDown />}
        </Button>
      </footer>
      {isOpen &&
        blocks.map(({ name, batch }) => (
          <section key={name}>
            <h4 className="small muted">
              {name} · {formatTimestamp(batch.observedAt)}
            </h4>
            <ul>
              {batch.samples.map(({ id, sample_index, mentioned, cited, answer_blob_sha256: sha }) => (
                <li key={id}>
                  <span className="strong">Sample {sample_index}</span>
                  <span>Mention · {match(mentioned)}</span>
                  <span>Link · {match(cited)}</span>
                  {sha ? (
                    <Button
                      size="small"
                      look="quiet"
                      aria-expanded={id === openAnswer}
                      aria-label={`${id === openAnswer ? 'Close' : 'Read'} ${name.toLowerCase()} answer ${sample_index}`}
                      onClick={() => setOpenAnswer(id === openAnswer ? null : id)}
                    >
                      {id === openAnswer ? 'Close answer' : 'Read answer'}
                    </Button>
                  ) : (
                    <span className="muted">Answer unavailable</span>
                  )}
                  {sha && id === openAnswer && <SampleAnswer sha={sha} />}
                </li>
              ))}
            </ul>
          </section>
        ))}
    </div>
  );
}

/**
 * Reads the start of a saved answer by its hash. Samples without a hash get no button and never
 * come here. The hook sits in a component of its own because the list can't call one per row.
 */
function SampleAnswer({ sha }: { sha: string }) {
  // Reads from the start and never asks for the next part. When `hasMore` is set, a line below
  // says so and names 16 KB in fixed words, which have to change together with `SHOWN_BYTES` (16 *
  // 1024 = 16,384).
  const { data, error } = useCall('evidence.read', { sha256: sha, offset: 0, limit: SHOWN_BYTES });
  // Text that is there goes before an error, so the error shows only when there is nothing to
  // read.
  if (data) {
    return (
      <div className={styles.answer}>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, so the keyboard has to reach it. */}
        <section tabIndex={0} aria-label="Saved answer">
          <pre>{data.content}</pre>
        </section>
        {data.hasMore && <p className="small muted">Showing the first 16 KB of this answer.</p>}
      </div>
    );
  }
  // With neither text nor error the call is still under way.
  return error ? (
    <p role="alert" className="down">
      Couldn’t read this saved answer.
    </p>
  ) : (
    <p role="status" className="muted">
      Opening the saved answer…
    </p>
  );
}
