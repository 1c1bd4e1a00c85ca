export const BACKUP_FILE_EXTENSION = '.drumel-backup';

/** What a nightly backup can be set to. */

export const BACKUP_KEEP_RANGE = { min: 1, max: 60 } as const;
export const BACKUP_STALE_DAYS_RANGE = { min: 1, max: 90 } as const;
