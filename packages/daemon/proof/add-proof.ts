/*
 * Checks one job that a caller reports and stores it as proof of work in a place. Site, length,
 * date and required texts are checked before the only write, so a refused job leaves nothing
 * behind.
 */
import { type LocalProofItemRow, upsertLocalProofItem } from '#engine/storage/workspace/local-proof-items.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { writtenDay } from '#shared/written-day.ts';
import { actorOf, type Caller } from '../caller.ts';
import { assertShortEnough } from '../server/record-size.ts';
import { required } from '../server/required.ts';
import type { Stored } from '../service-context.ts';
import { requireSite } from '../sites/require-site.ts';
import { jobDigest } from './job-digest.ts';
import { isToCome, jobsOfAgentsByDigest } from './proven-jobs.ts';

/** Adds one job done in one place. The owner's word for a job that an agent had recorded makes it the owner's. */
export function addProof(
  { stores }: Stored,
  { jobDate, ...job }: DaemonInput<'proof.add'>,
  caller: Caller,
): LocalProofItemRow {
  const { workspace } = stores;
  const site = requireSite(workspace, job);
  assertShortEnough(job, 'The job');
  const day = writtenDay(jobDate.trim());
  if (day === null) {
    throw new AppError('invalid_input', 'The date of the job is a day such as 2026-12-08.', {
      field: 'jobDate',
    });
  }
  if (isToCome(site, day)) {
    throw new AppError('invalid_input', 'This job is still to come, so it proves nothing yet.', {
      field: 'jobDate',
    });
  }
  const locality = required(job.locality, 'locality');
  const summary = required(job.summary, 'summary');
  // The digest is made of the same place, day and summary that are stored below. A job that
  // differs in one of them may therefore not be recognised as the agent's.
  const same = jobsOfAgentsByDigest(workspace, site.site_uid).get(jobDigest(locality, day, summary));
  // `...job` has to come first, so that the checked and trimmed values replace the raw ones. Only
  // an owner passes the id of the agent's job, which makes this an update of that job; an agent's
  // call passes none.
  return upsertLocalProofItem(workspace, {
    ...job,
    id: caller.role === 'owner' ? same?.[0] : undefined,
    locality,
    postcode: job.postcode?.trim(),
    jobDate: day,
    summary,
    recordedBy: actorOf(caller),
  });
}
