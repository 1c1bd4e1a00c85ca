import { AsyncLocalStorage } from 'node:async_hooks';
import type { DatabaseSync } from 'node:sqlite';
import { type Change, watchChanges } from '#engine/storage/changes.ts';
import type { DaemonEvent, InvalidationDomain } from '#shared/daemon-event.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { DOMAINS_BY_TABLE, WORKSPACE_WIDE } from './changed-domains.ts';

type Listener = (event: DaemonEvent) => void;

/** A job can write many times a second, and each time the window would read all that it shows. */
const TELL_OF_JOBS_EVERY_MS = 1000;

/** Tells whoever listens what happened. Every committed write to a watched store tells of itself. */
export class EventHub {
  readonly #listeners = new Set<Listener>();
  readonly #site = new AsyncLocalStorage<string | null>();
  readonly #isInJob = new AsyncLocalStorage<boolean>();
  #invalidations = new Map<string, Omit<DaemonEvent, 'ts'>>();
  #soon: NodeJS.Immediate | undefined;
  #later: NodeJS.Timeout | undefined;

  /** Calling the answer ends the listening. */
  listen(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Raises an event for each commit on this connection, by whomever. */
  watch(db: DatabaseSync): void {
    watchChanges(db, (changes) => this.changed(changes));
  }

  /** Runs work that concerns one site: rows written by record id are then known to be that site's. */
  concerning<Result>(siteUid: string | null, work: () => Result): Result {
    return this.#site.run(siteUid, work);
  }

  /** Runs a job's work. What it changes is told now and then, and all of it by the job's end. */
  async duringJob<Result>(work: () => Promise<Result>): Promise<Result> {
    try {
      return await this.#isInJob.run(true, work);
    } finally {
      this.#tellSoon();
    }
  }

  changed(changes: Change[]): void {
    const current = this.#site.getStore() ?? null;
    for (const { table, siteUid } of changes) {
      const site = WORKSPACE_WIDE.has(table) ? null : (siteUid ?? current);
      for (const domain of DOMAINS_BY_TABLE[table] ?? []) this.invalidate(domain, site);
    }
  }

  /** What changes within one turn of the event loop is told once, and with it what jobs have changed before. */
  invalidate(domain: InvalidationDomain, siteUid: string | null = null): void {
    if (!this.#isInJob.getStore()) this.#tellSoon();
    else this.#later ??= setTimeout(() => this.#tellInvalidations(), TELL_OF_JOBS_EVERY_MS).unref();
    this.#invalidations.set(`${domain} ${siteUid}`, {
      type: 'invalidate',
      domain,
      ...(siteUid !== null && { siteUid }),
    });
  }

  raise(event: Omit<DaemonEvent, 'ts'>): void {
    const stamped: DaemonEvent = { ...event, ts: isoUtcNow() };
    for (const listener of this.#listeners) listener(stamped);
  }

  #tellSoon(): void {
    this.#soon ??= setImmediate(() => this.#tellInvalidations());
  }

  #tellInvalidations(): void {
    clearImmediate(this.#soon);
    clearTimeout(this.#later);
    this.#soon = undefined;
    this.#later = undefined;
    const invalidations = this.#invalidations;
    this.#invalidations = new Map();
    for (const event of invalidations.values()) this.raise(event);
  }
}
