import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { plainErrorMessage } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { type DueWorkDone, isDue, saveAsDone } from './due-task.ts';
import type { JobHelpers } from './job.ts';

/** One pass over what the service does of its own accord: the work that is due, one piece after another. */
export async function doDueWork(_payload: object, helpers: JobHelpers): Promise<DueRunResult> {
  const { service, signal, safePoint } = helpers;
  const startedAt = isoUtcNow();
  const done = { collectedPendingTasks: 0, sitesSnapshotted: [], errors: [] };
  for (const task of service.scheduler.tasks) {
    safePoint();
    if (!('run' in task) || !isDue(task, service)) continue;
    try {
      add(done, await task.run(helpers));
      saveAsDone(task, service);
    } catch (error) {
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
