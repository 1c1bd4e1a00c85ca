/*
 * Validates input for listing prospects, auditing the site of one and promoting one to a client.
 * An audit needs only a url, whereas a promotion needs the siteUid of a site that is already
 * known.
 */
import { z } from 'zod';
import {
  cadenceModeSchema,
  gridSizeSchema,
  intSchema,
  nonProspectClientGroupSchema,
  prospectAuditModeSchema,
} from '../primitives.ts';
import {
  optionalBoolean,
  optionalCount,
  optionalNullableString,
  optionalNumber,
  optionalString,
  optionalStrings,
} from './building-blocks.ts';

/** An audit of the site of someone who may become a client. */
export const prospectAuditInputSchema = z.strictObject({
  url: z.string(),
  trade: optionalString,
  locality: optionalString,
  businessName: optionalString,
  mode: prospectAuditModeSchema.exactOptional(),
  dryRun: optionalBoolean,
  gridSize: gridSizeSchema.exactOptional(),
  centerLat: optionalNumber,
  centerLng: optionalNumber,
  radiusKm: optionalNumber,
  locationCode: intSchema.exactOptional(),
  queries: optionalStrings,
  async: optionalBoolean,
  idempotencyKey: optionalString,
  freeOnly: optionalBoolean,
});

/**
 * Promotion checks clientGroup with nonProspectClientGroupSchema, not with the clientGroupSchema
 * that the site settings use, so swapping them can change which groups are accepted. A call with
 * nothing but siteUid passes too.
 */
export const prospectsInputSchemas = {
  'prospect.list': z.strictObject({ limit: optionalCount }).optional(),
  'prospect.audit': prospectAuditInputSchema,
  'prospect.promote': z.strictObject({
    siteUid: z.string(),
    slug: optionalString,
    name: optionalString,
    clientGroup: nonProspectClientGroupSchema.exactOptional(),
    cadenceMode: cadenceModeSchema.exactOptional(),
    hasGbp: optionalBoolean,
    hasLocalGrid: optionalBoolean,
    repoPath: optionalNullableString,
  }),
};
