import { getSite } from '#engine/storage/workspace/sites.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import type { DueTask } from '../../jobs/due-task.ts';
import { listUnfinishedJobs, type UnfinishedJob } from '../../jobs/unfinished-jobs.ts';
import { isKeyringClosed } from '../../secrets/keyring-refusal.ts';
import type { Stored } from '../../service-context.ts';
import { readSetting } from '../../settings/workspace-settings.ts';
import { sourceResult } from '../source-result.ts';
import { searchConsole } from './search-console.ts';

/** Histories whose loading ended for want of access go on once there is some again. */
export const resumeHistories: DueTask = {
  name: 'resume_histories',
  goesOnInDoubt: true,
  isDue: (_lastDone, service) => historiesToResume(service).length > 0,
  async run({ service }) {
    const isAnswered = await service.googleAccess.token().then(
      () => true,
      // A load that is refused again ends at once, and then waits for the next sign-in.
      (error) => toPlainAppError(error).code === 'unauthorized',
    );
    if (isAnswered) for (const { id } of historiesToResume(service)) service.jobs.tryAgain(id);
    return {};
  },
};

/**
 * Where the sign-in was missing, that takes a new one. A keyring may be open at any moment. Whether a property can be
 * read again shows when its newest days are collected.
 */
function historiesToResume({ stores }: Stored): UnfinishedJob[] {
  const { control } = stores;
  const connectedAt = readSetting(control, 'google.connected_at') ?? '';
  return listUnfinishedJobs(control).filter(
    ({ kind, state, error_code: problem, finished_at: endedAt, site_uid: siteUid }) =>
      kind === 'gsc_backfill' &&
      state === 'failed' &&
      (isKeyringClosed(problem ?? undefined) ||
        (problem === 'unauthorized' && connectedAt >= endedAt!) ||
        (REFUSALS.includes(problem!) && wasReadSince({ stores }, siteUid!, endedAt!))),
  );
}

/** What Google answers to an account without access, and to a project that isn't set up. */
const REFUSALS = ['unauthorized', 'forbidden', 'conflict'];

function wasReadSince({ stores }: Stored, siteUid: string, endedAt: string): boolean {
  const site = getSite(stores.workspace, siteUid);
  const result = site && sourceResult({ stores }, site, searchConsole);
  return Boolean(result && !result.problem && result.got !== null && result.at > endedAt);
}
