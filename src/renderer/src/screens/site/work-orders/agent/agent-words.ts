/*
 * Turns the records of a submission and its events into the short texts of the agent panel. These
 * are pure functions and a table of labels, so the callers can print the results while rendering.
 * Where something may be absent, a fixed word or an empty string takes its place.
 */
import type {
  WorkOrderEvent,
  WorkOrderSubmissionSummary,
} from '#shared/daemon-registry/work-order-submission.ts';
import { UNKNOWN } from '../../../../components/format/figures.ts';
import type { StatusTone } from '../../../../components/pieces/status-badge.tsx';

export type Build = NonNullable<WorkOrderSubmissionSummary['build']>;

/**
 * Keyed by the kinds themselves, so a new kind doesn't compile until it has a label.
 */
export const EVENT_LABELS: Readonly<Record<WorkOrderEvent['kind'], string>> = {
  ask: 'Question',
  answer: 'Answer',
  attach_pr: 'PR attached',
  cancel: 'Cancelled',
  lease: 'Lease',
  release: 'Lease released',
  submit: 'Submitted',
};

/**
 * No build and `not_checked` are settled first, since neither has a result to report. After them,
 * whatever isn't `passed` counts as failed: a passed build from `ci` gives “Passed (CI)”.
 */
export function buildOutcomeBadge(build: Build | null): { tone: StatusTone; label: string } {
  if (!build) return { tone: 'neutral', label: 'Not run yet' };
  if (build.outcome === 'not_checked') return { tone: 'neutral', label: 'Build not checked' };
  const where = build.source === 'ci' ? 'CI' : 'sandboxed local build';
  return build.outcome === 'passed'
    ? { tone: 'pass', label: `Passed (${where})` }
    : { tone: 'fail', label: `Failed (${where})` };
}

/** What was said with an event; empty when nothing was. */
export function eventText({ body }: Pick<WorkOrderEvent, 'body'>): string {
  // The first text that isn't blank wins, so a body with both a question and a reason shows the
  // question.
  const texts = [body.question, body.answer, body.prUrl, body.reason];
  return texts.find((text): text is string => typeof text === 'string' && text.trim() !== '') ?? '';
}

export function shortCommit(commit: string | null): string {
  return commit?.slice(0, 12) ?? UNKNOWN;
}

/** What the code host's checks of the exact commit found. */
export function ciTrace({ repo, headSha, ...lists }: NonNullable<Build['ci']>): string {
  // The order is fixed, and an empty list reads “none”: with only `lint` failing it gives “failing
  // lint · missing none · pending none”.
  const named = (['failing', 'missing', 'pending'] as const).map(
    (list) => `${list} ${lists[list].join(', ') || 'none'}`,
  );
  return `GitHub checks on ${repo} @ ${shortCommit(headSha)}: ${named.join(' · ')}`;
}

/** What a build on this computer ran, and how far it was shut in. */
export function localTrace(build: NonNullable<Build['local']>): string {
  const scripts = build.scripts.map(({ name, outcome }) => `${name}: ${outcome.replace('_', ' ')}`);
  const network = build.networkIsolated ? 'network cut off' : 'network not cut off';
  const files = build.filesystemSandboxed
    ? 'filesystem read-only, daemon folders covered'
    : 'filesystem not sandboxed';
  return `${[...scripts, network, files].join(' · ')} (${build.isolation})`;
}
