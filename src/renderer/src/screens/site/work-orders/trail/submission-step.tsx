/*
 * Shows the order as it was written, then what was submitted for it with the outcome of build and
 * claims, and the merge commit if one is recorded. It only reads the order; its one action hands
 * the order's id to the parent to open it.
 */
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { formatTimestamp } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import styles from './evidence.module.css';

interface SubmissionStepProps {
  order: TrailOrder;
  onOpenOrder: (id: string) => void;
}

/**
 * Typed as literals so that each value fits the badge's tone. The keys are the build states, so a
 * new state needs an entry here.
 */
const BUILD_TONES = { passed: 'pass', failed: 'fail', not_checked: 'neutral' } as const;

/** What an agent handed in for the order, and how that was checked. */
export function SubmissionStep({ order, onOpenOrder }: SubmissionStepProps) {
  const { submission, mergeCommit } = order;
  // Targets are keyed by position, so equal ones may stand side by side. An empty commitSha counts
  // as no commit. The status may hold several underscores and needs replaceAll; the build states
  // have at most one.
  return (
    <>
      <h3 className="head">{order.title}</h3>
      <p className="muted">
        Created {formatTimestamp(order.createdAt)} · {order.status.replaceAll('_', ' ')}
      </p>
      <ul className="mono">
        {order.targets.map((target, index) => (
          <li key={index}>{target}</li>
        ))}
      </ul>
      {submission ? (
        <>
          <p>
            Submitted {formatTimestamp(submission.submittedAt)} ·{' '}
            {submission.commitSha ? (
              <span className="mono">{submission.commitSha}</span>
            ) : (
              'No commit recorded'
            )}
          </p>
          <div className={styles.badges}>
            <StatusBadge
              tone={BUILD_TONES[submission.build]}
              label={`Build ${submission.build.replace('_', ' ')}`}
            />
            <StatusBadge {...claimsBadge(submission.claimsPassed)} />
          </div>
        </>
      ) : (
        <p>No agent submission is linked to this work order.</p>
      )}
      {mergeCommit && (
        <p>
          Merged commit <span className="mono">{mergeCommit}</span>
        </p>
      )}
      <Button size="small" data-offline-ok="" onClick={() => onOpenOrder(order.id)}>
        Open work order
      </Button>
    </>
  );
}

/**
 * Null means that nobody checked the claims and must be tested first: it is falsy, and would
 * otherwise be shown as a failure.
 */
function claimsBadge(passed: boolean | null) {
  if (passed === null) return { tone: 'neutral', label: 'Claims not checked' } as const;
  return passed
    ? ({ tone: 'pass', label: 'Claims passed' } as const)
    : ({ tone: 'fail', label: 'Claims failed' } as const);
}
