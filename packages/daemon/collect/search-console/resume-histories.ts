import type { DueTask } from '../../jobs/due-task.ts';
import { listUnfinishedJobs, type UnfinishedJob } from '../../jobs/unfinished-jobs.ts';
import { isKeyringClosed } from '../../secrets/keyring-refusal.ts';
import type { ServiceContext } from '../../service-context.ts';
import { readSetting } from '../../settings/workspace-settings.ts';

/** Histories whose loading ended for want of access go on once there is some again. */
export const resumeHistories: DueTask = {
  name: 'resume_histories',
  isDue: (_lastDone, service) => historiesToResume(service).length > 0,
  async run({ service }) {
    const hasAccess = await service.googleAccess.token().then(
      () => true,
      () => false,
    );
    if (hasAccess) for (const { id } of historiesToResume(service)) service.jobs.tryAgain(id);
    return {};
  },
};

/** Where the sign-in was missing, that takes a new one. A keyring may be open at any moment. */
function historiesToResume({ stores: { control } }: ServiceContext): UnfinishedJob[] {
  const connectedAt = readSetting(control, 'google.connected_at') ?? '';
  return listUnfinishedJobs(control).filter(
    ({ kind, state, error_code: problem, finished_at: endedAt }) =>
      kind === 'gsc_backfill' &&
      state === 'failed' &&
      (problem === 'unauthorized' ? connectedAt >= endedAt! : isKeyringClosed(problem ?? undefined)),
  );
}
