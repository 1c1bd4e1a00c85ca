import { z } from 'zod';
import { publishTargetKindSchema } from './primitives.ts';

/** Reports put on the web, at a target the owner set up. */

export const publishTargetDtoSchema = z.object({
  id: z.string(),
  name: z.string(),
  kind: publishTargetKindSchema,
  /** The settings as JSON. The secret is kept apart. */
  config_json: z.string(),
  hasSecret: z.boolean(),
  created_at: z.string(),
  updated_at: z.string(),
  /** Null for a target of the whole workspace. */
  siteUid: z.string().nullable(),
});
export type PublishTargetDto = z.infer<typeof publishTargetDtoSchema>;

export const reportPublicationSchema = z.object({
  id: z.string(),
  reportId: z.string(),
  reportTitle: z.string().nullable(),
  siteUid: z.string(),
  targetId: z.string(),
  targetName: z.string(),
  targetKind: publishTargetKindSchema,
  url: z.string().nullable(),
  /** "unpublish_incomplete" when taking it down did not finish. */
  state: z.enum(['live', 'unpublished', 'unpublish_incomplete']),
  publishedAt: z.string(),
  unpublishedAt: z.string().nullable(),
  warnings: z.array(z.string()),
});
export type ReportPublication = z.infer<typeof reportPublicationSchema>;

export const reportPublicationsInputSchema = z
  .strictObject({ siteUid: z.string().exactOptional(), includeUnpublished: z.boolean().exactOptional() })
  .optional();

export const reportPublishResultSchema = z.object({
  reportId: z.string(),
  targetId: z.string(),
  kind: publishTargetKindSchema,
  dryRun: z.boolean(),
  publishedUrl: z.string().nullable(),
  bytesUploaded: z.number(),
  detail: z.string(),
  /** Null for a dry run. */
  publication: reportPublicationSchema.nullable(),
  warnings: z.array(z.string()),
});
export type ReportPublishResult = z.infer<typeof reportPublishResultSchema>;

export const reportUnpublishInputSchema = z.strictObject({ reportId: z.string() });

export const reportUnpublishResultSchema = z.object({
  publication: reportPublicationSchema,
  detail: z.string(),
});
export type ReportUnpublishResult = z.infer<typeof reportUnpublishResultSchema>;
