import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { all, get, run } from '../query.ts';
import { joinOrWriteTx, writeTx } from '../write-tx.ts';
import type { GscStore } from './gsc-store.ts';

export type GscPropertyKind = 'domain' | 'url_prefix';

/** One exact Search Console property of one site. Figures of two sources are never added together. */
export interface GscSource {
  source_id: number;
  site_uid: string;
  /** Null for figures collected before the site's property was known. */
  property: string | null;
  property_kind: GscPropertyKind | null;
  created_at: string;
  /** Null for the site's current source. */
  retired_at: string | null;
  backfill_completed_at: string | null;
}

export interface SourceActivation {
  source: GscSource | null;
  changed: boolean;
  /** Whether an unassigned source took the property, with all its figures. */
  adopted: boolean;
}

export function gscPropertyKind(property: string): GscPropertyKind {
  return property.trim().startsWith('sc-domain:') ? 'domain' : 'url_prefix';
}

export function getCurrentSource(store: GscStore, siteUid: string): GscSource | null {
  return get(store.db, 'SELECT * FROM gsc_sources WHERE site_uid = :siteUid AND retired_at IS NULL', {
    siteUid,
  });
}

export function getSource(store: GscStore, sourceId: number): GscSource | null {
  return get(store.db, 'SELECT * FROM gsc_sources WHERE source_id = :sourceId', { sourceId });
}

/** The site's sources: the current one, then those before it, last retired first. */
export function listSources(store: GscStore, siteUid: string): GscSource[] {
  return all(
    store.db,
    `SELECT * FROM gsc_sources WHERE site_uid = :siteUid
     ORDER BY retired_at DESC NULLS FIRST, source_id DESC`,
    { siteUid },
  );
}

/** Makes a property the site's current one. Without a property, the last source stays current. */
export function activateSource(
  store: GscStore,
  siteUid: string,
  property: string | null,
  at: string = isoUtcNow(),
): SourceActivation {
  const wanted = property?.trim();
  if (!wanted) return { source: getCurrentSource(store, siteUid), changed: false, adopted: false };
  return joinOrWriteTx(store.db, () => {
    const current = getCurrentSource(store, siteUid);
    if (current?.property === wanted) return { source: current, changed: false, adopted: false };
    const earlier = get<GscSource>(
      store.db,
      'SELECT * FROM gsc_sources WHERE site_uid = :siteUid AND property = :wanted',
      { siteUid, wanted },
    );
    const adopted = current !== null && current.property === null && earlier === null;
    if (adopted) assignProperty(store, current.source_id, wanted);
    else {
      // Retired first: a site never has two current sources, not even for a moment.
      if (current) retire(store, current.source_id, at);
      if (earlier) reactivate(store, earlier.source_id);
      else insertSource(store, siteUid, wanted, at);
    }
    return { source: getCurrentSource(store, siteUid), changed: true, adopted };
  });
}

export function markBackfillComplete(store: GscStore, sourceId: number, at: string = isoUtcNow()): void {
  writeTx(store.db, () =>
    run(store.db, 'UPDATE gsc_sources SET backfill_completed_at = :at WHERE source_id = :sourceId', {
      at,
      sourceId,
    }),
  );
}

/** The source to read: the given one, which has to be the site's, else the current one, if any. */
export function readSourceId(store: GscStore, siteUid: string, sourceId?: number): number | null {
  if (sourceId === undefined) return getCurrentSource(store, siteUid)?.source_id ?? null;
  if (getSource(store, sourceId)?.site_uid === siteUid) return sourceId;
  throw new AppError('invalid_input', `GSC source ${sourceId} does not belong to site ${siteUid}.`);
}

/** As `readSourceId`, but a site without a source gets one, unassigned. */
export function writeSourceIdInTx(store: GscStore, siteUid: string, sourceId?: number): number {
  return readSourceId(store, siteUid, sourceId) ?? insertSource(store, siteUid, null, isoUtcNow());
}

function insertSource(store: GscStore, siteUid: string, property: string | null, at: string): number {
  const kind = property === null ? null : gscPropertyKind(property);
  const added = get<{ source_id: number }>(
    store.db,
    `INSERT INTO gsc_sources (site_uid, property, property_kind, created_at)
     VALUES (:siteUid, :property, :kind, :at) RETURNING source_id`,
    { siteUid, property, kind, at },
  );
  return added!.source_id;
}

function assignProperty(store: GscStore, sourceId: number, property: string): void {
  run(
    store.db,
    'UPDATE gsc_sources SET property = :property, property_kind = :kind WHERE source_id = :sourceId',
    { property, kind: gscPropertyKind(property), sourceId },
  );
}

function retire(store: GscStore, sourceId: number, at: string): void {
  run(store.db, 'UPDATE gsc_sources SET retired_at = :at WHERE source_id = :sourceId', { at, sourceId });
}

function reactivate(store: GscStore, sourceId: number): void {
  run(store.db, 'UPDATE gsc_sources SET retired_at = NULL WHERE source_id = :sourceId', { sourceId });
}
