import type { BackupScheduleStatus } from '#shared/daemon-registry/backup-schedule.ts';

/** What can be changed, as typed. */
export interface ScheduleFields {
  enabled: boolean;
  folder: string;
  time: string;
  keep: string;
  staleAfterDays: string;
}

export function savedFields({ settings }: BackupScheduleStatus): ScheduleFields {
  const { enabled, folder, time, keep, staleAfterDays } = settings;
  return { enabled, folder: folder ?? '', time, keep: `${keep}`, staleAfterDays: `${staleAfterDays}` };
}

/** The service judges them: an empty field is 0 to it, which it refuses in its own words. */
export function changedSchedule(
  { folder, keep, staleAfterDays, ...fields }: ScheduleFields,
  passphrase: string,
) {
  return {
    ...fields,
    folder: folder.trim() || null,
    keep: Number(keep),
    staleAfterDays: Number(staleAfterDays),
    ...(passphrase && { passphrase }),
  };
}
