/*
 * Turns single results of a prospect into what the table and the details show. Where there is no
 * value the components give a reason instead, and sharing them keeps words, colours and rounding
 * the same in both places.
 */
import type { ProspectSummary } from '#bridge/calls/prospect-calls.ts';
import { formatCalendarDate, formatTimestamp, localCalendarDay } from '../../../components/format/dates.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { lcpBand } from './lcp-band.ts';
import { MiniGridMatrix } from './mini-grid-matrix.tsx';
import { prospectDecideBy } from './prospect-decide-by.ts';
import styles from './result-values.module.css';

export const NOT_FETCHED = 'The home page has not been fetched yet';

export function LcpValue({ ms }: { ms: number | null }) {
  if (ms === null) return <NullValue reason="Google PageSpeed gave no mobile figure" />;
  // The band is taken from the exact milliseconds, not the rounded seconds: 2501 is shown as 2.50
  // s but needs work.
  const { word, tone } = lcpBand(ms);
  // Rounded while it is whole: a half such as 1.005 isn't kept exactly.
  const seconds = (Math.round(ms / 10) / 100).toFixed(2);
  return (
    <span className={styles.lcp} data-tone={tone}>
      {seconds} s ({word})
    </span>
  );
}

export function MapsValue({ top3, total }: { top3: number | null; total: number | null }) {
  // Zero is a result, not a gap: 0 of 25 draws a grid with no dot filled.
  if (top3 === null || total === null) {
    return <NullValue reason="No Maps grid yet (needs DataForSEO and a centre point)" />;
  }
  return (
    <span className={styles.maps}>
      <MiniGridMatrix top3={top3} total={total} />
      <b className="strong">
        {top3} / {total}
      </b>
    </span>
  );
}

export function AioValue({ count }: { count: number | null }) {
  if (count === null) {
    return <NullValue reason="The AI Overview check has not run (it needs DataForSEO)" />;
  }
  // A count of 0 is a result too, so it gets a neutral badge and not a reason.
  return <StatusBadge tone={count > 0 ? 'pass' : 'neutral'} icon="none" label={`${count} cited`} />;
}

export function LastTeardown({ at }: { at: string | null }) {
  if (at === null) return <NullValue reason="No teardown has run yet" />;
  return <span className="small muted num">{formatTimestamp(at)}</span>;
}

export function DecideByValue({ prospect }: { prospect: ProspectSummary }) {
  // Compared with the user's local day, and the day itself already counts: a date of today shows
  // Date passed.
  const date = prospectDecideBy(prospect.site, localCalendarDay());
  if (!date) return <NullValue reason="No date set to decide on this prospect" />;
  return (
    <span className={styles.date}>
      {formatCalendarDate(date.day)} {date.passed && <StatusBadge tone="warn" label="Date passed" />}
    </span>
  );
}
