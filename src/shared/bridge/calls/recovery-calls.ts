import { z } from 'zod';
import { nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { intSchema, nonNegativeIntSchema, storeNameSchema } from '#shared/daemon-registry/primitives.ts';
import { noInput, nonEmptyText, optionalNonEmptyText, texts } from '../building-blocks.ts';
import { call } from '../define.ts';
import { recoveryStatusSchema, reinitialisableStoreSchema } from '../records/recovery-status.ts';
import { existingBackup } from './backup-calls.ts';

export const recoveryRestoreResultSchema = z.object({
  targetDataDir: z.string(),
  backupCreatedAt: nullableString,
  /** Their names. */
  sites: texts,
  /** Stores that were brought up to this build's schema. */
  migrated: z.array(z.object({ store: storeNameSchema, fromVersion: intSchema, toVersion: intSchema })),
  revokedAgentTokens: nonNegativeIntSchema,
  warnings: texts,
});
export type RecoveryRestoreResult = z.infer<typeof recoveryRestoreResultSchema>;

/** What the owner typed. */
const confirmation = z.string();
/** The background service answered. */
const connected = z.boolean();

/** The way back while the background service cannot start. The main process answers all of it by itself. */
export const recoveryCalls = {
  'recovery.status': call(
    'Tells whether the stores keep the service from starting, and what can be done.',
    noInput,
    recoveryStatusSchema,
  ),
  'recovery.restoreToNewDir': call(
    'Restores a backup into a new folder and checks it there.',
    z.strictObject({ ...existingBackup, targetDir: optionalNonEmptyText }),
    recoveryRestoreResultSchema,
  ),
  'recovery.activate': call(
    'Puts a restored folder in the place of the data directory, which stays on the disk.',
    z.strictObject({ restoredDir: nonEmptyText, confirmation }),
    z.object({ activeDataDir: z.string(), previousDataDir: nullableString, connected }),
  ),
  'recovery.reinitialiseStore': call(
    'Starts a lost store again, empty.',
    z.strictObject({ store: reinitialisableStoreSchema, confirmation }),
    z.object({ file: z.string(), reinitialisedAt: z.string(), connected }),
  ),
  'recovery.openLog': call(
    "Opens the service's log.",
    noInput,
    z.object({ opened: z.boolean(), logPath: z.string() }),
  ),
  'recovery.copyDiagnostics': call(
    'Copies a report for whoever helps, without secrets.',
    noInput,
    /** The text is there also where nothing could be copied. */
    z.object({ copied: z.boolean(), text: z.string() }),
  ),
  'recovery.retry': call('Tries to reach or start the service again.', noInput, z.object({ connected })),
};
