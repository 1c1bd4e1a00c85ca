import { numberFor } from '#shared/history/history-metrics.ts';
import type { HistoryEvent } from '#shared/history/history-signals.ts';
import { sumOf } from '#shared/sum.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { Term, TermList } from '../../../../components/pieces/term-list.tsx';
import { eventNames } from '../signals/event-names.ts';
import styles from './day-notes.module.css';
import { type AssessedSample, type Observation, sampleText } from './observations.ts';

const MOST_EVENTS = 3;

/** What was recorded on one day. */
export function DayNotes({ observation }: { observation: Observation }) {
  const { day, answers, mentions, citations, checks, rankings, changes } = observation;
  return (
    <>
      <TermList>
        <Term name="Google clicks">
          {day.clicks === null ? <NullValue reason="No search reading" /> : formatInt(day.clicks)}
        </Term>
        <Term name="Avg. position">
          {day.position === null ? (
            <NullValue reason="No position reading" />
          ) : (
            numberFor('position', day.position)
          )}
        </Term>
        <Term name="AI mentions">
          <Sample sample={mentions} reason="No mentions assessed" />
        </Term>
        <Term name="AI citations">
          <Sample sample={citations} reason="No citations assessed" />
        </Term>
      </TermList>
      {answers.length > 0 && <p className="small muted">{answersInWords(answers)}</p>}
      <ObservedEvents events={[...changes, ...checks, ...rankings]} />
    </>
  );
}

function Sample({ sample, reason }: { sample: AssessedSample | null; reason: string }) {
  return sample ? sampleText(sample) : <NullValue reason={reason} />;
}

function answersInWords(answers: Observation['answers']): string {
  const samples = sumOf(answers, (row) => row.samples);
  const cached = sumOf(answers, (row) => row.cached);
  const unverified = sumOf(answers, (row) => row.unverified);
  const engines = new Set(answers.filter((row) => row.samples > 0).map(({ engine }) => engine));
  return [
    samples > 0 && `${plural(samples, 'answer')} from ${plural(engines.size, 'engine')}.`,
    cached > 0 && `${plural(cached, 'cached answer')} excluded.`,
    unverified > 0 && `${plural(unverified, 'answer')} missing collection details.`,
  ]
    .filter(Boolean)
    .join(' ');
}

function ObservedEvents({ events }: { events: readonly HistoryEvent[] }) {
  if (events.length === 0) {
    return <p className={styles.events}>No site checks, ranks or changes shown for this date.</p>;
  }
  const more = events.slice(MOST_EVENTS);
  return (
    <div className={styles.events}>
      <EventList events={events.slice(0, MOST_EVENTS)} />
      {more.length > 0 && (
        <Disclosure summary={`Show ${more.length} more`}>
          <EventList events={more} />
        </Disclosure>
      )}
    </div>
  );
}

function EventList({ events }: { events: readonly HistoryEvent[] }) {
  return (
    <ul>
      {events.map(({ kind, label }, index) => (
        <li key={index}>
          <b className="strong">{eventNames[kind]}</b> · {label}
          {kind === 'page_change' && (
            <span className="small muted">
              First observed on this date. The edit may have gone live earlier.
            </span>
          )}
        </li>
      ))}
    </ul>
  );
}
