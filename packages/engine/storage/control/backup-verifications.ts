/*
 * Keeps the log of backup runs in the control database's backup_verification table. The caller
 * does the actual export, check or restore and reports its hashes and outcome; the code here only
 * inserts that as a row, lists rows newest first, and deletes those of an archive that is gone.
 * The archive's path has no column of its own: deletion looks for archivePath inside detail_json,
 * so a record can be forgotten by path only if its caller put that key into detail.
 */
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { uuidv7 } from '#shared/uuidv7.ts';
import { all, get, run } from '../query.ts';
import { writeTx } from '../write-tx.ts';
import type { ControlStore } from './control-store.ts';

export type BackupVerificationKind = 'export' | 'verify' | 'restore';
export type BackupVerificationStatus = 'ok' | 'failed';

/** One backup written, checked or restored. */
export interface BackupVerification {
  verification_id: string;
  workspace_id: string;
  kind: BackupVerificationKind;
  archive_name: string;
  archive_sha256: string;
  manifest_sha256: string;
  status: BackupVerificationStatus;
  /**
   * Serialized from the caller's detail, or '{}' when none was given.
   */
  detail_json: string;
  /**
   * Decides the order of listings, so a caller that passes its own time should write it in the
   * form isoUtcNow gives.
   */
  verified_at: string;
}

export type NewBackupVerification = {
  workspaceId: string;
  kind: BackupVerificationKind;
  archiveName: string;
  archiveSha256: string;
  manifestSha256: string;
  status: BackupVerificationStatus;
} & Optional<{ verificationId: string; detail: Record<string, unknown>; verifiedAt: string }>;

export function recordBackupVerification(
  { db }: ControlStore,
  verification: NewBackupVerification,
): BackupVerification {
  // RETURNING hands back the stored row with its generated id and time, so no second read is
  // needed. A refused insert throws rather than yielding no row, hence the non-null assertion.
  return writeTx(
    db,
    () =>
      get<BackupVerification>(
        db,
        `INSERT INTO backup_verification (verification_id, workspace_id, kind, archive_name, archive_sha256,
           manifest_sha256, status, detail_json, verified_at)
         VALUES (:verificationId, :workspaceId, :kind, :archiveName, :archiveSha256, :manifestSha256, :status,
           :detail, :verifiedAt)
         RETURNING *`,
        {
          verificationId: verification.verificationId ?? `bkv_${uuidv7()}`,
          workspaceId: verification.workspaceId,
          kind: verification.kind,
          archiveName: verification.archiveName,
          archiveSha256: verification.archiveSha256,
          manifestSha256: verification.manifestSha256,
          status: verification.status,
          detail: JSON.stringify(verification.detail ?? {}),
          verifiedAt: verification.verifiedAt ?? isoUtcNow(),
        },
      )!,
  );
}

/** Forgets a backup whose file was deleted, so that the latest records still name older ones that were not. */
export function forgetBackup({ db }: ControlStore, archivePath: string): void {
  // Restore records stay even when they name the same path. The CASE lets ->> run only on valid
  // JSON, since SQLite raises an error on malformed text and one bad row would abort the whole
  // delete. Such a row, or one without archivePath, compares as NULL and is kept.
  writeTx(db, () =>
    run(
      db,
      `DELETE FROM backup_verification
       WHERE kind <> 'restore' AND CASE WHEN json_valid(detail_json) THEN
         detail_json ->> '$.archivePath' = :archivePath
       END`,
      { archivePath },
    ),
  );
}

/** The latest verifications of one workspace, or of any. */
export function listBackupVerifications(
  { db }: ControlStore,
  { workspaceId = '', limit = 50 }: Optional<{ workspaceId: string; limit: number }> = {},
): BackupVerification[] {
  // The limit is clamped, not refused: 0 becomes 1 and 5000 becomes 500. Equal times fall back to
  // the id, which keeps the order stable.
  return all(
    db,
    `SELECT * FROM backup_verification WHERE :workspaceId = '' OR workspace_id = :workspaceId
     ORDER BY verified_at DESC, verification_id DESC LIMIT max(1, min(:limit, 500))`,
    { workspaceId, limit },
  );
}
