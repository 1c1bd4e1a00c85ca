import { basename } from 'node:path';
import type { Optional } from '#shared/optional.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { recordBackupVerification } from '../storage/control/backup-verifications.ts';
import type { WorkspaceManager } from '../storage/generations/workspace-manager.ts';
import { inBackupProcess } from './in-backup-process.ts';
import type { Watching } from './read-archive.ts';
import type { CheckedBackup } from './restore-backup.ts';
import type { BackupToWrite } from './write-backup.ts';

export type ExportOptions = Pick<BackupToWrite, 'archivePath' | 'passphrase' | 'appVersion'> &
  Optional<Watching>;

/** Backs up the workspace while it is in use, and keeps a record of the backup. */
export async function exportWorkspace(
  { layout, control, authority }: WorkspaceManager,
  { archivePath, passphrase, appVersion, ...watching }: ExportOptions,
): Promise<CheckedBackup> {
  const { workspace_id: workspaceId, active_generation_id: activeGenerationId } = authority;
  const { checked, archiveSha256 } = await inBackupProcess(
    'writeBackup',
    {
      dataDir: layout.root,
      workspaceId,
      activeGenerationId,
      archivePath,
      passphrase,
      appVersion,
      createdAt: isoUtcNow(),
    },
    watching,
  );
  const { manifest, archiveBytes } = checked;
  recordBackupVerification(control, {
    workspaceId,
    kind: 'export',
    archiveName: basename(archivePath),
    archiveSha256,
    manifestSha256: manifest.sha256,
    status: 'ok',
    detail: {
      archivePath,
      bytes: archiveBytes,
      formatVersion: 2,
      blobCount: manifest.blobCount,
      createdAt: manifest.createdAt,
    },
  });
  return checked;
}
