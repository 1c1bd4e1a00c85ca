import { jobsInState } from '#engine/storage/control/jobs.ts';
import { listSitesUnderRemoval } from '#engine/storage/workspace/site-removal.ts';
import type { DueJob } from '../jobs/due-task.ts';
import { everyMinutes } from '../jobs/schedules.ts';
import type { ServiceContext } from '../service-context.ts';
import { cancelJobsOf, jobCleaningUpAfter } from './start-removal.ts';

const isTime = everyMinutes(30);

/** Goes on with removals that failed, also with those that a restored backup knows of. */
export const finishRemovals: DueJob = {
  name: 'finish_site_removals',
  goesOnInDoubt: true,
  isDue: (lastDone, service) => {
    const { sites, jobs } = unfinished(service);
    return sites.length + jobs.length > 0 && isTime(lastDone);
  },
  start(service) {
    const { sites, jobs } = unfinished(service);
    for (const jobId of jobs) service.jobs.tryAgain(jobId);
    for (const siteUid of sites) {
      cancelJobsOf(service, siteUid);
      service.jobs.start('site_purge', { payload: { siteUid }, siteUid, actor: 'scheduler' });
    }
  },
};

/** Removals that nobody works on: of sites that are still marked, and jobs that only have to clean up after theirs. */
function unfinished(service: ServiceContext) {
  const { stores, jobs } = service;
  const { control, workspace } = stores;
  const underWay = new Set(jobs.active().map(({ kind, siteUid }) => kind === 'site_purge' && siteUid));
  const ended = (['failed', 'interrupted'] as const).flatMap((state) => jobsInState(control, state));
  return {
    sites: listSitesUnderRemoval(workspace).filter(
      (siteUid) => !underWay.has(siteUid) && !jobCleaningUpAfter(service, siteUid),
    ),
    jobs: ended
      .filter(({ kind, site_uid, cursor_json }) => kind === 'site_purge' && !site_uid && cursor_json)
      .map(({ id }) => id),
  };
}
