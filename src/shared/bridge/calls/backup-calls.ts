import { z } from 'zod';
import { compactionResultSchema as serviceCompactionResultSchema } from '#shared/daemon-registry/outputs/maintenance.ts';
import { nonEmptyText, optionalNonEmptyText } from '../building-blocks.ts';
import { call } from '../define.ts';
import { startedJob } from '../records/app-job.ts';

export const compactionResultSchema = serviceCompactionResultSchema.strip();
export type CompactionResult = z.infer<typeof compactionResultSchema>;

/** One that exists may have been made with a shorter passphrase than a new one needs. */
export const existingBackup = { archivePath: nonEmptyText, passphrase: z.string().min(1).max(256) };

/** Encrypted backups of the whole workspace, and the clearing of its storage. No passphrase is kept. */
export const backupCalls = {
  'backup.export': call(
    'Starts to write a backup.',
    z.strictObject({ outputPath: nonEmptyText, passphrase: z.string().min(8).max(256) }),
    startedJob,
  ),
  'backup.verify': call('Starts to check a backup.', z.strictObject(existingBackup), startedJob),
  'backup.restore': call(
    'Starts to restore a backup into a new folder, which the owner then switches to.',
    z.strictObject({ ...existingBackup, targetDataDir: optionalNonEmptyText }),
    startedJob,
  ),
  'maintenance.compact': call(
    'Clears away what nothing needs any more, or tells what that would be.',
    z.strictObject({
      retainPreviousGenerations: z.int().min(0).max(10).default(1),
      /** Rewrites the databases, so that their files shrink. */
      vacuum: z.boolean().default(true),
      dryRun: z.boolean().default(false),
    }),
    compactionResultSchema,
  ),
};
