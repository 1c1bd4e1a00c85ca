import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, rmSync, statSync } from 'node:fs';
import { dirname, isAbsolute, join, resolve } from 'node:path';
import { BACKUP_COPIES_DIRNAME } from '#engine/backup/copy-stores.ts';
import { checkArchive, exportWorkspace } from '#engine/backup/export-workspace.ts';
import { BACKUP_FILE_EXTENSION } from '#engine/backup/find-backups.ts';
import type { BackupProgress } from '#engine/backup/read-archive.ts';
import {
  type CheckedBackup,
  defaultRestoreTarget,
  isInside,
  restoreBackupToNewDirectory,
} from '#engine/backup/restore-backup.ts';
import { recordBackupVerification } from '#engine/storage/control/backup-verifications.ts';
import { sha256File } from '#engine/storage/sha256-file.ts';
import type {
  BackupExportResult,
  BackupRestoreResult,
  BackupVerificationResult,
} from '#shared/daemon-registry/outputs/backups.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { Turns } from '../jobs/turns.ts';
import { keepAnswer, takeOver } from './handed-over.ts';

const MIN_PASSPHRASE = 8;

/** The stores stay as they are while they are copied: nothing is cleared away, and no second backup is made. */
const turns = new Turns();

export function alone<Result>(work: () => Promise<Result>): Promise<Result> {
  return turns.take({ stores: 1 }, work);
}

/** The job's payload: the passphrase is handed over beside it. */
interface ArchiveJob {
  archivePath: string;
  passphraseId: string;
}

export async function exportBackup({ archivePath, passphraseId }: ArchiveJob, helpers: JobHelpers) {
  const checked = await alone(() => backUp(archivePath, takeOver(passphraseId), helpers));
  const { manifest, archiveBytes: bytes } = checked;
  keepAnswer(helpers.jobId, {
    archivePath,
    bytes,
    manifest,
    createdAt: manifest.createdAt,
  } satisfies BackupExportResult);
  return { archivePath, bytes, blobCount: manifest.blobCount, createdAt: manifest.createdAt };
}

/** Writes a backup and checks it. The caller sees to it that nothing else is done to the stores meanwhile. */
export function backUp(
  archivePath: string,
  passphrase: string,
  { service, signal, progress }: JobHelpers,
): Promise<CheckedBackup> {
  return exportWorkspace(service.stores, {
    archivePath,
    passphrase,
    appVersion: service.runtime.version,
    onProgress: inWholePercents(progress),
    signal,
  });
}

export async function verifyBackup({ archivePath, passphraseId }: ArchiveJob, helpers: JobHelpers) {
  const { stores } = helpers.service;
  const passphrase = takeOver(passphraseId);
  const scratch = join(stores.layout.root, BACKUP_COPIES_DIRNAME, randomBytes(4).toString('hex'));
  mkdirSync(scratch, { recursive: true, mode: 0o700 });
  try {
    const checked = await checkArchive(archivePath, passphrase, {
      scratch,
      onProgress: inWholePercents(helpers.progress),
      signal: helpers.signal,
    });
    recordBackupVerification(stores.control, {
      workspaceId: checked.manifest.workspaceId,
      kind: 'verify',
      archiveName: archivePath.slice(dirname(archivePath).length + 1),
      archiveSha256: sha256File(archivePath),
      manifestSha256: checked.manifest.sha256,
      status: checked.valid ? 'ok' : 'failed',
      detail: { archivePath, bytes: checked.archiveBytes, formatVersion: checked.formatVersion },
    });
    keepAnswer(helpers.jobId, checked satisfies BackupVerificationResult);
    return checkInShort(checked);
  } finally {
    rmSync(scratch, { recursive: true, force: true });
  }
}

export async function restoreBackup(
  { archivePath, passphraseId, targetDir }: ArchiveJob & { targetDir: string | null },
  helpers: JobHelpers,
) {
  const liveDataDir = helpers.service.stores.layout.root;
  const {
    purgedSites,
    workspaceId: _,
    ...restored
  } = await restoreBackupToNewDirectory({
    archivePath,
    passphrase: takeOver(passphraseId),
    targetDir: targetDir ?? defaultRestoreTarget(liveDataDir),
    liveDataDir,
    onProgress: inWholePercents(helpers.progress),
    signal: helpers.signal,
  });
  const { targetDataDir, activateCommand, verification } = restored;
  keepAnswer(helpers.jobId, {
    ...restored,
    purgedSites: purgedSites.map(({ name, slug, purgedAt }) => ({ name, slug, purgedAt })),
  } satisfies BackupRestoreResult);
  return { targetDataDir, activateCommand, ...checkInShort(verification) };
}

/** A whole path to a new backup, outside the data folder: a copy in there would be lost with it. */
export function backupPath(path: string, dataDir: string): string {
  const whole = wholePath(path, 'outputPath');
  if (!whole.endsWith(BACKUP_FILE_EXTENSION)) {
    throw invalid(`The name of a backup file ends in ${BACKUP_FILE_EXTENSION}.`, 'outputPath');
  }
  if (!statSync(dirname(whole), { throwIfNoEntry: false })?.isDirectory()) {
    throw invalid('The folder for the backup does not exist.', 'outputPath');
  }
  if (isInside(whole, dataDir)) {
    throw invalid(
      'Choose a folder outside the data folder: a backup in it would be lost with it.',
      'outputPath',
    );
  }
  return whole;
}

export function existingBackup(path: string): string {
  const whole = wholePath(path, 'archivePath');
  if (existsSync(whole)) return whole;
  throw new AppError('not_found', 'The backup file does not exist.', { reason: 'backup_missing' });
}

export function wholePath(path: string, field: string): string {
  if (isAbsolute(path.trim())) return resolve(path.trim());
  throw invalid('Give the whole path, from the top folder on.', field);
}

export function newPassphrase(passphrase: string): string {
  if (passphrase.length >= MIN_PASSPHRASE) return passphrase;
  throw invalid(`A passphrase has at least ${MIN_PASSPHRASE} characters.`, 'passphrase');
}

function checkInShort({
  valid,
  blobCountVerified,
  dbIntegrity,
  errors,
  warnings,
  restorable,
}: CheckedBackup) {
  return { valid, blobCountVerified, dbIntegrity, errors, warnings, restorable };
}

/** Each report is stored, and a backup has thousands of pieces. */
function inWholePercents(progress: JobHelpers['progress']): (report: BackupProgress) => void {
  let last = '';
  return ({ stage, done, total }) => {
    const percent = total === 0 ? 100 : Math.floor((100 * done) / total);
    if (last === `${stage} ${percent}`) return;
    last = `${stage} ${percent}`;
    progress({ label: stage, done: percent, total: 100 });
  };
}

function invalid(message: string, field: string): AppError {
  return new AppError('invalid_input', message, { field });
}
