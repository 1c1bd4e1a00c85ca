import { z } from 'zod';
import { whiteLabelConfigSchema } from '../inputs/branding.ts';
import { nullableString } from './building-blocks.ts';

/** The branding of reports: the agency's own, or one site's. */
export const brandingPayloadSchema = z.strictObject({
  /** Null for the agency's. */
  siteUid: nullableString,
  /** The saved branding is invalid, and exports wait until somebody repairs it. */
  needsRepair: z.literal(true).exactOptional(),
  /** "agency" is the agency's own; a site inherits that, has a custom one or none at all. */
  mode: z.enum(['agency', 'inherit', 'custom', 'none']),
  /** Fingerprint of what is saved. A save that expects another one is refused. */
  revision: z.string().regex(/^[0-9a-f]{64}$/),
  affectedSites: z.array(z.strictObject({ siteUid: z.string(), name: z.string(), domain: z.string() })),
  branding: whiteLabelConfigSchema,
  isSiteOverride: z.boolean(),
});
export type BrandingPayload = z.infer<typeof brandingPayloadSchema>;
