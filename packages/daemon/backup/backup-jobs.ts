import { basename } from 'node:path';
import { exportWorkspace } from '#engine/backup/export-workspace.ts';
import { inBackupProcess } from '#engine/backup/in-backup-process.ts';
import type { Watching } from '#engine/backup/read-archive.ts';
import { type CheckedBackup, defaultRestoreTarget } from '#engine/backup/restore-backup.ts';
import { recordBackupVerification } from '#engine/storage/control/backup-verifications.ts';
import type {
  BackupExportResult,
  BackupRestoreResult,
  BackupVerificationResult,
} from '#shared/daemon-registry/outputs/backups.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { Slots } from '../jobs/slots.ts';
import { keepAnswer } from '../jobs/whole-answers.ts';
import { alone } from './alone.ts';
import { takeOver } from './passphrases.ts';

/** More would not fit into one message. */
const MOST_FILES = 20_000;
/** One after the other, since a free name stays free until the restore has begun. */
const restores = new Slots(1);

/** The job's payload: the passphrase is handed over beside it. */
interface ArchiveJob {
  archivePath: string;
  passphraseId: string;
}

export async function exportBackup({ archivePath, passphraseId }: ArchiveJob, helpers: JobHelpers) {
  const checked = await alone(() => backUp(archivePath, takeOver(passphraseId), helpers));
  const { manifest, archiveBytes: bytes, warnings } = checked;
  const { createdAt, blobCount } = manifest;
  keepWhole(helpers.jobId, manifest, {
    archivePath,
    bytes,
    manifest,
    createdAt,
  } satisfies BackupExportResult);
  return { archivePath, bytes, blobCount, createdAt, warnings };
}

/** Writes a backup and checks it. The caller sees to it that nothing else is done to the stores meanwhile. */
export function backUp(archivePath: string, passphrase: string, helpers: JobHelpers): Promise<CheckedBackup> {
  const { stores, runtime } = helpers.service;
  const backup = { archivePath, passphrase, appVersion: runtime.version };
  return exportWorkspace(stores, { ...backup, ...watching(helpers) });
}

export async function verifyBackup({ archivePath, passphraseId }: ArchiveJob, helpers: JobHelpers) {
  const { layout, control, authority } = helpers.service.stores;
  const backup = { archivePath, passphrase: takeOver(passphraseId), dataDir: layout.root };
  const found = await inBackupProcess('checkBackup', backup, watching(helpers)).catch((error) => ({
    checked: damagedBackup(archivePath, error),
    archiveSha256: '',
  }));
  const checked: BackupVerificationResult = found.checked;
  recordBackupVerification(control, {
    workspaceId: checked.manifest?.workspaceId ?? authority.workspace_id,
    kind: 'verify',
    archiveName: basename(archivePath),
    archiveSha256: found.archiveSha256,
    manifestSha256: checked.manifest?.sha256 ?? '',
    status: checked.valid ? 'ok' : 'failed',
    detail: { archivePath, bytes: checked.archiveBytes, formatVersion: checked.formatVersion },
  });
  keepWhole(helpers.jobId, checked.manifest, checked);
  return checkInShort(checked);
}

/** Damage is what a check is there to find. Any other failure says nothing about the backup, and is thrown again. */
function damagedBackup(archivePath: string, error: unknown): BackupVerificationResult {
  if (!(error instanceof AppError) || error.details.reason !== 'backup_damaged') throw error;
  return {
    valid: false,
    archivePath,
    manifest: null,
    dbIntegrity: {},
    blobCountVerified: 0,
    errors: [error.message],
    verifiedAt: isoUtcNow(),
    formatVersion: null,
    archiveBytes: null,
    schemaVersions: null,
    contents: null,
    warnings: [],
    restorable: false,
  };
}

export async function restoreBackup(
  { archivePath, passphraseId, targetDir }: ArchiveJob & { targetDir: string | null },
  helpers: JobHelpers,
) {
  const liveDataDir = helpers.service.stores.layout.root;
  const passphrase = takeOver(passphraseId);
  const {
    purgedSites,
    workspaceId: _,
    ...restored
  } = await restores.take(() => {
    const backup = {
      archivePath,
      passphrase,
      targetDir: targetDir ?? defaultRestoreTarget(liveDataDir),
      liveDataDir,
    };
    return inBackupProcess('restoreBackup', backup, watching(helpers));
  });
  const { targetDataDir, activateCommand, verification } = restored;
  keepWhole(helpers.jobId, verification.manifest, {
    ...restored,
    purgedSites: purgedSites.map(({ name, slug, purgedAt }) => ({ name, slug, purgedAt })),
  } satisfies BackupRestoreResult);
  return { targetDataDir, activateCommand, ...checkInShort(verification) };
}

/** A full answer lists every file of a backup. The stored result has the counts. */
function keepWhole(jobId: string, manifest: { files: unknown[] } | null, answer: object): void {
  if (!manifest || manifest.files.length <= MOST_FILES) keepAnswer(jobId, answer);
}

function checkInShort({
  valid,
  blobCountVerified,
  dbIntegrity,
  errors,
  warnings,
  restorable,
}: BackupVerificationResult) {
  return { valid, blobCountVerified, dbIntegrity, errors, warnings, restorable };
}

function watching({ progress, signal }: JobHelpers): Watching {
  return { signal, onProgress: ({ stage, done, total }) => progress({ label: stage, done, total }) };
}
