import type { ServiceContext } from '../service-context.ts';

/** Looks regularly for work that has come due, and has it done. */
export class Scheduler {
  readonly intervalMs = 15 * 60_000;
  readonly #service: ServiceContext;

  constructor(service: ServiceContext) {
    this.#service = service;
  }

  begin(): void {
    this.#service.log.info('Looking for due work.');
  }

  stop(): void {}
}
