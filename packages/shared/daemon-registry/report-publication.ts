import { z } from 'zod';
import { optionalBoolean, optionalString } from './inputs/building-blocks.ts';
import { nullableString } from './outputs/building-blocks.ts';
import { intSchema, publishTargetKindSchema } from './primitives.ts';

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
  /** The one site whose reports it may hold; null for a target from before each had one, which holds none. */
  siteUid: nullableString,
});
export type PublishTargetDto = z.infer<typeof publishTargetDtoSchema>;

export const reportPublicationSchema = z.object({
  id: z.string(),
  reportId: z.string(),
  reportTitle: nullableString,
  siteUid: z.string(),
  targetId: z.string(),
  targetName: z.string(),
  targetKind: publishTargetKindSchema,
  url: nullableString,
  /** "unpublish_incomplete" when taking it down did not finish. */
  state: z.enum(['live', 'unpublished', 'unpublish_incomplete']),
  publishedAt: z.string(),
  unpublishedAt: nullableString,
  warnings: z.array(z.string()),
});
export type ReportPublication = z.infer<typeof reportPublicationSchema>;

export const reportPublicationsInputSchema = z
  .strictObject({ siteUid: optionalString, includeUnpublished: optionalBoolean })
  .optional();

export const reportPublishResultSchema = z.object({
  reportId: z.string(),
  targetId: z.string(),
  kind: publishTargetKindSchema,
  dryRun: z.boolean(),
  publishedUrl: nullableString,
  bytesUploaded: intSchema,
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
