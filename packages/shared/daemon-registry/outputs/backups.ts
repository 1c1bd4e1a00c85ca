import { z } from 'zod';
import { storeNameSchema } from '../primitives.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';

export const backupSchemaVersionsSchema = z.strictObject({
  control: z.number(),
  dfs: z.number(),
  gsc: z.number(),
  workspace: z.number(),
});

/** What an encrypted backup says it holds. */
export const backupManifestSchema = z.strictObject({
  formatVersion: z.number(),
  createdAt: z.string(),
  productSlug: z.string(),
  workspaceId: z.string(),
  activeGenerationId: z.string(),
  files: z.array(
    z.strictObject({
      relativePath: z.string(),
      kind: z.enum(['sqlite_db', 'evidence_blob', 'metadata']),
      bytes: z.number(),
      sha256: z.string(),
    }),
  ),
  blobCount: z.number(),
  /** The hash of the manifest itself. */
  sha256: z.string(),
  appVersion: nullableString.exactOptional(),
  schemaVersions: backupSchemaVersionsSchema.exactOptional(),
  /** Evidence that was gone already when the backup was taken. */
  missingBlobs: z.array(z.string()).exactOptional(),
});
export type BackupManifest = z.infer<typeof backupManifestSchema>;

export const backupDateRangeSchema = z.strictObject({ from: z.string(), to: z.string() });

export const backupContentsSchema = z.strictObject({
  sites: z.array(z.strictObject({ siteUid: z.string(), slug: z.string(), name: z.string() })),
  /** Counts by store file and table. */
  rowCounts: z.record(z.string(), z.record(z.string(), z.number())),
  dataRange: z.strictObject({
    gscDaily: backupDateRangeSchema.nullable(),
    metrics: backupDateRangeSchema.nullable(),
  }),
});

/** What opening and testing a backup found. */
export const backupVerificationResultSchema = z.strictObject({
  valid: z.boolean(),
  archivePath: z.string(),
  manifest: backupManifestSchema.nullable(),
  /** Whether each store file passed. */
  dbIntegrity: z.record(z.string(), z.boolean()),
  blobCountVerified: z.number(),
  errors: z.array(z.string()),
  verifiedAt: z.string(),
  formatVersion: nullableNumber,
  archiveBytes: nullableNumber,
  /** Null unless all four could be read. */
  schemaVersions: backupSchemaVersionsSchema.nullable(),
  /** Null once there is an error. */
  contents: backupContentsSchema.nullable(),
  warnings: z.array(z.string()),
  /** A sound backup of a newer version is valid, yet this version cannot restore it. */
  restorable: z.boolean(),
});
export type BackupVerificationResult = z.infer<typeof backupVerificationResultSchema>;

export const backupExportResultSchema = z.strictObject({
  archivePath: z.string(),
  bytes: z.number(),
  manifest: backupManifestSchema,
  createdAt: z.string(),
});
export type BackupExportResult = z.infer<typeof backupExportResultSchema>;

/** A backup restored into a folder of its own, which the owner then switches to. */
export const backupRestoreResultSchema = z.strictObject({
  restored: z.boolean(),
  targetDataDir: z.string(),
  verification: backupVerificationResultSchema,
  migrated: z.array(
    z.strictObject({ store: storeNameSchema, fromVersion: z.number(), toVersion: z.number() }),
  ),
  revokedAgentTokens: z.number(),
  /** Jobs that were waiting or running when the backup was taken. */
  interruptedJobs: z.number(),
  /** The command that switches to the folder. */
  activateCommand: z.string(),
  /** Sites the backup still holds though they have been removed since. */
  purgedSites: z
    .array(z.strictObject({ name: z.string(), slug: z.string(), purgedAt: z.string() }))
    .exactOptional(),
});
export type BackupRestoreResult = z.infer<typeof backupRestoreResultSchema>;
