/*
 * Compares how often an assistant's answers cited a rival in an earlier and a latest check.
 * AnswerCheck gets the change from citationChange, then lays out both counts in a Pair with the
 * change in words below.
 */
import { MessagesSquare } from 'lucide-react';
import { citationChange, type RivalAnswer } from '#shared/competitors/rival-monitor.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { shortAssistantNames } from '../../assistant-names.ts';
import { sources } from '../../evidence-labels.ts';
import styles from './evidence.module.css';
import { Pair } from './pair.tsx';

export function AnswerCheck({ answer, timeZone }: { answer: RivalAnswer; timeZone: string }) {
  const { engine, source, sample, previous, current, previousAt, currentAt } = answer;
  // Null means that the two can't be compared, while 0 means no change. Null has to be ruled out
  // first, since null !== 0 is true and would mark the pair as changed.
  const change = citationChange(answer);
  return (
    <Pair
      earlier={<Citations counts={previous} />}
      latest={<Citations counts={current} />}
      previousAt={previousAt}
      currentAt={currentAt}
      timeZone={timeZone}
      isChanged={change !== null && change !== 0}
      hasUnknown={change === null}
    >
      <p>
        <MessagesSquare />
        <b>
          {shortAssistantNames[engine]} · Prompt {sample}
        </b>
        <span className="muted clip">{sources[source]}</span>
      </p>
      <p className={styles.change}>{changeInWords(change, previousAt !== null)}</p>
    </Pair>
  );
}

function Citations({ counts }: { counts: RivalAnswer['previous'] }) {
  // Zero samples are treated like no counts, so "Cited in 0 of 0" isn't shown; 0 of 5 is a real
  // result and is.
  if (!counts || counts.samples === 0) return <NullValue reason="No assessed AI answers" />;
  return `Cited in ${counts.cited} of ${counts.samples}`;
}

function changeInWords(change: number | null, hasEarlier: boolean): string {
  // Whether an earlier check took place tells two checks that don't match from a first one with
  // nothing before it.
  if (change === null) return hasEarlier ? 'Settings or samples differ' : 'No comparable sample';
  if (change === 0) return 'Same citation rate';
  return change > 0 ? 'Higher citation rate' : 'Lower citation rate';
}
