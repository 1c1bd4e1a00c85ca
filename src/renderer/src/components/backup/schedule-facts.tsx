/*
 * Turns the schedule's status into four labelled facts and, when it is stale, a warning below
 * them. Nothing is computed or fetched here: staleness arrives already decided, and the day limit
 * is only quoted in the warning. A fact without a value gives its reason instead.
 */
import type { BackupScheduleStatus } from '#shared/daemon-registry/backup-schedule.ts';
import { formatTimestamp } from '../format/dates.ts';
import { NullValue } from '../pieces/null-value.tsx';
import { Term, TermList } from '../pieces/term-list.tsx';
import styles from './backup-schedule-card.module.css';

/** How the nightly backup stands. */
export function ScheduleFacts({ status }: { status: BackupScheduleStatus }) {
  // The last run joins its time, outcome and reason, and an empty reason is filtered out so that
  // no separator is left over. Without a next run, blockedReason explains why, and only if that is
  // null or undefined does the schedule read as off.
  const { settings, newestVerifiedAt, lastRun, nextRunAt, blockedReason, hasPassphrase, stale } = status;
  return (
    <>
      <div className={styles.facts}>
        <TermList>
          <Term name="Newest checked backup">
            {newestVerifiedAt ? (
              formatTimestamp(newestVerifiedAt)
            ) : (
              <NullValue reason="No backup has passed its check yet" />
            )}
          </Term>
          <Term name="Last night">
            {lastRun ? (
              [formatTimestamp(lastRun.startedAt), lastRun.outcome, lastRun.reason]
                .filter(Boolean)
                .join(' · ')
            ) : (
              <NullValue reason="No nightly backup has run yet" />
            )}
          </Term>
          <Term name="Next">
            {nextRunAt ? (
              formatTimestamp(nextRunAt)
            ) : (
              <NullValue reason={blockedReason ?? 'The schedule is off'} />
            )}
          </Term>
          <Term name="Passphrase">{hasPassphrase ? 'Saved in the keyring' : 'Not saved'}</Term>
        </TermList>
      </div>
      {stale && (
        <p className="caution">
          {newestVerifiedAt
            ? `Your newest checked backup is from ${formatTimestamp(newestVerifiedAt)}, older than the ${settings.staleAfterDays} day limit.`
            : 'No backup has passed its check yet.'}
        </p>
      )}
    </>
  );
}
