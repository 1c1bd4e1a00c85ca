/*
 * Shows the day's spend against its cap, together with the time in UTC and in the local zone. The
 * tip adds which UTC day the sums belong to.
 */
import type { SpendHeadroom } from '#bridge/records/app-status.ts';
import { computerTimeZone } from '#shared/computer-time-zone.ts';
import { formatCalendarDate, formatTimeClock } from '../../components/format/dates.ts';
import { formatMicrosCompact } from '../../components/format/money.ts';
import { useMinute } from '../../components/format/use-minute.ts';
import { tip } from '../../components/pieces/tip.ts';
import styles from './top-bar.module.css';

interface SpendPillProps {
  /** Null while the service hasn't told it. */
  spend: SpendHeadroom | null;
  onOpen: () => void;
}

/** What today's paid checks have cost, beside the clock by which the day ends. */
export function SpendPill({ spend, onOpen }: SpendPillProps) {
  // The result isn't used: the call matters only for the redraws it causes, which keep the clock
  // current.
  useMinute();
  // The zone that came with the spend goes first; if it is empty or the spend is null, the
  // computer's own is used, so the clock shows even without the service.
  const timeZone = spend?.localTz || computerTimeZone();
  const { utc, local, zone } = formatTimeClock(timeZone);
  const clock = `UTC ${utc} · ${local} ${zone}`;
  const explanation = spend
    ? `Daily spend cap for ${formatCalendarDate(spend.dayUtc)} (a UTC day: it resets at 00:00 UTC). ${clock} (${timeZone}).`
    : 'Spend unknown: the daemon is not answering';
  return (
    <button type="button" className={styles.cell} onClick={onOpen} {...tip(explanation)}>
      {spend ? (
        <span>
          <b>{formatMicrosCompact(spend.dailySpentMicros)}</b> / {formatMicrosCompact(spend.dailyCapMicros)}
        </span>
      ) : (
        'Spend unknown'
      )}
      <span className={styles.clock}>{clock}</span>
    </button>
  );
}
