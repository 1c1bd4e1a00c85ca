import { z } from 'zod';
import { intSchema, storeNameSchema } from '../primitives.ts';
import { nullableString } from './building-blocks.ts';

export const sitePurgeTableCountSchema = z.object({
  store: storeNameSchema,
  table: z.string(),
  rows: intSchema,
});
export type SitePurgeTableCount = z.infer<typeof sitePurgeTableCountSchema>;

/** A backup that still holds the site. */
export const sitePurgeBackupFileSchema = z.object({
  path: z.string(),
  bytes: z.number(),
  modifiedAt: z.string(),
});
export type SitePurgeBackupFile = z.infer<typeof sitePurgeBackupFileSchema>;

/** What removing a site will take with it. */
export const sitePurgePlanSchema = z.object({
  siteUid: z.string(),
  name: z.string(),
  slug: z.string(),
  domain: z.string(),
  /** What the owner types to confirm. */
  confirmPhrase: z.string(),
  /** This site is being removed already. */
  inProgress: z.boolean(),
  rows: z.array(sitePurgeTableCountSchema),
  /** Spending stays on the books, without the site's name. */
  spendRowsToAnonymise: intSchema,
  publishedCopies: z.array(
    z.object({
      reportId: z.string(),
      url: nullableString,
      target: nullableString,
      removableByApp: z.boolean(),
    }),
  ),
  blockingJobs: z.array(z.object({ id: z.string(), kind: z.string(), state: z.string() })),
  backups: z.array(sitePurgeBackupFileSchema),
  /** What the removal leaves behind, in words. */
  cannotReach: z.array(z.string()),
});
export type SitePurgePlan = z.infer<typeof sitePurgePlanSchema>;

/** What removing a site took with it. */
export const sitePurgeResultSchema = z.object({
  /** All that is kept of the site's identity, so that a restored backup can leave the site out. */
  siteIdHash: z.string(),
  tombstoneId: z.string(),
  purgedAt: z.string(),
  rows: z.array(sitePurgeTableCountSchema),
  rowsRemoved: z.number(),
  spendRowsAnonymised: z.number(),
  /** Older generations of the workspace. */
  olderCopiesCleaned: z.number(),
  olderCopiesSkipped: z.number(),
  blobsDeleted: z.number(),
  /** Evidence that other sites still use. */
  blobsKeptShared: z.number(),
  reportFilesDeleted: z.number(),
  worktreesDeleted: z.number(),
  repoWorktreesPruned: z.boolean().nullable(),
  logMentionsRemoved: z.number(),
  secretsRemoved: z.number(),
  publishedCopiesRemoved: z.number(),
  publishedCopiesLeftToOwner: z.number(),
  backups: z.array(sitePurgeBackupFileSchema),
  cannotReach: z.array(z.string()),
});
export type SitePurgeResult = z.infer<typeof sitePurgeResultSchema>;
