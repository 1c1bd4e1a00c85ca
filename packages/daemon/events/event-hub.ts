import { AsyncLocalStorage } from 'node:async_hooks';
import type { DatabaseSync } from 'node:sqlite';
import { type Change, watchChanges } from '#engine/storage/changes.ts';
import type { DaemonEvent, InvalidationDomain } from '#shared/daemon-event.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { DOMAINS_BY_TABLE, WORKSPACE_WIDE } from './changed-domains.ts';

type Listener = (event: DaemonEvent) => void;

/** Tells whoever listens what happened. Every committed write to a watched store tells of itself. */
export class EventHub {
  readonly #listeners = new Set<Listener>();
  readonly #site = new AsyncLocalStorage<string | null>();
  #invalidations = new Map<string, Omit<DaemonEvent, 'ts'>>();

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

  changed(changes: Change[]): void {
    const current = this.#site.getStore() ?? null;
    for (const { table, siteUid } of changes) {
      const site = WORKSPACE_WIDE.has(table) ? null : (siteUid ?? current);
      for (const domain of DOMAINS_BY_TABLE[table] ?? []) this.invalidate(domain, site);
    }
  }

  /** What changes within one turn of the event loop is told once. */
  invalidate(domain: InvalidationDomain, siteUid: string | null = null): void {
    if (this.#invalidations.size === 0) setImmediate(() => this.#tellInvalidations());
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

  #tellInvalidations(): void {
    const invalidations = this.#invalidations;
    this.#invalidations = new Map();
    for (const event of invalidations.values()) this.raise(event);
  }
}
