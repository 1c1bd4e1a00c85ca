import { z } from 'zod';
import { nonNegativeIntSchema } from './daemon-registry/primitives.ts';

/** What is told of a playbook besides its text. */
export const playbookSummarySchema = z.object({
  slug: z.string(),
  title: z.string(),
  version: z.string(),
  kind: z.string(),
  lineCount: nonNegativeIntSchema,
});
export type PlaybookSummary = z.infer<typeof playbookSummarySchema>;
