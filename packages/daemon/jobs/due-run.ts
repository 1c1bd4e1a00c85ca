/*
 * Makes a job function out of a fixed list of tasks. Each call checks afresh which of them are
 * due, runs these in the order given and sums up their results, with a failed task as an error in
 * the list.
 */
import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type DueTask, type DueWorkDone, isDue, keepAsDone } from './due-task.ts';
import type { JobHelpers } from './job.ts';

/** One pass over the given tasks: does what is due of them, one after another. */
export function dueRun(
  tasks: readonly DueTask[],
): (payload: object, helpers: JobHelpers) => Promise<DueRunResult> {
  return async (_payload, helpers) => {
    const { service, signal, safePoint } = helpers;
    // Both times come from the service's clock, so start and end can be compared.
    const now = () => isoUtcNow(service.clock.now());
    const startedAt = now();
    const done = { collectedPendingTasks: 0, sitesSnapshotted: [], errors: [] };
    for (const task of tasks) {
      // Stands outside the `try`, so a request to end leaves the pass at once and isn't noted as a
      // task's failure.
      safePoint();
      if (!('run' in task) || !isDue(task, service)) continue;
      try {
        add(done, await task.run(helpers));
        keepAsDone(task, service);
      } catch (error) {
        if (signal.aborted) throw error;
        service.log.error(`The scheduled task "${task.name}" failed.`, error);
        add(done, { errors: [{ siteUid: null, message: plainErrorMessage(error) }] });
      }
    }
    return { startedAt, finishedAt: now(), ...done };
  };
}

/** Counts add up, lists grow. */
function add(total: Record<string, unknown>, more: DueWorkDone): void {
  // With 2 in the total, 3 more make 5; a list of one error and another of one make two. A name
  // that isn't there yet starts from 0 or an empty list.
  for (const [name, value] of Object.entries(more)) {
    const before = total[name];
    total[name] = Array.isArray(value)
      ? [...((before as unknown[]) ?? []), ...value]
      : ((before as number) ?? 0) + value;
  }
}
