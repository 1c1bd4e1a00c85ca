/*
 * Keeps the facts of a site in `verified_facts`, one row for each pair of site and key. Writing
 * goes by that pair, so a caller need not know whether the fact exists, while deleting goes by the
 * row's id. That id outlives overwrites, so one handed out earlier still finds the fact.
 */
import type { z } from 'zod';
import type { VerifiedFactRow } from '#shared/daemon-registry/outputs/facts.ts';
import type { factSourceKindSchema } from '#shared/daemon-registry/primitives.ts';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { WorkspaceStore } from './workspace-store.ts';

export type FactSourceKind = z.infer<typeof factSourceKindSchema>;

export interface VerifiedFactInput
  extends Optional<{ id: string; sourceRef: string | null; verifiedAt: string; expiresAt: string | null }> {
  siteUid: string;
  factKey: string;
  /** Any JSON value. */
  value: unknown;
  sourceKind: FactSourceKind;
}

/** Stores a fact under its key. A fact already there keeps its id and takes everything else anew. */
export function upsertVerifiedFact(workspace: WorkspaceStore, fact: VerifiedFactInput): VerifiedFactRow {
  // Counts only when the key is new. On a conflict the update leaves `id` out, so the id given or
  // made here is dropped and the returned row carries the old one.
  const id = fact.id ?? `fact_${uuidv7()}`;
  const verifiedAt = fact.verifiedAt ?? isoUtcNow();
  // `RETURNING` gives the row after an insert and after an update alike, so there is one to return
  // either way. An `expiresAt` that is left out is written as null and so clears an earlier
  // expiry.
  return writeTx(
    workspace.db,
    () =>
      get<VerifiedFactRow>(
        workspace.db,
        `INSERT INTO verified_facts (id, site_uid, fact_key, value_json, source_kind, source_ref, verified_at,
           expires_at)
         VALUES (:id, :siteUid, :factKey, :value, :sourceKind, :sourceRef, :verifiedAt, :expiresAt)
         ON CONFLICT (site_uid, fact_key) DO UPDATE SET
           value_json = excluded.value_json,
           source_kind = excluded.source_kind,
           source_ref = excluded.source_ref,
           verified_at = excluded.verified_at,
           expires_at = excluded.expires_at
         RETURNING *`,
        {
          id,
          siteUid: fact.siteUid,
          factKey: fact.factKey,
          value: JSON.stringify(fact.value),
          sourceKind: fact.sourceKind,
          sourceRef: fact.sourceRef ?? null,
          verifiedAt,
          expiresAt: fact.expiresAt ?? null,
        },
      )!,
  );
}

/**
 * Facts past their `expires_at` are listed too; a caller that wants only current ones compares the
 * times itself.
 */
export function listVerifiedFacts(workspace: WorkspaceStore, siteUid: string): VerifiedFactRow[] {
  return all(workspace.db, 'SELECT * FROM verified_facts WHERE site_uid = :siteUid ORDER BY fact_key', {
    siteUid,
  });
}

export function deleteVerifiedFact(workspace: WorkspaceStore, id: string): boolean {
  return (
    writeTx(workspace.db, () => run(workspace.db, 'DELETE FROM verified_facts WHERE id = :id', { id })) > 0
  );
}
