import { z } from 'zod';
import {
  nullableCount,
  nullableInt,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import { intSchema, nonNegativeIntSchema, storeNameSchema } from '#shared/daemon-registry/primitives.ts';
import { texts } from '../building-blocks.ts';

/** The control store holds the workspace's identity, so it only ever comes back from a backup. */
export const reinitialisableStoreSchema = storeNameSchema.exclude(['control']);

/** One store as it lies on the disk. */
export const storeHealthSchema = z.object({
  store: storeNameSchema,
  /** Relative to the data directory. */
  file: z.string(),
  present: z.boolean(),
  bytes: nullableCount,
  modifiedAt: nullableString,
  schemaVersion: nullableInt,
  /** The newest schema that this build reads. */
  supportedVersion: intSchema,
  integrity: z.enum(['ok', 'failed', 'unreadable', 'absent']),
  problems: texts,
});
export type StoreHealth = z.infer<typeof storeHealthSchema>;

export const storageChoiceSchema = z.object({
  id: z.enum(['restore_backup', 'reinitialise_store', 'update_app', 'report_problem']),
  label: z.string(),
  /** Does the same in a terminal. */
  command: nullableString,
  store: reinitialisableStoreSchema.exactOptional(),
  /** What starting the store again loses. */
  loss: z.string().exactOptional(),
});
export type StorageChoice = z.infer<typeof storageChoiceSchema>;

/** Why the stores cannot be opened as they are, and what a person can do about it. */
export const storageProblemSchema = z.object({
  kind: z.enum([
    'store_missing',
    'store_corrupt',
    'schema_too_new',
    'schema_too_old',
    'migration_required',
    'migration_failed',
    'foreign_database',
  ]),
  title: z.string(),
  summary: z.string(),
  nothingChanged: z.literal(true),
  stores: z.array(storeNameSchema),
  choices: z.array(storageChoiceSchema),
});
export type StorageProblem = z.infer<typeof storageProblemSchema>;

export const foundBackupSchema = z.object({
  path: z.string(),
  bytes: nonNegativeIntSchema,
  modifiedAt: z.string(),
  /** Null when the file does not tell. */
  formatVersion: z.union([z.literal(1), z.literal(2)]).nullable(),
  /** This very file passed a check before. */
  verified: z.boolean(),
});
export type FoundBackup = z.infer<typeof foundBackupSchema>;

/** Whether the stores keep the background service from starting, and what there is to recover from. */
export const recoveryStatusSchema = z.object({
  needed: z.boolean(),
  daemonConnected: z.boolean(),
  /** Why the service did not start. */
  daemonMessage: nullableString,
  dataDir: z.string(),
  logPath: z.string(),
  problem: storageProblemSchema.nullable(),
  stores: z.array(storeHealthSchema),
  /** Stores that were started again empty. */
  resets: z.array(z.object({ store: z.string(), at: nullableString, file: nullableString })),
  /** Data directories that a restored backup took the place of, latest first. */
  previousDataDirs: texts,
  /** Latest first. */
  backups: z.array(foundBackupSchema),
});
export type RecoveryStatus = z.infer<typeof recoveryStatusSchema>;
