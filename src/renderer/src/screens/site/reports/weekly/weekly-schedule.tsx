/*
 * Shows whether a site's weekly digest is scheduled, and lets the owner switch it or open the
 * folder of the last file. One call reads the state, and the whole section is drawn from its
 * answer. Both acts go through the same useAct and check what the service answers; when that
 * doesn't confirm the act, they read the state again and throw the words to show.
 */
import { CalendarClock, Folder } from 'lucide-react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { formatCalendarDate, formatTimestamp } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { StatusBadge, type StatusTone } from '../../../../components/pieces/status-badge.tsx';
import { Switch } from '../../../../components/pieces/toggle.tsx';
import { RetryBanner } from '../retry-banner.tsx';
import styles from './weekly.module.css';

type Digest = BridgeResult<'site.weeklyDigest'>;

/**
 * Keyed by the status type, so a status added to the bridge doesn't compile until it has a badge
 * here.
 */
const BADGES: Record<Digest['status'], { label: string; tone: StatusTone }> = {
  off: { label: 'Off', tone: 'neutral' },
  scheduled: { label: 'Scheduled', tone: 'data' },
  waiting: { label: 'Waiting for data', tone: 'warn' },
  ready: { label: 'Ready', tone: 'pass' },
  failed: { label: 'Could not save', tone: 'fail' },
};
/**
 * Takes the place of the "Ready" badge when the status is ready but canReveal is false.
 */
const FILE_GONE = { label: 'File unavailable', tone: 'warn' } as const;

const NOT_CHANGED = 'Could not confirm the schedule change. Check the saved setting and try again.';
/**
 * The act's own fallback speaks of a schedule change, so opening the folder needs words of its
 * own.
 */
const NOT_SHOWN = 'Could not show the latest weekly report in its folder.';

/** Whether the service makes a report every Monday, and how the last one went. */
export function WeeklySchedule({ siteUid }: { siteUid: string }) {
  const { data, error, loading, stale, reload, show } = useCall(
    'site.weeklyDigest',
    { siteUid },
    { siteUid, invalidateDomains: ['timeline', 'sites'] },
  );
  // The switch and the folder button share this act, so while one is at work both are disabled.
  const act = useAct(NOT_CHANGED, { on: `weekly-digest ${siteUid}`, inPlace: true });

  // An answer with an error, or about another site, isn't shown: the switch would otherwise offer
  // to flip a setting that may not be this site's.
  if (!data || error || data.siteUid !== siteUid) {
    // A stale read skips the waiting line and goes to the banner, which asks to reconnect.
    if (loading && !stale) return <p role="status">Checking the weekly schedule…</p>;
    return (
      <RetryBanner retry="Retry schedule" onRetry={reload}>
        {stale
          ? 'Reconnect to check the weekly schedule.'
          : error?.isUnknownCall
            ? 'Restart the Drumel service to use scheduled weekly reports.'
            : 'Could not check the weekly schedule.'}
      </RetryBanner>
    );
  }
  const { enabled, status, nextDue, lastGenerated, endDate, canReveal, message } = data;
  // The switch sends the opposite of what is shown, so it is held while the shown state is stale
  // and may no longer be true.
  const isHeld = act.isBusy || stale;
  // After a wait or a failure the next date is worded as another attempt at the report.
  const isLate = status === 'waiting' || status === 'failed';

  const change = () =>
    act.run(async () => {
      // A failed call becomes null, so it ends the same way as an answer that doesn't fit.
      const answer = await invoke('site.setWeeklyDigest', { siteUid, enabled: !enabled }).catch(() => null);
      // The answer must be about this site and carry the flipped value: with enabled false, true
      // is asked for and true must come back.
      if (answer?.siteUid === siteUid && answer.enabled !== enabled) return show(answer);
      // The change may have been made although its answer was lost, so the setting is read again
      // before the error is shown.
      reload();
      throw new Error(NOT_CHANGED);
    });
  const reveal = () =>
    act.run(async () => {
      const answer = await invoke('site.revealWeeklyDigest', { siteUid }).catch(() => null);
      if (answer?.ok) return;
      // Reading again brings canReveal up to date, and with it the badge and whether the button is
      // offered at all.
      reload();
      throw new Error(NOT_SHOWN);
    });
  return (
    <Section
      aria-label="Weekly digest"
      title={
        <span className={styles.title}>
          <CalendarClock /> Weekly digest
        </span>
      }
      note={
        <StatusBadge
          {...(status === 'ready' && !canReveal ? FILE_GONE : BADGES[status])}
          icon={status === 'off' ? 'none' : 'auto'}
        />
      }
    >
      <div className={styles.schedule}>
        <Switch
          label="Schedule weekly digest"
          hint="Save an HTML report on this device every Monday from 8 am local time. Page paths stay hidden. Nothing is sent."
          checked={enabled}
          disabled={isHeld}
          onChange={change}
        />
        {(nextDue || lastGenerated) && (
          <dl className={styles.record}>
            {nextDue && (
              <div>
                <dt className="muted">{isLate ? 'Next attempt' : 'Next report'}</dt>
                <dd>{formatTimestamp(nextDue)}</dd>
              </div>
            )}
            {lastGenerated && (
              <div>
                <dt className="muted">Last saved</dt>
                <dd>
                  {formatTimestamp(lastGenerated)}
                  {endDate && ` · week ending ${formatCalendarDate(endDate)}`}
                </dd>
              </div>
            )}
            {canReveal && (
              <Button size="small" icon={Folder} disabled={isHeld} onClick={reveal}>
                Show in folder
              </Button>
            )}
          </dl>
        )}
      </div>
      {message && <p>{message}</p>}
      {stale && <p role="status">Saved schedule. Reconnect to check its current status.</p>}
      {act.error && <p role="alert">{act.error}</p>}
    </Section>
  );
}
