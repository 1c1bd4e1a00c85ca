import { z } from 'zod';
import { intSchema, nonNegativeIntSchema } from './primitives.ts';

/** The nightly encrypted backup. Its passphrase goes to the operating system's keyring; no answer carries it. */

export const nightlyRunSchema = z.object({
  scheduledFor: z.string(),
  startedAt: z.string(),
  finishedAt: z.string().nullable(),
  outcome: z.enum(['ok', 'failed', 'skipped']),
  reason: z.string().nullable(),
  fileName: z.string().nullable(),
  bytes: intSchema.nullable(),
  /** How many older backups it removed. */
  pruned: nonNegativeIntSchema,
});
export type NightlyRun = z.infer<typeof nightlyRunSchema>;

export const backupScheduleStatusSchema = z.object({
  settings: z.object({
    enabled: z.boolean(),
    folder: z.string().nullable(),
    /** A local time of day. */
    time: z.string(),
    timeZone: z.string(),
    /** How many backups are kept. */
    keep: intSchema,
    staleAfterDays: intSchema,
  }),
  hasPassphrase: z.boolean(),
  /** Why nightly backups cannot run. */
  blockedReason: z.string().nullable(),
  nextRunAt: z.string().nullable(),
  lastRun: nightlyRunSchema.nullable(),
  /** The newest backup that passed a check. */
  newestVerifiedAt: z.string().nullable(),
  stale: z.boolean(),
  files: z.array(
    z.object({ fileName: z.string(), createdAt: z.string(), bytes: intSchema, present: z.boolean() }),
  ),
});
export type BackupScheduleStatus = z.infer<typeof backupScheduleStatusSchema>;

/** Only the settings given change. */
export const saveBackupScheduleInputSchema = z.strictObject({
  enabled: z.boolean().exactOptional(),
  folder: z.string().nullable().exactOptional(),
  time: z.string().exactOptional(),
  timeZone: z.string().exactOptional(),
  keep: intSchema.exactOptional(),
  staleAfterDays: intSchema.exactOptional(),
  passphrase: z.string().exactOptional(),
  clearPassphrase: z.boolean().exactOptional(),
});
