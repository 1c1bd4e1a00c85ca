import { z } from 'zod';
import { optionalBoolean, optionalCount, optionalString } from './building-blocks.ts';

export const backupExportInputSchema = z.strictObject({
  outputPath: z.string(),
  passphrase: z.string(),
  async: optionalBoolean,
});

export const backupVerifyInputSchema = z.strictObject({
  archivePath: z.string(),
  passphrase: z.string(),
  async: optionalBoolean,
});

export const backupRestoreInputSchema = z.strictObject({
  archivePath: z.string(),
  passphrase: z.string(),
  /** A new data directory. */
  targetDataDir: optionalString,
  async: optionalBoolean,
});

export const backupsInputSchemas = {
  'backup.export': backupExportInputSchema,
  'backup.verify': backupVerifyInputSchema,
  'backup.restore': backupRestoreInputSchema,
  'maintenance.compact': z
    .strictObject({
      retainPreviousGenerations: optionalCount,
      vacuum: optionalBoolean,
      dryRun: optionalBoolean,
    })
    .optional(),
};
