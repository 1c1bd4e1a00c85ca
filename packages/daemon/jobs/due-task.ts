import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import type { JobHelpers } from './job.ts';

/** Whether it is time for a task, by when it was last done. */
export type Schedule = (lastDone: Date | null, service: ServiceContext) => boolean;

/** Work that comes due again and again. */
export type DueTask = DueWork | DueJob;

/** Done as part of a pass over what is due, which waits for it. When it throws, the next pass tries again. */
export interface DueWork {
  /** The time of the last run is kept under it. */
  name: string;
  isDue: Schedule;
  /** Deletes, ends or gives up by age, so it waits for as long as the clock may be wrong. */
  goesByAge?: true;
  run: (helpers: JobHelpers) => Promise<DueWorkDone>;
}

/** Done by a job of its own, so that it never waits for the rest of a pass. */
export interface DueJob {
  name: string;
  isDue: Schedule;
  start: (service: ServiceContext) => void;
}

/** What a task adds to the result of its pass. */
export type DueWorkDone = Partial<Omit<DueRunResult, 'startedAt' | 'finishedAt'>>;

export function isDue(task: DueTask, service: ServiceContext): boolean {
  const lastDone = getConfig(service.stores.control, keyOf(task));
  return task.isDue(lastDone === null ? null : new Date(lastDone), service);
}

export function saveAsDone(task: DueTask, { stores }: ServiceContext): void {
  setOwnConfig(stores.control, keyOf(task), isoUtcNow());
}

function keyOf({ name }: DueTask): string {
  return `scheduler.last_done.${name}`;
}
