import { ChartNoAxesColumn } from 'lucide-react';
import type { RivalRank } from '#shared/competitors/rival-monitor.ts';
import { formatInt, plural } from '../../../../components/format/figures.ts';
import { NullValue } from '../../../../components/pieces/null-value.tsx';
import { search } from '../../evidence-labels.ts';
import styles from './evidence.module.css';
import { moveOf } from './monitor-rules.ts';
import { Pair } from './pair.tsx';

export function SearchCheck({ rank, timeZone }: { rank: RivalRank; timeZone: string }) {
  const { kind, sample, previous, current, previousAt, currentAt } = rank;
  const move = moveOf(rank);
  return (
    <Pair
      earlier={<Position value={previous} />}
      latest={<Position value={current} />}
      previousAt={previousAt}
      currentAt={currentAt}
      timeZone={timeZone}
      isChanged={move !== null && move !== 0}
      hasUnknown={move === null}
    >
      <p>
        <ChartNoAxesColumn />
        <b>
          {search[kind]} · Search {sample}
        </b>
      </p>
      <p className={styles.change}>{moveInWords(move, previousAt !== null)}</p>
    </Pair>
  );
}

function Position({ value }: { value: number | null }) {
  if (value !== null) return `#${formatInt(value)}`;
  return <NullValue label="Unknown" reason="Position missing from the saved shortlist" />;
}

function moveInWords(move: number | null, hasEarlier: boolean): string {
  if (move === null) return hasEarlier ? 'Position unknown' : 'First check';
  if (move === 0) return 'Same position';
  return `${move > 0 ? 'Up' : 'Down'} ${plural(Math.abs(move), 'place')}`;
}
