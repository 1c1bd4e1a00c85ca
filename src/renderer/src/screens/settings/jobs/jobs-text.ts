/*
 * Turns a listed job into what the screen says about it: badge, outcome, duration, the cost of a
 * cancel and a spoken name for its row. The functions keep no state and work from the job they are
 * given. Both jobBadge and jobOutcomeSentence ask jobPause first, since a pause arrives as an
 * interrupted job and would otherwise read as a breakdown. Both also ask outcomeProblem about a
 * succeeded job, which keeps badge and sentence in agreement.
 */
import type { JobListItem } from '#bridge/calls/jobs-calls.ts';
import { jobKindLabel } from '#shared/job-kind-label.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import type { StatusTone } from '../../../components/pieces/status-badge.tsx';
import { jobString } from '../../../jobs/job-result.ts';
import { outcomeProblem } from '../../../jobs/outcome-problem.ts';

/**
 * When jobPause returns one, resumeAfter is known to parse as a date. A null reason means the
 * service gave none that is known here.
 */
export interface JobPause {
  resumeAfter: string;
  reason: 'daily_quota' | 'rate' | null;
}

interface Badge {
  tone: StatusTone;
  label: string;
}

/**
 * Keyed by the state type, so a state added there fails the type check until it has a badge.
 */
const STATE_BADGE: Readonly<Record<JobListItem['state'], Badge>> = {
  queued: { tone: 'neutral', label: 'Waiting' },
  running: { tone: 'data', label: 'Running' },
  succeeded: { tone: 'pass', label: 'Finished' },
  failed: { tone: 'fail', label: 'Failed' },
  interrupted: { tone: 'warn', label: 'Interrupted' },
  cancelled: { tone: 'neutral', label: 'Cancelled' },
};
const PAUSED_BADGE: Badge = { tone: 'data', label: 'Paused' };
const PROBLEM_BADGE: Badge = { tone: 'warn', label: 'Finished with a problem' };

const LATER = 'You can start it again later from where it was started.';

export function jobLabel({ kind }: Pick<JobListItem, 'kind'>): string {
  return jobKindLabel(kind) ?? 'Job';
}

export function jobBadge(job: JobListItem): Badge {
  if (jobPause(job)) return PAUSED_BADGE;
  return job.state === 'succeeded' && outcomeProblem(job) ? PROBLEM_BADGE : STATE_BADGE[job.state];
}

/** Until when Google's quota keeps a job waiting. The service then carries on with it by itself. */
export function jobPause(job: Pick<JobListItem, 'state' | 'result'>): JobPause | null {
  const resumeAfter = jobString(job, 'resumeAfter');
  // Only an interrupted job whose paused flag is exactly true, with a resume time that parses,
  // counts as paused. With resumeAfter 'soon' the job reads as plainly interrupted, and no
  // sentence promises a time that can't be shown.
  if (job.state !== 'interrupted' || job.result?.paused !== true) return null;
  if (resumeAfter === null || Number.isNaN(Date.parse(resumeAfter))) return null;
  const reason = jobString(job, 'pauseReason');
  // An unfamiliar reason becomes null but does not undo the pause.
  return { resumeAfter, reason: reason === 'daily_quota' || reason === 'rate' ? reason : null };
}

/** How a job stands, or how it ended and what can be done about it. */
export function jobOutcomeSentence(job: JobListItem): string {
  const pause = jobPause(job);
  if (pause) return pauseSentence(job, pause);
  const { message, next } = job.error ?? {};
  // The fallback is used when the message is absent or empty. An empty next is passed on
  // untouched, because withStop would turn it into a lone full stop.
  const because = (unknown: string) =>
    inWords({ message: message ? withStop(message) : unknown, next: next && withStop(next) });
  switch (job.state) {
    case 'queued':
      return job.cancelRequested
        ? 'Cancel asked for; it will not start.'
        : 'Waiting for a free slot or for its site’s other jobs to finish.';
    case 'running':
      return job.cancelRequested ? 'Cancel asked for; it stops at its next safe point.' : 'Running.';
    case 'succeeded': {
      // Null when either time is missing or they are out of order, so each sentence below also has
      // a form without a duration.
      const duration = jobDuration(job.startedAt, job.finishedAt);
      const problem = outcomeProblem(job);
      if (problem) return duration ? `${problem} It took ${duration}.` : problem;
      return duration ? `Finished after ${duration}.` : 'Finished.';
    }
    case 'failed':
      return `Failed: ${because('it stopped with an error the daemon did not describe.')}`;
    case 'interrupted':
      return `Interrupted: ${because('the background service stopped while it ran.')}`;
    case 'cancelled':
      return job.startedAt
        ? 'Cancelled while it ran; what it finished before stopping is kept.'
        : 'Cancelled before it started; nothing was done.';
  }
}

function pauseSentence({ kind, error }: JobListItem, { resumeAfter, reason }: JobPause): string {
  // Only 'rate' has its own text; 'daily_quota' and null both read as the daily quota.
  const usual =
    reason === 'rate'
      ? 'Google kept answering that too many requests were being sent.'
      : 'Google’s daily quota for this account is used up.';
  // A message on the job itself takes precedence over the usual explanation.
  const why = error?.message ? withStop(error.message) : usual;
  const kept = kind === 'webhook_delivery' ? '' : '; days already collected are kept';
  return `Paused: ${why} It carries on by itself after ${formatTimestamp(resumeAfter)}${kept}.`;
}

export function withStop(text: string): string {
  const trimmed = text.trim();
  // Ending marks are looked for after trimming: "Is the disk full?  " only loses its spaces, while
  // "Make room" becomes "Make room."
  return /[.!?]$/.test(trimmed) ? trimmed : `${trimmed}.`;
}

/** "40 s", "12 min", "1 h 5 min"; null where the times don't tell. */
export function jobDuration(start: string | null, end: string | null): string | null {
  // A missing or unreadable time gives NaN, which survives the subtraction, so one check covers
  // both ends.
  const ms = Date.parse(end ?? '') - Date.parse(start ?? '');
  if (Number.isNaN(ms) || ms < 0) return null;
  // Each unit is rounded before it is compared with its limit, so 59.6 s goes on to the minutes
  // instead of reading "60 s". Likewise 3570 s rounds to 60 minutes and reads "1 h", and 3900 s is
  // 65 minutes, or "1 h 5 min".
  const seconds = Math.round(ms / 1000);
  if (seconds < 60) return `${seconds} s`;
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `${minutes} min`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} h${rest > 0 ? ` ${rest} min` : ''}`;
}

/** Whether a job can be cancelled; if not, why, unless that is plain to see. */
export function jobCancelState(job: JobListItem): { offered: boolean; reason: string | null } {
  // Checked first, so an ended job shows no reason even if a cancel had been asked for.
  if (job.terminal) return { offered: false, reason: null };
  if (job.cancelRequested) return { offered: false, reason: 'Cancel already asked for.' };
  if (job.kind !== 'site_purge') return { offered: true, reason: null };
  return {
    offered: false,
    reason: 'A site removal cannot be stopped once it has started; it finishes even after a restart.',
  };
}

/** What is asked before a job is cancelled. */
export function jobCancelWording(job: JobListItem): { title: string; lost: string; kept: string } {
  // Must come before the paid check: a queued paid job has sent nothing yet, so the warning about
  // charges would be wrong for it.
  if (job.state === 'queued') {
    return {
      title: `Cancel “${jobLabel(job)}” before it starts?`,
      lost: job.paid ? 'Nothing is sent and nothing is charged.' : 'Nothing is lost: it has not started.',
      kept: LATER,
    };
  }
  const title = `Cancel “${jobLabel(job)}”?`;
  if (job.paid) {
    return {
      title,
      lost: 'It stops before sending any more paid requests, so the rest of the run is not collected.',
      kept: 'Requests already sent are still charged (US$), and their results are kept; a free pickup collects any that are still waiting.',
    };
  }
  // These kinds are told that their next run carries on; other unpaid kinds are told to run the
  // job again.
  if (['gsc_backfill', 'snapshot', 'run_due'].includes(job.kind)) {
    return {
      title,
      lost: 'It stops at its next safe point; the days or sites it had not reached are not collected now.',
      kept: 'Everything it collected so far is kept, and the next run carries on from there.',
    };
  }
  return {
    title,
    lost: 'It stops at its next safe point; the rest of the work is not done.',
    kept: 'Anything it finished and saved before stopping is kept. Run it again to finish the job.',
  };
}

/** A name for each job that tells it from all others of its table, for those who hear only its buttons. */
export function jobRowNames(
  jobs: readonly JobListItem[],
  siteName: (job: JobListItem) => string,
): ReadonlyMap<string, string> {
  const named = jobs.map((job) => {
    const when = job.startedAt
      ? `started ${formatTimestamp(job.startedAt)}`
      : `queued ${formatTimestamp(job.createdAt)}`;
    return { id: job.id, name: `${jobLabel(job)} job for ${siteName(job)}, ${when}` };
  });
  // Names collide when label, site and formatted time are all the same. Grouping keeps the order
  // of the list, so two such jobs become "(1 of 2)" and "(2 of 2)" from the top down.
  const alike = Map.groupBy(named, ({ name }) => name).values();
  // Entries come out group by group rather than in list order, so names are to be looked up by id.
  // A number can change when a like job joins or leaves the list.
  return new Map(
    [...alike].flatMap((same) =>
      same.map(({ id, name }, index) => [
        id,
        same.length > 1 ? `${name} (${index + 1} of ${same.length})` : name,
      ]),
    ),
  );
}
