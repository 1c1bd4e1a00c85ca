import { inspectStores } from '../daemon/inspect-stores.ts';
import { activateRestoredDataDirectory } from './activate-restored.ts';
import { type BackupToCheck, checkBackup } from './check-backup.ts';
import type { Watching } from './read-archive.ts';
import { type BackupToRestore, restoreBackupToNewDirectory } from './restore-backup.ts';
import { type BackupToWrite, writeBackup } from './write-backup.ts';

/** What reads a workspace from end to end. Inputs and outputs are plain data. */
export const backupTasks = {
  inspectStores: async (dataDir: string) => inspectStores(dataDir),
  writeBackup: (backup: BackupToWrite, watching: Watching) => writeBackup({ ...backup, ...watching }),
  checkBackup: (backup: BackupToCheck, watching: Watching) => checkBackup({ ...backup, ...watching }),
  restoreBackup: (backup: BackupToRestore, watching: Watching) =>
    restoreBackupToNewDirectory({ ...backup, ...watching }),
  switchFolders: (folders: { restoredDir: string; liveDataDir: string }) =>
    activateRestoredDataDirectory(folders),
};

export type BackupTasks = typeof backupTasks;
export type BackupTask = keyof BackupTasks;
