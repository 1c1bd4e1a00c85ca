/*
 * Shows a job's cost as free, an amount, or a placeholder whose reason depends on whether the job
 * has ended.
 */
import type { JobListItem } from '#bridge/calls/jobs-calls.ts';
import { formatMicros } from '../../../components/format/money.ts';
import { NullValue } from '../../../components/pieces/null-value.tsx';

export function SpendCell({ job }: { job: JobListItem }) {
  if (!job.paid) return <span className="muted">Free</span>;
  // Compared with null so that a spend of 0 still shows as an amount.
  if (job.spendMicros !== null) return formatMicros(job.spendMicros);
  return (
    <NullValue
      reason={
        job.terminal
          ? 'The job did not report what it spent; Paid data and spend limits has the spend ledger'
          : 'Not known until it finishes'
      }
    />
  );
}
