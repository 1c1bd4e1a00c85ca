/*
 * Gathers in one object the answer schemas for running and looking after the workspace: shutdown,
 * repository matching, due runs, evidence, imports, playbooks, queries, backups, compaction,
 * branding and activity. Shapes with a module of their own are imported, and the small ones are
 * written in place. Answers that start a job carry the job beside a `result` that may still be
 * null, while the others, such as `maintenance.compact`, are the bare result.
 */
import { z } from 'zod';
import { activityEventSchema } from './activity.ts';
import {
  backupExportResultSchema,
  backupRestoreResultSchema,
  backupVerificationResultSchema,
} from './backups.ts';
import { brandingPayloadSchema } from './branding.ts';
import { closedOkTrue, nullableString } from './building-blocks.ts';
import { dueRunResultSchema } from './collection-runs.ts';
import { evidenceChunkSchema, metricProvenanceSchema } from './evidence.ts';
import { jobStartSchema } from './jobs.ts';
import { legacyImportResultSchema } from './legacy-import.ts';
import { compactionResultSchema } from './maintenance.ts';
import { queryPageSchema } from './query-page.ts';

/**
 * A null can sit at two depths: `sites.favicon` and `provenance.inspect` may be null as whole
 * answers, whereas a job start must be an object with a job in it, and only its `result` may be
 * null. In `sites.matchRepos`, `applied` is not checked against the list, so three matches with
 * `applied: 0` are valid.
 */
export const operationsOutputSchemas = {
  'daemon.shutdown': closedOkTrue,
  'sites.matchRepos': z.strictObject({
    matches: z.array(
      z.strictObject({
        siteUid: z.string(),
        siteSlug: z.string(),
        domain: z.string(),
        repoPath: z.string(),
        framework: nullableString,
        /** How the repository was tied to the site. */
        matchedVia: z.string(),
      }),
    ),
    /** How many of the matches were saved. */
    applied: z.number(),
  }),
  /** Null for a site without an icon. */
  'sites.favicon': z
    .strictObject({ contentType: z.string(), dataBase64: z.string(), sha256: z.string() })
    .nullable(),
  'runs.runDue': jobStartSchema(dueRunResultSchema),
  'evidence.read': evidenceChunkSchema,
  /** Null when the site has no such figure. */
  'provenance.inspect': metricProvenanceSchema.nullable(),
  'import.legacy': legacyImportResultSchema,
  'auth.saveGoogleServiceAccount': z.strictObject({ ok: z.literal(true), clientEmail: z.string() }),
  'playbooks.list': z.strictObject({
    playbooks: z.array(
      z.strictObject({
        slug: z.string(),
        title: z.string(),
        content: z.string(),
        /** What the owner added to it. */
        addendum: nullableString,
      }),
    ),
  }),
  'playbooks.saveAddendum': closedOkTrue,
  'query.execute': queryPageSchema,
  'backup.export': jobStartSchema(backupExportResultSchema),
  'backup.verify': jobStartSchema(backupVerificationResultSchema),
  'backup.restore': jobStartSchema(backupRestoreResultSchema),
  'maintenance.compact': compactionResultSchema,
  'reports.getBranding': brandingPayloadSchema,
  'reports.saveBranding': brandingPayloadSchema,
  'activity.list': z.strictObject({ events: z.array(activityEventSchema) }),
};
