/*
 * Shows a job's progress as a bar, a line of text or a placeholder, laying live values over the
 * listed ones.
 */
import type { JobListItem } from '#bridge/calls/jobs-calls.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Progress } from '../../../components/pieces/progress.tsx';
import { jobLabel } from './jobs-text.ts';
import type { LiveProgress } from './use-live-progress.ts';

interface ProgressCellProps {
  job: JobListItem;
  /** Ahead of what is listed */
  live: LiveProgress | undefined;
}

/** How far a job has come, as far as it says. */
export function ProgressCell({ job, live }: ProgressCellProps) {
  const { done, total, label } = job.progress;
  // A total of null or 0 gives null, so nothing is divided by zero. The clamp holds 12 of 10 at 1.
  const listed = done !== null && total ? Math.min(Math.max(done / total, 0), 1) : null;
  // Live values replace listed ones field by field, and a live 0 counts as a value.
  const fraction = live?.fraction ?? listed;
  const words = live?.stage ?? label;
  if (fraction === null && !words) {
    return job.state === 'running' ? (
      <NullValue reason="This job does not report its progress" />
    ) : (
      <span className="muted">Not started</span>
    );
  }
  // The percentage may be live while the counts are the listed ones, so the two can differ for a
  // while.
  const parts = [
    fraction !== null && `${Math.round(fraction * 100)}%`,
    done !== null && total !== null && `${formatInt(done)} of ${formatInt(total)}`,
    words,
  ];
  const text = parts.filter(Boolean).join(' · ');
  if (fraction === null) return <p className="small">{text}</p>;
  return (
    <Progress
      label={
        <>
          <span className="unseen">{jobLabel(job)} progress: </span>
          {text}
        </>
      }
      done={fraction}
      total={1}
    />
  );
}
