import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

export type PurgeTargetKind = 'generation' | 'blob' | 'site' | 'backup';

/** What remains of purged data, so that a restored backup can't bring it back unnoticed. */
export interface PurgeTombstone {
  tombstone_id: string;
  workspace_id: string;
  target_kind: PurgeTargetKind;
  target_id: string;
  /** Recognises the purged thing later without keeping its identity. */
  identity_sha256: string | null;
  purged_at: string;
  actor_id: string;
  manifest_json: string;
}

export type NewPurgeTombstone = {
  workspaceId: string;
  targetKind: PurgeTargetKind;
  targetId: string;
} & Optional<{
  tombstoneId: string;
  identitySha256: string | null;
  purgedAt: string;
  actorId: string;
  manifest: Record<string, unknown>;
}>;

export function recordPurgeTombstone({ db }: ControlStore, tombstone: NewPurgeTombstone): PurgeTombstone {
  return writeTx(
    db,
    () =>
      get<PurgeTombstone>(
        db,
        `INSERT INTO purge_tombstone (tombstone_id, workspace_id, target_kind, target_id, identity_sha256, purged_at,
           actor_id, manifest_json)
         VALUES (:tombstoneId, :workspaceId, :targetKind, :targetId, :identitySha256, :purgedAt, :actorId, :manifest)
         RETURNING *`,
        {
          tombstoneId: tombstone.tombstoneId ?? `tmb_${uuidv7()}`,
          workspaceId: tombstone.workspaceId,
          targetKind: tombstone.targetKind,
          targetId: tombstone.targetId,
          identitySha256: tombstone.identitySha256 ?? null,
          purgedAt: tombstone.purgedAt ?? isoUtcNow(),
          actorId: tombstone.actorId ?? 'system',
          manifest: JSON.stringify(tombstone.manifest ?? {}),
        },
      )!,
  );
}

/**
 * The latest purges of one workspace, or of any. The service asks for those of sites alone, with `listSiteTombstones`.
 */
export function listPurgeTombstones(
  { db }: ControlStore,
  { workspaceId = '', limit = 100 }: Optional<{ workspaceId: string; limit: number }> = {},
): PurgeTombstone[] {
  return all(
    db,
    `SELECT * FROM purge_tombstone WHERE :workspaceId = '' OR workspace_id = :workspaceId
     ORDER BY purged_at DESC, tombstone_id DESC LIMIT max(1, min(:limit, 1000))`,
    { workspaceId, limit },
  );
}

/** Takes over a record as it stands elsewhere. Answers 0 when it is there already. */
export function insertPurgeTombstone({ db }: ControlStore, tombstone: PurgeTombstone): number {
  return run(
    db,
    `INSERT INTO purge_tombstone (tombstone_id, workspace_id, target_kind, target_id, identity_sha256, purged_at,
       actor_id, manifest_json)
     VALUES (:tombstone_id, :workspace_id, :target_kind, :target_id, :identity_sha256, :purged_at, :actor_id,
       :manifest_json)
     ON CONFLICT (tombstone_id) DO NOTHING`,
    { ...tombstone },
  );
}
