import { z } from 'zod';
import {
  backupScheduleStatusSchema,
  saveBackupScheduleInputSchema,
} from '#shared/daemon-registry/backup-schedule.ts';
import { noInput } from '../building-blocks.ts';
import { call } from '../define.ts';

export const backupScheduleCalls = {
  'backup.schedule': call(
    'Tells how the nightly backup is set, and how it went.',
    noInput,
    backupScheduleStatusSchema,
  ),
  'backup.saveSchedule': call(
    'Changes the given settings of the nightly backup. No answer ever holds the passphrase.',
    saveBackupScheduleInputSchema.extend({
      folder: z.string().max(1_024).nullable().exactOptional(),
      time: z.string().max(5).exactOptional(),
      timeZone: z.string().max(64).exactOptional(),
      passphrase: z.string().max(1_024).exactOptional(),
    }),
    backupScheduleStatusSchema,
  ),
};
