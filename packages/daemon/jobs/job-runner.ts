import type { JobView } from '#shared/daemon-registry/outputs/jobs.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { ServiceContext } from '../service-context.ts';
import type { JobKind } from './job.ts';

export interface JobRequest {
  payload: object;
  /** Who asks: "owner", "scheduler" or an agent. */
  actor: string;
  siteUid?: string | null;
  idempotencyKey?: string | undefined;
}

export interface StartedJob {
  job: JobView;
  /** The same work was waiting or running already, and this is its job. */
  deduplicated: boolean;
}

/** Runs the service's background work, and keeps it across restarts. */
export class JobRunner {
  readonly #service: () => ServiceContext;

  /** The runner is itself part of the context, which it therefore asks for once it is needed. */
  constructor(service: () => ServiceContext) {
    this.#service = service;
  }

  /** Takes up what an earlier run of the service left. */
  begin(): void {}

  start(kind: JobKind, _request: JobRequest): StartedJob {
    throw new AppError('internal', `${kind} can't be started yet by ${this.#service().runtime.pid}.`);
  }

  /** Asks running jobs to end at a safe point, and leaves those that take too long. */
  async stop(): Promise<void> {}
}
