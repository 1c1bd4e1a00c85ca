import { AsyncLocalStorage } from 'node:async_hooks';
import type { ControlStore } from '#engine/storage/control/control-store.ts';
import type { JobKind } from '#engine/storage/control/jobs.ts';
import {
  addJob,
  claimJob,
  deleteRoutineBefore,
  endJob,
  findSameWork,
  getJob,
  isPaused,
  type JobEnd,
  type JobRow,
  jobsInState,
  jobsToResume,
  requestCancel,
  requeueJob,
  saveSignOfLife,
} from '#engine/storage/control/jobs.ts';
import { hasClockJumped, steadyTime } from '#engine/storage/control/noted-time.ts';
import { getConfig, setOwnConfig } from '#engine/storage/control/service-config.ts';
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import { interruptRunningRuns } from '#engine/storage/workspace/collection-runs.ts';
import { getSiteIncludingHidden } from '#engine/storage/workspace/sites.ts';
import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import type { JobPayload, JobResult } from '../job-kinds.ts';
import type { ServiceContext } from '../service-context.ts';
import { attemptJob } from './attempt-job.ts';
import type { JobTable } from './job.ts';
import { type JobFilter, jobPage } from './job-page.ts';
import { jobEvent, jobView } from './job-view.ts';
import { JobWaits } from './job-waits.ts';
import { RunningJob } from './running-job.ts';
import { Turns } from './turns.ts';

export interface JobRequest<Payload = object> {
  /** Stored as it is, so secrets have no place in it. */
  payload: Payload;
  /** Who asks: "owner", "scheduler" or an agent. */
  actor: string;
  siteUid?: string | null | undefined;
  idempotencyKey?: string | undefined;
}

/** What a call that starts a job answers. */
export interface StartedJob<Result extends object = object> {
  job: JobView;
  /** The same work was waiting or running already, and this is its job. */
  deduplicated: boolean;
  /** Null until the job has succeeded. */
  result: Result | null;
}

const SITES_AT_ONCE = 4;
const SIGN_OF_LIFE_MS = 30_000;
const LONGEST_STOP_MS = 10_000;
const TRY_AGAIN_MS = 5_000;
const LOOK_AGAIN_MS = 60_000;
const SUSPECTS = 'jobs.cut_short_in_a_row';

/**
 * Runs the service's background work, and keeps it across restarts. Jobs of one site wait for each other, and only so
 * many of a kind run at once. Jobs without a site wait only for those of their kind, so that they may themselves wait
 * for jobs of sites.
 */
export class JobRunner {
  readonly #id = `run_${uuidv7()}`;
  readonly #context: () => ServiceContext;
  readonly #kinds: JobTable;
  readonly #turns = new Turns();
  readonly #waits = new JobWaits();
  readonly #running = new Map<string, RunningJob>();
  readonly #parent = new AsyncLocalStorage<string>();
  #state: 'running' | 'stopping' | 'stopped' = 'running';
  #endSignsOfLife = () => {};
  #takeBackLook = () => {};

  /** The runner is itself part of the context, which it therefore asks for once it is needed. */
  constructor(context: () => ServiceContext, kinds: JobTable) {
    this.#context = context;
    this.#kinds = kinds;
  }

  /** Takes up what an earlier run of the service left. */
  begin(): void {
    const { control, workspace } = this.#context().stores;
    interruptRunningRuns(workspace, 'daemon_restarted', isoUtcNow(steadyTime(control)));
    const running = jobsInState(control, 'running');
    const suspects = countSuspects(control, running);
    for (const row of running) {
      const endsTheService = (suspects[row.id] ?? 0) >= 3;
      this.#cutShort(row, this.#kinds[row.kind].resumable && !endsTheService);
    }
    void this.#takeUp(jobsInState(control, 'queued'));
    this.#giveSignsOfLife();
  }

  /** Asks running jobs to end at a safe point. Those that take too long are found at the next start. */
  async stop(): Promise<void> {
    this.#state = 'stopping';
    this.#endSignsOfLife();
    this.#takeBackLook();
    const { promise: late, resolve } = Promise.withResolvers<void>();
    const takeBack = this.#context().clock.after(LONGEST_STOP_MS, resolve);
    const jobs = [...this.#running.values()];
    for (const job of jobs) job.askToEnd('service_stops');
    await Promise.race([Promise.all(jobs.map((job) => job.over)), late]);
    takeBack();
    this.#state = 'stopped';
    this.#waits.endAll();
  }

  start<Kind extends JobKind>(
    kind: Kind,
    { payload, actor, siteUid = null, idempotencyKey }: JobRequest<JobPayload<Kind>>,
  ): StartedJob<JobResult<Kind>> {
    const { control, workspace } = this.#context().stores;
    const request = {
      kind,
      siteUid,
      siteSlug: siteUid === null ? null : (getSiteIncludingHidden(workspace, siteUid)?.slug ?? null),
      actor,
      idempotencyKey: idempotencyKey ?? null,
      params: JSON.stringify(payload),
      parentJobId: this.#parent.getStore() ?? null,
    };
    const same = findSameWork(control, request);
    if (same) {
      const row = isPaused(same) ? this.#resume(same) : same;
      return { job: this.#view(row), deduplicated: true, result: null };
    }
    const row = addJob(control, request, isoUtcNow());
    this.#tell(row);
    this.#enqueue(row);
    return { job: this.#view(row), deduplicated: false, result: null };
  }

  /** The answer of a call that waits for the job it started. */
  async finished<Result extends object>(started: StartedJob<Result>): Promise<StartedJob<Result>> {
    let { job } = started;
    while (!job.terminal && this.#state !== 'stopped') ({ job } = await this.wait(job.id, SIGN_OF_LIFE_MS));
    return { ...started, job, result: job.state === 'succeeded' ? (job.result as Result) : null };
  }

  get(jobId: string): JobView {
    return this.#view(this.#stored(jobId));
  }

  /** Null once it has been forgotten. */
  find(jobId: string): JobView | null {
    const row = getJob(this.#context().stores.control, jobId);
    return row && this.#view(row);
  }

  list(filter: JobFilter = {}): { jobs: JobView[]; nextCursor: string | null } {
    const { rows, nextCursor } = jobPage(this.#context().stores.control, filter);
    return { jobs: rows.map((row) => this.#view(row)), nextCursor };
  }

  /** All jobs that run, then all that wait: what may be done, and the figures of a new site, go by them. */
  active(siteUid?: string): JobView[] {
    const { control } = this.#context().stores;
    return (['running', 'queued'] as const)
      .flatMap((state) => jobsInState(control, state).reverse())
      .filter(({ site_uid }) => siteUid === undefined || site_uid === siteUid)
      .map((row) => this.#view(row));
  }

  /** Whether a job is at work on a site. */
  isBusyWith(siteUid: string): boolean {
    return this.#turns.isTaken(siteUid);
  }

  /** Answers the moment the job ends, or when the time is up. */
  async wait(jobId: string, milliseconds: number): Promise<{ job: JobView; timedOut: boolean }> {
    let job = this.get(jobId);
    if (!job.terminal && milliseconds > 0 && this.#state !== 'stopped') {
      await this.#waits.wait(jobId, milliseconds, this.#context().clock);
      job = this.get(jobId);
    }
    return { job, timedOut: !job.terminal };
  }

  cancel(jobId: string): { job: JobView; cancelled: boolean; message: string } {
    const row = this.#stored(jobId);
    const refuse = (message: string) => ({ job: this.#view(row), cancelled: false, message });
    const { notCancellable } = this.#kinds[row.kind];
    if (this.#view(row).terminal && !isPaused(row)) return refuse('This job has already ended.');
    if (notCancellable) return refuse(notCancellable);
    if (row.state === 'running') {
      const asked = requestCancel(this.#context().stores.control, jobId, isoUtcNow());
      this.#running.get(jobId)?.askToEnd('cancelled');
      this.#tell(asked);
      const message = 'The job was asked to stop. It ends at its next safe point.';
      return { job: this.#view(asked), cancelled: true, message };
    }
    const job = this.#view(this.#end(row, { state: 'cancelled' }));
    const message =
      row.attempts === 0
        ? 'The job was cancelled before it started. Nothing was done.'
        : "The job was cancelled and won't go on. What it had finished is kept.";
    return { job, cancelled: true, message };
  }

  /** Has a job that failed go on from where it had got to. */
  tryAgain(jobId: string): void {
    this.#resume(this.#stored(jobId));
  }

  /** What an earlier run left would fail by a wrong clock, since no certificate holds by it. So it waits for the right time. */
  async #takeUp(left: readonly JobRow[]): Promise<void> {
    const mayGoOn = !hasClockJumped(this.#context().stores.control) || (await this.#mayWorkInDoubt());
    if (this.#state !== 'running') return;
    if (mayGoOn) for (const row of left) this.#enqueue(row);
    else this.#takeBackLook = this.#context().clock.after(LOOK_AGAIN_MS, () => void this.#takeUp(left));
  }

  #mayWorkInDoubt(): Promise<boolean> {
    return this.#context()
      .scheduler.mayWork()
      .catch(() => false);
  }

  #enqueue({ id, kind, site_uid }: JobRow): void {
    const { events } = this.#context();
    const ofSites = { [`${kind} of sites`]: SITES_AT_ONCE };
    const { waitsForSite = true } = this.#kinds[kind];
    const places = site_uid === null ? { [kind]: 1 } : waitsForSite ? { [site_uid]: 1, ...ofSites } : ofSites;
    void this.#turns.take(places, () => events.concerning(site_uid, () => this.#carryOut(id)));
  }

  async #carryOut(id: string): Promise<void> {
    const service = this.#context();
    const { control } = service.stores;
    const row = await this.#store(() =>
      this.#state === 'running' ? claimJob(control, id, this.#id, isoUtcNow()) : null,
    );
    // Cancelled while it waited, or left for when the service runs again.
    if (!row) return;
    const job = new RunningJob(row, service.clock, () => this.#tell(row));
    this.#running.set(id, job);
    this.#tell(row);
    const end = await this.#parent.run(id, () =>
      service.events.duringJob(() => attemptJob(job, this.#kinds[row.kind].run, service, this.#turns)),
    );
    await this.#store(() => {
      saveSignOfLife(control, id, job.progress, isoUtcNow());
      const stored = getJob(control, id);
      // Whatever removes a site's rows may have taken its jobs along.
      if (!stored) this.#waits.end(id);
      else if (end) this.#end(stored, end);
      else this.#cutShort(stored);
    });
    this.#running.delete(id);
    job.end();
  }

  #end(row: JobRow, end: JobEnd): JobRow {
    const { control } = this.#context().stores;
    const ended = endJob(control, row.id, end, isoUtcNow());
    if (ended.state === 'succeeded' && ended.actor === 'scheduler') deleteRoutineBefore(control, ended);
    this.#tell(ended);
    this.#waits.end(row.id);
    return ended;
  }

  /** The service ended while the job ran. A resumable one goes on when the service runs again. */
  #cutShort(row: JobRow, resumable = this.#kinds[row.kind].resumable): void {
    if (row.cancel_requested) this.#end(row, { state: 'cancelled' });
    else if (resumable) this.#tell(requeueJob(this.#context().stores.control, row.id, isoUtcNow()));
    else {
      const { ifInterrupted } = this.#kinds[row.kind];
      const site = getSiteIncludingHidden(this.#context().stores.workspace, row.site_uid ?? '');
      const error = {
        code: 'interrupted',
        message: 'The background service stopped while it ran.',
        next: typeof ifInterrupted === 'string' ? ifInterrupted : ifInterrupted(site),
      };
      this.#end(row, { state: 'interrupted', error });
    }
  }

  #resume({ id }: JobRow): JobRow {
    const row = requeueJob(this.#context().stores.control, id, isoUtcNow());
    this.#tell(row);
    this.#enqueue(row);
    return row;
  }

  #giveSignsOfLife(): void {
    this.#endSignsOfLife = this.#context().clock.after(SIGN_OF_LIFE_MS, () => {
      this.#giveSignsOfLife();
      void this.#lookAfterJobs();
    });
  }

  async #lookAfterJobs(): Promise<void> {
    const { stores, log } = this.#context();
    const { control } = stores;
    try {
      for (const { row, progress } of this.#running.values()) {
        saveSignOfLife(control, row.id, progress, isoUtcNow());
      }
      if (hasClockJumped(control) && !(await this.#mayWorkInDoubt())) return;
      if (this.#state !== 'running') return;
      for (const row of jobsToResume(control, isoUtcNow())) this.#resume(row);
    } catch (error) {
      log.error('The state of the running jobs could not be saved.', error);
    }
  }

  /** A full disk or a busy database must not leave a job between two states for good. */
  async #store<Result>(write: () => Result): Promise<Result | null> {
    const { clock, log } = this.#context();
    while (this.#state !== 'stopped') {
      try {
        return write();
      } catch (error) {
        log.error('The state of a job could not be saved.', error);
        await new Promise<void>((resolve) => clock.after(TRY_AGAIN_MS, resolve));
      }
    }
    return null;
  }

  #stored(jobId: string): JobRow {
    const row = getJob(this.#context().stores.control, jobId);
    if (row) return row;
    throw new AppError('not_found', 'There is no such job. Jobs that ended long ago are no longer listed.');
  }

  #view(row: JobRow): JobView {
    return jobView(row, this.#kinds[row.kind], this.#running.get(row.id)?.progress);
  }

  #tell(row: JobRow): void {
    this.#context().events.raise(jobEvent(this.#view(row)));
  }
}

/**
 * A job that start after start is cut short soon, and before it got anywhere, may be what ends the service. Answers how
 * often that has happened in a row.
 */
function countSuspects(control: ControlStore, running: JobRow[]): Record<string, number> {
  const before = safeJsonObject(getConfig(control, SUSPECTS)) as Record<string, number>;
  const suspects = running.filter(({ started_at, heartbeat_at, progress_done }) => {
    const lived = Date.parse(heartbeat_at!) - Date.parse(started_at!);
    return !progress_done && lived < 2 * SIGN_OF_LIFE_MS;
  });
  const counts = Object.fromEntries(suspects.map(({ id }) => [id, (before[id] ?? 0) + 1]));
  setOwnConfig(control, SUSPECTS, JSON.stringify(counts));
  return counts;
}
