import { type LocalProofItemRow, upsertLocalProofItem } from '#engine/storage/workspace/local-proof-items.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { writtenDay } from '#shared/written-day.ts';
import { assertShortEnough } from '../server/record-size.ts';
import { required } from '../server/required.ts';
import type { ServiceContext } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';

/** Adds one job done in one place. */
export function addProof(
  { stores: { workspace } }: ServiceContext,
  { jobDate, ...job }: DaemonInput<'proof.add'>,
): LocalProofItemRow {
  requireSite(workspace, job);
  assertShortEnough(job, 'The job');
  const day = writtenDay(jobDate.trim());
  if (day === null) {
    throw new AppError('invalid_input', 'The date of the job is a day such as 2026-12-08.', {
      field: 'jobDate',
    });
  }
  return upsertLocalProofItem(workspace, {
    ...job,
    locality: required(job.locality, 'locality'),
    postcode: job.postcode?.trim(),
    jobDate: day,
    summary: required(job.summary, 'summary'),
  });
}
