/*
 * Goes through the scheduler's tasks that the state of the clock allows, runs those that are due
 * and gathers what they did into one result. A task that fails adds an error and the pass goes on,
 * while a request to end stops all of it.
 */
import { hasClockJumped } from '#engine/storage/control/noted-time.ts';
import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { isClockInDoubt, whyWorkWaits } from '../sure-clock.ts';
import { type DueWorkDone, isDue, saveAsDone } from './due-task.ts';
import type { JobHelpers } from './job.ts';

/** One pass over what the service does of its own accord: the work that is due, one piece after another. */
export async function doDueWork(_payload: object, helpers: JobHelpers): Promise<DueRunResult> {
  const { service, signal, safePoint } = helpers;
  const { scheduler, stores } = service;
  const startedAt = isoUtcNow();
  const done = { collectedPendingTasks: 0, sitesSnapshotted: [], errors: [] };
  // Read before the wait below, so that it tells how the clock stood when the pass began.
  const wasInDoubt = isClockInDoubt(service);
  const tasks = await scheduler.allowedTasks();
  if (wasInDoubt) scheduler.startDueJobs(tasks);
  if (tasks.length < scheduler.tasks.length) {
    add(done, { errors: [{ siteUid: null, message: whyWorkWaits(service) }] });
  }
  for (const task of tasks) {
    safePoint();
    // Tasks with `start` have a job of their own and are passed over here.
    if (!('run' in task) || !isDue(task, service)) continue;
    // It may have jumped since the pass began.
    if (hasClockJumped(stores.control) && !(await scheduler.allowedTasks()).includes(task)) continue;
    try {
      add(done, await task.run(helpers));
      // Reached only when the task didn't throw, so one that failed stays due for the next pass.
      saveAsDone(task, service);
    } catch (error) {
      // Once the job was asked to end, the error most likely comes of that. It goes on to
      // `attemptJob`, which tells a cancelled job from a stopping service.
      if (signal.aborted) throw error;
      service.log.error(`The scheduled task "${task.name}" failed.`, error);
      add(done, { errors: [{ siteUid: null, message: plainErrorMessage(error) }] });
    }
  }
  return { startedAt, finishedAt: isoUtcNow(), ...done };
}

/** Counts add up, lists grow. */
function add(total: Record<string, unknown>, more: DueWorkDone): void {
  for (const [name, value] of Object.entries(more)) {
    const before = total[name];
    total[name] = Array.isArray(value)
      ? [...((before as unknown[] | undefined) ?? []), ...value]
      : ((before as number | undefined) ?? 0) + value;
  }
}
