import { z } from 'zod';
import { brandingPayloadSchema as serviceBrandingPayloadSchema } from '#shared/daemon-registry/outputs/branding.ts';
import { IPC_INPUT_LIMITS } from '#shared/ipc-input.ts';
import { nonEmptyText } from '../building-blocks.ts';
import { call } from '../define.ts';

const MAX_LOGO_CHARS = 2_097_152;
const LOGO_RE = /^(data:image\/(png|jpeg|webp|svg\+xml);base64,[a-z0-9+/=\s]+)?$/i;

/** The identity that client reports carry. */
export const whiteLabelConfigSchema = z.object({
  enabled: z.boolean(),
  agencyName: z.string().max(120),
  /** The image itself. An empty text stands for no logo, as null does. */
  logoDataUri: z
    .string()
    .max(MAX_LOGO_CHARS)
    .regex(LOGO_RE, 'Logo must be a base64 data:image/(png|jpeg|webp|svg+xml) URI.')
    .nullable()
    .exactOptional(),
  accentColor: z
    .string()
    .regex(/^(#[0-9a-fA-F]{6})?$/, 'Accent colour must be a #RRGGBB hex code.')
    .nullable()
    .exactOptional(),
  footerText: z.string().max(300).nullable().exactOptional(),
  /** Leaves out the line that names this product. */
  hideProductCredit: z.boolean().exactOptional(),
});
export type WhiteLabelConfig = z.infer<typeof whiteLabelConfigSchema>;

const { affectedSites, revision } = serviceBrandingPayloadSchema.shape;

/** The branding of the agency or of one site, and whose reports it is on. */
export const brandingPayloadSchema = serviceBrandingPayloadSchema.strip().extend({
  branding: whiteLabelConfigSchema,
  affectedSites: z.array(affectedSites.element.strip()),
});
export type BrandingPayload = z.infer<typeof brandingPayloadSchema>;

/** Null names the agency's default. */
const scope = nonEmptyText.nullable().exactOptional();
/** A logo comes on top of what any call may hold. */
const roomForLogo = { ...IPC_INPUT_LIMITS, maxChars: IPC_INPUT_LIMITS.maxChars + MAX_LOGO_CHARS };

export const brandingCalls = {
  'reports.getBranding': call(
    'Reads the branding of the agency or of one site, or tells what another one would give there.',
    z.strictObject({
      siteUid: scope,
      /** The branding to try. For a site, null tries the agency's. */
      preview: whiteLabelConfigSchema.nullable().exactOptional(),
    }),
    brandingPayloadSchema,
    roomForLogo,
  ),
  'reports.saveBranding': call(
    "Saves the branding of the agency or of one site. Null gives a site the agency's.",
    z.strictObject({
      siteUid: scope,
      branding: whiteLabelConfigSchema.nullable(),
      /** The revision that the change was based on. */
      expectedRevision: revision.exactOptional(),
    }),
    brandingPayloadSchema,
    roomForLogo,
  ),
};
