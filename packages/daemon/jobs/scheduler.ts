import type { DueRunResult } from '#shared/daemon-registry/outputs/collection-runs.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { ServiceContext } from '../service-context.ts';
import { followComputerTimeZone } from '../settings/workspace-time-zone.ts';
import { type ClockState, isBehind, isClockInDoubt, judgeClock, whyWorkWaits } from '../sure-clock.ts';
import { type DueTask, isDue, saveAsDone } from './due-task.ts';
import type { StartedJob } from './job-runner.ts';
import { PASS_INTERVAL_MS } from './schedules.ts';

/** Timers stand still while the computer sleeps, so the clock is looked at more often than there are passes. */
const LOOK_EVERY_MS = 60_000;

/**
 * A clock that is wrong for minutes leaves no trace, since nothing is done by it. Where nobody tells the time for so long,
 * as without the internet, whatever deletes nothing goes on, so that backups are still made.
 */
const LOOKS_TO_WAIT = 60;

/** Why what is due can't be begun, such as on a full drive. */
export interface Standstill {
  since: string;
  reason: AppError;
}

/** Has what is due done regularly, and once after a sleep, however long that was. */
export class Scheduler {
  readonly tasks: readonly DueTask[];
  readonly #context: () => ServiceContext;
  #lastPass = Number.NEGATIVE_INFINITY;
  #takeBackLook = () => {};
  #clock: ClockState = 'right';
  #looksUnanswered = 0;
  /** Only remembered: where nothing can be written, this can't either. */
  #standstill: Standstill | null = null;

  /** The scheduler is itself part of the context, which it therefore asks for once it is needed. */
  constructor(context: () => ServiceContext, tasks: readonly DueTask[]) {
    this.#context = context;
    this.tasks = tasks;
  }

  get standstill(): Standstill | null {
    return this.#standstill;
  }

  begin(): void {
    this.#takeBackLook = this.#context().clock.after(LOOK_EVERY_MS, () => {
      this.begin();
      void this.#look();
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
    // Otherwise that job starts them, once it knows more.
    if (!isClockInDoubt(this.#context())) this.startDueJobs(this.tasks);
    return this.#context().jobs.start('run_due', { payload: {}, actor });
  }

  /** Whether anything may be collected and judged by the clock. Somebody is asked for the time where it is in doubt. */
  async mayWork(): Promise<boolean> {
    const clock = await judgeClock(this.#context());
    return clock === 'right' || (clock === 'unknown' && this.#hasWaited());
  }

  async allowedTasks(): Promise<readonly DueTask[]> {
    return this.#tasksBy(await judgeClock(this.#context()));
  }

  startDueJobs(tasks: readonly DueTask[]): void {
    const service = this.#context();
    for (const task of tasks) {
      if (!('start' in task) || !isDue(task, service)) continue;
      try {
        task.start(service);
        saveAsDone(task, service);
      } catch (error) {
        service.log.error(`The scheduled task "${task.name}" could not be started.`, error);
        this.#noteFailure(error);
      }
    }
  }

  async #look(): Promise<void> {
    // Much is due by this computer's clock, and it may have been taken elsewhere.
    followComputerTimeZone();
    const service = this.#context();
    const earlier = this.#standstill;
    // The clock may also have been set back.
    if (Math.abs(Date.now() - this.#lastPass) < PASS_INTERVAL_MS) return;
    try {
      const clock = await judgeClock(service);
      if (clock !== 'right' && clock !== this.#clock) service.log.warn(whyWorkWaits(service));
      this.#clock = clock;
      this.#looksUnanswered = clock === 'unknown' ? this.#looksUnanswered + 1 : 0;
      const tasks = this.#tasksBy(clock);
      if (clock !== 'right' && tasks.length === 0) return;
      this.#lastPass = Date.now();
      if (tasks.some((task) => 'run' in task && isDue(task, service))) this.runDue('scheduler');
      else this.startDueJobs(tasks);
      // Nothing has failed this time.
      if (this.#standstill === earlier) this.#keep(null);
    } catch (error) {
      if (service.stopping.aborted) return;
      service.log.error('The scheduled work could not be started.', error);
      this.#noteFailure(error);
    }
  }

  #noteFailure(error: unknown): void {
    this.#keep({ since: this.#standstill?.since ?? isoUtcNow(), reason: toPlainAppError(error) });
  }

  #keep(standstill: Standstill | null): void {
    if (standstill !== this.#standstill) this.#context().events.invalidate('triage');
    this.#standstill = standstill;
  }

  #tasksBy(clock: ClockState): readonly DueTask[] {
    if (clock === 'right') return this.tasks;
    if (clock === 'wrong') return this.tasks.filter((task) => task.goesOnByWrongClock);
    return this.#hasWaited() ? this.tasks.filter((task) => task.goesOnInDoubt) : [];
  }

  #hasWaited(): boolean {
    return this.#looksUnanswered >= LOOKS_TO_WAIT && !isBehind(this.#context());
  }
}
