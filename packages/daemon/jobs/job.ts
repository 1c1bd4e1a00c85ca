import type { JobKind } from '#engine/storage/control/jobs.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { AppError, type ErrorDetails } from '#shared/errors/app-error.ts';
import type { ServiceContext } from '../service-context.ts';

/**
 * The work of one kind of job. What it answers is kept as the job's result and travels with lists of jobs,
 * so it holds counts and short texts, not everything that was done.
 */
export type JobFunction = (payload: never, helpers: JobHelpers) => Promise<object>;

/** What a job's function works with, besides its payload. */
export interface JobHelpers {
  readonly service: ServiceContext;
  readonly jobId: string;
  /** Where an earlier try had got to, as its `saveCursor` left it; null at first. */
  readonly cursor: unknown;
  /** Aborted when the job has to end, for what can be broken off at any moment, such as waiting for an answer. */
  readonly signal: AbortSignal;
  progress(progress: JobProgress): void;
  /** A moment at which ending loses nothing: here a cancelled job, or one of a stopping service, ends by throwing. */
  safePoint(): void;
  /** Keeps where the job has got to, from which it goes on after an interruption. */
  saveCursor(cursor: unknown): void;
  /** Does work on one site while no other job works on it. For jobs that go over several sites, one at a time. */
  onSite<Result>(siteUid: string, work: () => Promise<Result>): Promise<Result>;
}

/** What is left out stays as it was. */
export interface JobProgress {
  done?: number;
  total?: number;
  label?: string;
}

/** Thrown by a job whose provider wants it to wait. It goes on from its cursor once the time has come. */
export class JobPause extends AppError {
  readonly reason: 'daily_quota' | 'rate';
  readonly resumeAfter: Date;

  constructor(
    reason: JobPause['reason'],
    resumeAfter: Date,
    message: string,
    details?: ErrorDetails,
    next?: string,
  ) {
    super('rate_limited', message, details, next);
    this.reason = reason;
    this.resumeAfter = resumeAfter;
  }
}

export interface JobRules {
  /** It spends money with a paid data provider. */
  readonly paid: boolean;
  /** Cut short by the service's end, it goes on by itself when the service runs again. */
  readonly resumable: boolean;
  /** What a person can do about one that was cut short. It may depend on the site. */
  readonly ifInterrupted: string | ((site: SiteRow | null) => string);
  /** Why nobody can cancel it; most can be cancelled. */
  readonly notCancellable?: string;
  /** It changes nothing that other jobs of its site work on, so whoever asked for it needn't wait for them. */
  readonly waitsForSite?: false;
  readonly run: JobFunction;
}

export type JobTable = Readonly<Record<JobKind, JobRules>>;
