import { z } from 'zod';
import { optionalBoolean, optionalNullableString, optionalString } from './inputs/building-blocks.ts';
import { nullableString } from './outputs/building-blocks.ts';
import { intSchema, nonNegativeIntSchema } from './primitives.ts';

/** The nightly encrypted backup. Its passphrase goes to the operating system's keyring; no answer carries it. */

export const nightlyRunSchema = z.object({
  scheduledFor: z.string(),
  startedAt: z.string(),
  finishedAt: nullableString,
  outcome: z.enum(['ok', 'failed', 'skipped']),
  reason: nullableString,
  fileName: nullableString,
  bytes: intSchema.nullable(),
  /** How many older backups it removed. */
  pruned: nonNegativeIntSchema,
});
export type NightlyRun = z.infer<typeof nightlyRunSchema>;

export const backupScheduleStatusSchema = z.object({
  settings: z.object({
    enabled: z.boolean(),
    folder: nullableString,
    /** A local time of day. */
    time: z.string(),
    timeZone: z.string(),
    /** How many backups are kept. */
    keep: intSchema,
    staleAfterDays: intSchema,
  }),
  hasPassphrase: z.boolean(),
  /** Why nightly backups cannot run. */
  blockedReason: nullableString,
  nextRunAt: nullableString,
  lastRun: nightlyRunSchema.nullable(),
  /** The newest backup that passed a check. */
  newestVerifiedAt: nullableString,
  stale: z.boolean(),
  files: z.array(
    z.object({ fileName: z.string(), createdAt: z.string(), bytes: intSchema, present: z.boolean() }),
  ),
});
export type BackupScheduleStatus = z.infer<typeof backupScheduleStatusSchema>;

/** Only the settings given change. */
export const saveBackupScheduleInputSchema = z.strictObject({
  enabled: optionalBoolean,
  folder: optionalNullableString,
  time: optionalString,
  timeZone: optionalString,
  keep: intSchema.exactOptional(),
  staleAfterDays: intSchema.exactOptional(),
  passphrase: optionalString,
  clearPassphrase: optionalBoolean,
});
