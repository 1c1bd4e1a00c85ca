import { siteIdHash } from '#engine/backup/site-tombstones.ts';
import { jobsInState } from '#engine/storage/control/jobs.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { isBeingPurged, markForRemoval } from '#engine/storage/workspace/site-removal.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import type { SitePurgeResult } from '#shared/daemon-registry/outputs/site-removal.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { MOST_JOBS } from '../jobs/job-page.ts';
import type { StartedJob } from '../jobs/job-runner.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import { requireIdentity } from '../sites/require-identity.ts';
import { publishedCopies } from './published-copies.ts';
import { blockingJobs, confirmPhrase } from './removal-plan.ts';

/**
 * Hides a site and has everything about it deleted. All of this happens at once: nothing can begin to work on the site
 * between the look at what does and its disappearance.
 */
export function startRemoval(
  service: ServiceContext,
  { siteUid, confirm, linksRemovedByOwner = false }: Omit<DaemonInput<'sites.delete'>, 'async'>,
): StartedJob<SitePurgeResult> {
  const { workspace } = service.stores;
  const site = requireIdentity(workspace, siteUid);
  if (confirm.trim() !== confirmPhrase(site)) {
    throw new AppError(
      'invalid_input',
      'The words that confirm the removal are not those of this site. Nothing was removed.',
      { field: 'confirm' },
      "Look at the removal again in the site's settings.",
    );
  }
  if (!isBeingPurged(workspace, siteUid)) {
    assertNothingWorksOn(service, siteUid);
    const left = publishedCopies(workspace, siteUid).filter(({ removableByApp }) => !removableByApp);
    if (left.length > 0 && !linksRemovedByOwner) throw stillPublished(left.length);
    const { slug, name, domain } = site;
    markForRemoval(workspace, siteUid, { slug, name, domain });
  }
  const last = jobCleaningUpAfter(service, siteUid);
  if (last) return { job: service.jobs.get(last), deduplicated: true, result: null };
  cancelJobsOf(service, siteUid);
  return service.jobs.start('site_purge', { payload: { siteUid }, siteUid, actor: 'owner' });
}

/** The job that has deleted all of a site, no longer names it, and only has to clean up. */
export function jobCleaningUpAfter({ stores }: Stored, siteUid: string): string | null {
  const active = (['queued', 'running'] as const).flatMap((state) => jobsInState(stores.control, state));
  const hash = siteIdHash(siteUid);
  return active.find(({ cursor_json }) => safeJsonObject(cursor_json).siteIdHash === hash)?.id ?? null;
}

/** What the service began by itself, and what would go on by itself later and write to a site that is gone. */
export function cancelJobsOf({ jobs }: ServiceContext, siteUid: string): void {
  const left = jobs.list({ siteUid, state: ['running', 'queued', 'interrupted'], limit: MOST_JOBS });
  for (const { id } of left.jobs) jobs.cancel(id);
}

function assertNothingWorksOn(service: ServiceContext, siteUid: string): void {
  const blocking = blockingJobs(service, siteUid);
  if (blocking.length === 0) return;
  throw new AppError(
    'conflict',
    'Background jobs that could write to this site are queued or running. Nothing was removed.',
    { reason: 'jobs_active', jobs: blocking.map(({ id, kind }) => ({ id, kind })) },
    'Wait for them to end or cancel them under Background jobs, then try again.',
  );
}

function stillPublished(copies: number): AppError {
  return new AppError(
    'conflict',
    `${copies === 1 ? 'A published report' : `${copies} published reports`} of this site can still be read on the internet, and the app cannot take ${copies === 1 ? 'it' : 'them'} down. Nothing was removed.`,
    { reason: 'published_copies', copies },
    'Remove the published reports at their host, say so, and try again.',
  );
}
