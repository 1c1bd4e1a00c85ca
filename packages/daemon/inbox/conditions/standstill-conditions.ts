import { withOwnCommand } from '#engine/install/own-command.ts';
import { steadyTime } from '#engine/storage/control/noted-time.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { plainDateTime } from '#shared/plain-date.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type Condition, condition } from '../../conditions/condition.ts';
import type { UnfinishedJob } from '../../jobs/unfinished-jobs.ts';
import type { ServiceContext, Stored } from '../../service-context.ts';
import { workspaceTimeZone } from '../../settings/workspace-time-zone.ts';
import { clockErrorInWords } from '../../sure-clock.ts';

/** Opens the list of jobs, which shows when each last worked. */
const ANY_JOB = inboxFocus.job('');

/** Told for as long as little or nothing is done because of it. */
export function standstillConditions(service: ServiceContext, jobs: readonly UnfinishedJob[]): Condition[] {
  return [...wrongClock(service), ...unstartedWork(service, jobs)];
}

function wrongClock({ stores }: Stored): Condition[] {
  const title = clockErrorInWords({ stores });
  if (title === null) return [];
  return [
    condition(null, {
      id: 'clock',
      kind: 'job_failed',
      severity: 'high',
      title,
      detail:
        "Nothing is collected or judged by it, and whatever goes by today's date may be shown wrongly. " +
        'Set the date and time of this computer, and all goes on by itself.',
      // The time stands still for as long as the clock is wrong.
      occurrence: isoUtcNow(steadyTime(stores.control)),
      focus: ANY_JOB,
    }),
  ];
}

/** Such as on a full drive. */
function unstartedWork(
  { scheduler: { standstill } }: ServiceContext,
  jobs: readonly UnfinishedJob[],
): Condition[] {
  if (standstill === null) return [];
  const { since, reason } = standstill;
  // On a drive that fills up, work still begins for some hours, and fails.
  const lastWatched = jobs.find(({ kind }) => kind === 'alert_checks')?.last_success_at ?? since;
  const from = plainDateTime(lastWatched, { timeZone: workspaceTimeZone() });
  return [
    condition(null, {
      id: 'scheduler',
      kind: 'job_failed',
      severity: 'high',
      title: reason.message.replace(/\.$/, ''),
      detail: [
        `Nothing has been collected, watched or backed up since ${from}.`,
        ...(reason.next ? [withOwnCommand(reason.next)] : []),
        'The service also tries again by itself, every few minutes.',
      ].join(' '),
      occurrence: since,
      focus: ANY_JOB,
    }),
  ];
}
