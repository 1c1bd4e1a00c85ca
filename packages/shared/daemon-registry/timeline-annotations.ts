import { z } from 'zod';
import { intSchema, positiveIntSchema } from './primitives.ts';

/** A dated note on a site's timeline. */
export const timelineAnnotationSchema = z.object({
  id: intSchema,
  /** Null for a note on every site. */
  siteUid: z.string().nullable(),
  date: z.string(),
  text: z.string(),
  /** Whether client reports show it. */
  clientVisible: z.boolean(),
  createdBy: z.string(),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type TimelineAnnotation = z.infer<typeof timelineAnnotationSchema>;

/** With an id it edits that note and keeps every field it leaves out; without one it adds a note. */
export const saveAnnotationInputSchema = z.strictObject({
  id: positiveIntSchema.exactOptional(),
  siteUid: z.string().nullable().exactOptional(),
  date: z.string().exactOptional(),
  text: z.string().exactOptional(),
  clientVisible: z.boolean().exactOptional(),
});
