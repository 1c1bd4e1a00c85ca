/*
 * Derives from an order what the trail shows: its stage label, the step it has reached, the
 * verdict that may be seen, and a line of state and info for each step. Nothing is stored or
 * fetched; the results follow from the order passed in. The verdict step goes through
 * visibleVerdict, the same gate that guards the full reading, so the two cannot disagree.
 */
import type { ReleaseVerdictCard } from '#shared/releases/release-verdict-card.ts';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { formatInt } from '../../../../components/format/figures.ts';

export type StepId = 'source' | 'submission' | 'deployment' | 'live' | 'verdict';

export interface Step {
  id: StepId;
  name: string;
  info: string;
  state: 'failed' | 'done' | 'pending';
}

/**
 * The Record type demands an entry for each stage, so a new one fails to compile until it is
 * placed here. A step of null means that the stage alone does not tell, and currentStep looks at
 * the evidence.
 */
const STAGES: Readonly<Record<TrailOrder['stage'], { label: string; step: StepId | null }>> = {
  work: { label: 'In progress', step: 'submission' },
  merge: { label: 'Awaiting merge', step: 'submission' },
  deployment: { label: 'Confirm deployment', step: 'deployment' },
  live: { label: 'Check live pages', step: 'live' },
  failed: { label: 'Live check failed', step: 'live' },
  measuring: { label: 'Measuring', step: 'verdict' },
  review: { label: 'Owner review', step: 'verdict' },
  signed: { label: 'Signed off', step: 'verdict' },
  /** Wherever it came to a halt */
  blocked: { label: 'Blocked', step: null },
};

export function stageLabel({ stage }: Pick<TrailOrder, 'stage'>): string {
  return STAGES[stage].label;
}

/** The step that the order has come to. */
export function currentStep({ stage, deployment, release, mergeCommit }: TrailOrder): StepId {
  const { step } = STAGES[stage];
  if (step) return step;
  // From here on the order is blocked. The furthest evidence decides: a deployment leads to the
  // live checks, a release or merge commit to the deployment, and anything less to the submission.
  if (deployment) return 'live';
  return release || mergeCommit ? 'deployment' : 'submission';
}

/** The release's read-back, once every page is known to be live: before that it would measure something else. */
export function visibleVerdict({ stage, deployment, live, verdict }: TrailOrder): ReleaseVerdictCard | null {
  const isMeasured = stage === 'measuring' || stage === 'review' || stage === 'signed';
  // The length is tested because every() is true for an empty list, and an order without pages
  // would pass as live.
  const isLive = live.length > 0 && live.every(({ state }) => state === 'passed');
  return deployment && isLive && isMeasured ? verdict : null;
}

/** What proves that an order worked, from the comparison that it came from to the verdict. */
export function steps(order: TrailOrder): Step[] {
  const { source, submission, deployment, live, stage } = order;
  // Compared with false, since null means the claims were not checked and is no failure. Without a
  // submission both sides are false.
  const hasFailed = submission?.build === 'failed' || submission?.claimsPassed === false;
  const verdict = visibleVerdict(order);
  // Failure wins over done: a submission that was handed in but whose build failed shows as
  // failed.
  const state = (isDone: boolean, isFailed = false) => (isFailed ? 'failed' : isDone ? 'done' : 'pending');
  // The order of this list is the order of the buttons and gives them their numbers. A single
  // failed page fails the live step even if others have not been checked. The verdict step shows
  // the stage's label as soon as a verdict is visible, yet stays pending until sign-off: in review
  // it reads "Owner review" and is not done.
  return [
    {
      id: 'source',
      name: 'Investigation',
      info: source
        ? `${formatInt(source.preClicks)} → ${formatInt(source.postClicks)} clicks`
        : 'No comparison attached',
      state: state(source !== null),
    },
    {
      id: 'submission',
      name: 'Work order',
      info: submissionInfo(submission),
      state: state(submission !== null, hasFailed),
    },
    {
      id: 'deployment',
      name: 'Deployment',
      info: deployment ? formatCalendarDate(deployment.date) : 'Unconfirmed',
      state: state(deployment !== null),
    },
    {
      id: 'live',
      name: 'Live checks',
      info: liveInfo(live),
      state: state(
        live.length > 0 && live.every((page) => page.state === 'passed'),
        live.some((page) => page.state === 'failed'),
      ),
    },
    {
      id: 'verdict',
      name: 'Release verdict',
      info: verdict ? stageLabel(order) : 'Pending',
      state: state(verdict !== null && stage === 'signed'),
    },
  ];
}

function submissionInfo(submission: TrailOrder['submission']): string {
  if (!submission) return 'No submission linked';
  // Shortens the commit to its first eight characters; an empty one is reported as not recorded.
  return submission.commitSha ? `Submitted · ${submission.commitSha.slice(0, 8)}` : 'No commit recorded';
}

function liveInfo(live: TrailOrder['live']): string {
  if (live.length === 0) return 'No eligible pages';
  // Whoever reads "0 of 1 passed" takes it for a failure.
  if (live.every(({ state }) => state === 'pending')) return 'Not checked yet';
  // Counts passes against the whole list, so one passed and one pending page read "1 of 2 passed".
  return `${live.filter(({ state }) => state === 'passed').length} of ${live.length} passed`;
}
