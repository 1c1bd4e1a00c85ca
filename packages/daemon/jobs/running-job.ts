import type { JobRow, StoredProgress } from '#engine/storage/control/jobs.ts';
import { wholeAmount } from '#engine/storage/whole-amount.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { Clock } from '../clock.ts';
import type { JobProgress } from './job.ts';

/** Progress can come faster than anybody reads it. */
const TELL_EVERY_MS = 250;

/** A job while it runs: how far it has come, and whether it was asked to end. */
export class RunningJob {
  readonly row: JobRow;
  progress: StoredProgress;
  askedToEnd: 'cancelled' | 'service_stops' | null = null;
  readonly #ending = new AbortController();
  readonly #over = Promise.withResolvers<void>();
  readonly #clock: Clock;
  readonly #tell: () => void;
  #takeBackTelling: (() => void) | null = null;

  constructor(row: JobRow, clock: Clock, tell: () => void) {
    this.row = row;
    this.progress = { done: row.progress_done, total: row.progress_total, label: row.progress_label };
    this.#clock = clock;
    this.#tell = tell;
  }

  get signal(): AbortSignal {
    return this.#ending.signal;
  }

  /** Resolves once the job runs no more and its end has been stored. */
  get over(): Promise<void> {
    return this.#over.promise;
  }

  askToEnd(why: 'cancelled' | 'service_stops'): void {
    this.askedToEnd ??= why;
    this.#ending.abort(new AppError('interrupted', 'The job was asked to end.', { reason: why }));
  }

  report({ done, total, label }: JobProgress): void {
    this.progress = {
      done: done === undefined ? this.progress.done : wholeAmount(done),
      total: total === undefined ? this.progress.total : wholeAmount(total),
      label: label ?? this.progress.label,
    };
    this.#takeBackTelling ??= this.#clock.after(TELL_EVERY_MS, () => {
      this.#takeBackTelling = null;
      this.#tell();
    });
  }

  end(): void {
    this.#takeBackTelling?.();
    this.#over.resolve();
  }
}
