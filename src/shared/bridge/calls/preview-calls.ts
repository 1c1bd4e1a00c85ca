import { z } from 'zod';
import { intSchema } from '#shared/daemon-registry/primitives.ts';
import { noInput, nonEmptyText } from '../building-blocks.ts';
import { call } from '../define.ts';

/** An open window on a site's local build. */
export const previewEntrySchema = z.object({
  previewId: z.string(),
  url: z.string(),
  label: z.string(),
  /** The one local port the preview may reach. */
  port: intSchema,
  /** Its own private storage. */
  partition: z.string(),
  openedAt: z.string(),
});
export type PreviewEntry = z.infer<typeof previewEntrySchema>;

export const previewCalls = {
  'preview.open': call(
    'Opens a local build of a site in a window that can reach nothing else.',
    z.strictObject({ url: nonEmptyText, label: z.string().max(120).exactOptional() }),
    previewEntrySchema,
  ),
  'preview.close': call(
    'Closes a preview.',
    z.strictObject({ previewId: nonEmptyText }),
    z.object({ closed: z.boolean() }),
  ),
  'preview.list': call(
    'Lists the open previews.',
    noInput,
    z.object({ previews: z.array(previewEntrySchema) }),
  ),
};
