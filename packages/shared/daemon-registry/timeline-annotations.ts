import { z } from 'zod';
import { optionalBoolean, optionalNullableString, optionalString } from './inputs/building-blocks.ts';
import { nullableString } from './outputs/building-blocks.ts';
import { intSchema, positiveIntSchema } from './primitives.ts';

/** A dated note on a site's timeline. */
export const timelineAnnotationSchema = z.object({
  id: intSchema,
  /** Null for a note on every site. */
  siteUid: nullableString,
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
  siteUid: optionalNullableString,
  date: optionalString,
  text: optionalString,
  clientVisible: optionalBoolean,
});
