import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import type { ServiceContext } from '../service-context.ts';
import { followComputerTimeZone } from '../settings/workspace-time-zone.ts';
import { type DueTask, isDue, saveAsDone } from './due-task.ts';
import type { StartedJob } from './job-runner.ts';
import { PASS_INTERVAL_MS } from './schedules.ts';

/** Timers stand still while the computer sleeps, so the clock is looked at more often than there are passes. */
const LOOK_EVERY_MS = 60_000;

/** Has what is due done regularly, and once after a sleep, however long that was. */
export class Scheduler {
  readonly tasks: readonly DueTask[];
  readonly #context: () => ServiceContext;
  #lastPass = Number.NEGATIVE_INFINITY;
  #takeBackLook = () => {};

  /** The scheduler is itself part of the context, which it therefore asks for once it is needed. */
  constructor(context: () => ServiceContext, tasks: readonly DueTask[]) {
    this.#context = context;
    this.tasks = tasks;
  }

  begin(): void {
    this.#takeBackLook = this.#context().clock.after(LOOK_EVERY_MS, () => {
      this.begin();
      this.#look();
    });
  }

  stop(): void {
    this.#takeBackLook();
  }

  /** Has the next look be followed by a pass, however short ago the last one was. */
  hurry(): void {
    this.#lastPass = Number.NEGATIVE_INFINITY;
  }

  /** Has what is due done now, by a job. Asked again before its end, that job is answered. */
  runDue(actor: string): StartedJob<DueRunResult> {
    this.#startDueJobs();
    return this.#context().jobs.start('run_due', { payload: {}, actor });
  }

  #look(): void {
    // Much is due by this computer's clock, and it may have been taken elsewhere.
    followComputerTimeZone();
    const service = this.#context();
    const now = Date.now();
    // The clock may also have been set back.
    if (Math.abs(now - this.#lastPass) < PASS_INTERVAL_MS) return;
    this.#lastPass = now;
    try {
      if (this.tasks.some((task) => 'run' in task && isDue(task, service))) this.runDue('scheduler');
      else this.#startDueJobs();
    } catch (error) {
      service.log.error('The scheduled work could not be started.', error);
    }
  }

  #startDueJobs(): void {
    const service = this.#context();
    for (const task of this.tasks) {
      if (!('start' in task) || !isDue(task, service)) continue;
      try {
        task.start(service);
        saveAsDone(task, service);
      } catch (error) {
        service.log.error(`The scheduled task "${task.name}" could not be started.`, error);
      }
    }
  }
}
