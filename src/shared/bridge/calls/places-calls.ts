import { z } from 'zod';
import { optionalBoolean } from '#shared/daemon-registry/inputs/building-blocks.ts';
import { trackedQueryKindSchema } from '#shared/daemon-registry/inputs/places.ts';
import { nullableNumber, nullableString } from '#shared/daemon-registry/outputs/building-blocks.ts';
import { trackedQuerySchema as serviceTrackedQuerySchema } from '#shared/daemon-registry/outputs/tracked-queries.ts';
import { gridSizeSchema, intSchema, positiveIntSchema } from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText, oneSite, optionalNonEmptyText } from '../building-blocks.ts';
import { call } from '../define.ts';

/** A place of the business, and the centre of its map grid. */
export const siteLocationSchema = z.object({
  id: z.string(),
  siteUid: z.string(),
  /** The name of the business on Google Maps. */
  label: z.string(),
  centerLat: nullableNumber,
  centerLng: nullableNumber,
  radiusKm: z.number(),
  gridSize: gridSizeSchema,
  /** The business goes to its customers and hides its own address. */
  isSabHiddenAddress: z.boolean(),
  active: z.boolean(),
});
export type SiteLocation = z.infer<typeof siteLocationSchema>;

export const siteLocationSettingsSchema = z.object({
  siteUid: z.string(),
  locations: z.array(siteLocationSchema),
  streetAddress: nullableString,
  /** DataForSEO's codes of where the site's paid checks search from, and in which language. */
  locationCode: intSchema,
  languageCode: z.string(),
});
export type SiteLocationSettings = z.infer<typeof siteLocationSettingsSchema>;

export const trackedQuerySchema = serviceTrackedQuerySchema.omit({ siteUid: true, updatedAt: true });
export type TrackedQuery = z.infer<typeof trackedQuerySchema>;

const locationCode = z.int().min(1).max(99_999_999);
const locationName = z.string().trim().max(120);
const trackedQueryId = z.strictObject({ id: positiveIntSchema });

/** Where a business is, and the searches it is looked for with. */
export const placesCalls = {
  'locations.list': call(
    'Reads the places of a business and where its paid checks search from.',
    oneSite,
    siteLocationSettingsSchema,
  ),
  'locations.save': call(
    'Adds a place, or changes the one with the given id, and makes it active.',
    oneSite.extend({
      id: optionalNonEmptyText,
      label: z.string().trim().min(1).max(160),
      centerLat: z.number().min(-90).max(90),
      centerLng: z.number().min(-180).max(180),
      radiusKm: z.number().min(1).max(80),
      gridSize: gridSizeSchema.default(5),
      isSabHiddenAddress: z.boolean().default(false),
      /** Without one, the address on record stays. */
      streetAddress: z.string().trim().max(300).nullable().exactOptional(),
      locationCode: locationCode.exactOptional(),
      languageCode: z
        .string()
        .trim()
        .regex(/^[a-z]{2,3}(-[A-Za-z]{2,4})?$/)
        .exactOptional(),
    }),
    siteLocationSettingsSchema,
  ),
  'locations.delete': call(
    'Deletes a place.',
    oneSite.extend({ id: nonEmptyText }),
    siteLocationSettingsSchema,
  ),

  'trackedQueries.list': call(
    'Lists the searches that a site is looked for with.',
    oneSite.extend({ includePaused: z.boolean().default(true) }),
    z.object({
      queries: z.array(trackedQuerySchema),
      defaultLocationCode: intSchema,
      languageCode: z.string(),
    }),
  ),
  'trackedQueries.add': call(
    'Tracks searches, each on every kind of result asked for.',
    oneSite.extend({
      queries: z.array(z.string().trim().min(1).max(200)).min(1).max(200),
      kinds: z.array(trackedQueryKindSchema).min(1).default(['serp_google', 'maps_grid']),
      locationCode: locationCode.nullable().default(null),
      locationName: locationName.nullable().default(null),
    }),
    z.object({ added: z.array(trackedQuerySchema), existing: z.array(trackedQuerySchema) }),
  ),
  'trackedQueries.update': call(
    'Pauses, resumes or moves a tracked search.',
    trackedQueryId.extend({
      active: optionalBoolean,
      locationCode: locationCode.nullable().exactOptional(),
      locationName: locationName.nullable().exactOptional(),
    }),
    z.object({ query: trackedQuerySchema }),
  ),
  'trackedQueries.delete': call(
    'Tracks a search no longer.',
    trackedQueryId,
    z.object({ deleted: z.boolean() }),
  ),
};
