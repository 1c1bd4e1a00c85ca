import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import type { ServiceContext } from '../service-context.ts';
import { type DueTask, isDue, keepAsDone } from './due-task.ts';
import { dueTasks } from './due-tasks.ts';
import type { StartedJob } from './job-runner.ts';
import { PASS_INTERVAL_MS } from './schedules.ts';

/** Timers stand still while the computer sleeps, so the clock is looked at more often than there are passes. */
const LOOK_EVERY_MS = 60_000;

/** Has what is due done regularly, and once after a sleep, however long that was. */
export class Scheduler {
  readonly intervalMs = PASS_INTERVAL_MS;
  readonly #service: ServiceContext;
  readonly #tasks: readonly DueTask[];
  #lastPass = Number.NEGATIVE_INFINITY;
  #takeBackLook = () => {};

  constructor(service: ServiceContext, tasks: readonly DueTask[] = dueTasks) {
    this.#service = service;
    this.#tasks = tasks;
  }

  begin(): void {
    this.#takeBackLook = this.#service.clock.after(LOOK_EVERY_MS, () => {
      this.begin();
      this.#look();
    });
  }

  stop(): void {
    this.#takeBackLook();
  }

  #look(): void {
    const now = this.#service.clock.now().getTime();
    // The clock may also have been set back.
    if (Math.abs(now - this.#lastPass) < this.intervalMs) return;
    this.#lastPass = now;
    try {
      startDueJobs(this.#service, this.#tasks);
      if (this.#tasks.some((task) => 'run' in task && isDue(task, this.#service))) {
        this.#service.jobs.start('run_due', { payload: {}, actor: 'scheduler' });
      }
    } catch (error) {
      this.#service.log.error('The scheduled work could not be started.', error);
    }
  }
}

/** A pass that somebody asks for. While one is under way, it is the same. */
export function runDueNow(service: ServiceContext, actor: string): StartedJob<DueRunResult> {
  startDueJobs(service, dueTasks);
  return service.jobs.start('run_due', { payload: {}, actor });
}

function startDueJobs(service: ServiceContext, tasks: readonly DueTask[]): void {
  for (const task of tasks) {
    if (!('start' in task) || !isDue(task, service)) continue;
    try {
      task.start(service);
      keepAsDone(task, service);
    } catch (error) {
      service.log.error(`The scheduled task "${task.name}" could not be started.`, error);
    }
  }
}
