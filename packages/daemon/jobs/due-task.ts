import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext, Stored } from '../service-context.ts';
import type { JobHelpers } from './job.ts';

/** Whether it is time for a task, by when it was last done. */
export type Schedule = (lastDone: Date | null, service: ServiceContext) => boolean;

/** Work that comes due again and again. */
export type DueTask = DueWork | DueJob;

interface Due {
  /** The time of the last run is kept under it. */
  name: string;
  isDue: Schedule;
  /**
   * Deletes, ends and gives up nothing by its age, so that it may go on by a clock that is perhaps wrong, once nobody has
   * told the time for an hour. All else waits until somebody does.
   */
  goesOnInDoubt?: true;
  /** Goes on also where somebody has told another time than the clock's. */
  goesOnByWrongClock?: true;
}

/** Done as part of a pass over what is due, which waits for it. When it throws, the next pass tries again. */
export interface DueWork extends Due {
  run: (helpers: JobHelpers) => Promise<DueWorkDone>;
}

/** Done by a job of its own, so that it never waits for the rest of a pass. */
export interface DueJob extends Due {
  start: (service: ServiceContext) => void;
}

/** What a task adds to the result of its pass. */
export type DueWorkDone = Partial<Omit<DueRunResult, 'startedAt' | 'finishedAt'>>;

export function isDue(task: DueTask, service: ServiceContext): boolean {
  const lastDone = getConfig(service.stores.control, keyOf(task));
  return task.isDue(lastDone === null ? null : new Date(lastDone), service);
}

export function saveAsDone(task: DueTask, { stores }: Stored): void {
  setOwnConfig(stores.control, keyOf(task), isoUtcNow());
}

function keyOf({ name }: DueTask): string {
  return `scheduler.last_done.${name}`;
}
