/*
 * Validates input for a business's places, the searches tracked for it, the grid runs around a
 * place and the confirmation of paid work. The map at the end ties method names to schemas, and
 * the larger or reused shapes are declared above it. Adding and updating a tracked query share one
 * set of location fields, so both accept the same values.
 */
import { z } from 'zod';
import { paidConfirmInputSchema, paidRunModeSchema } from '../paid-preview.ts';
import { gridSizeSchema, positiveIntSchema } from '../primitives.ts';
import {
  optionalBoolean,
  optionalNullableString,
  optionalNumber,
  optionalString,
  optionalStrings,
} from './building-blocks.ts';

/** A place of the business. Without an id it is a new one. */
export const upsertSiteLocationInputSchema = z.strictObject({
  id: optionalString,
  siteUid: z.string(),
  label: z.string(),
  gbpCid: optionalNullableString,
  gbpPlaceId: optionalNullableString,
  gbpResourceName: optionalNullableString,
  gbpUtmCampaign: optionalNullableString,
  /** A service-area business hides its address. */
  isSabHiddenAddress: optionalBoolean,
  centerLat: z.number().nullable().exactOptional(),
  centerLng: z.number().nullable().exactOptional(),
  gridSize: gridSizeSchema.exactOptional(),
  gridRadiusKm: optionalNumber,
  serviceAreas: optionalStrings,
  active: optionalBoolean,
});

/**
 * trackedQueries.add caps its kinds at two, which is the number of values here. With a third
 * value, one call could not ask for all of them until that cap is raised as well.
 */
export const trackedQueryKindSchema = z.enum(['serp_google', 'maps_grid']);

/**
 * A missing key and null both pass but stay distinguishable after parsing, while an explicit
 * undefined is refused by exactOptional(). Neither field requires the other, so a code may come
 * without a name.
 */
const searchedFrom = {
  locationCode: positiveIntSchema.nullable().exactOptional(),
  locationName: z.string().max(200).nullable().exactOptional(),
};

/**
 * A call can add 1 to 200 queries, each 1 to 200 characters long, so an empty list and an empty
 * query are both refused. When kinds is present it needs at least one entry; to leave the choice
 * open, omit the key instead of sending an empty array.
 */
export const placesInputSchemas = {
  'locations.list': z.strictObject({ siteUid: z.string(), activeOnly: optionalBoolean }),
  'locations.upsert': upsertSiteLocationInputSchema,
  'locations.delete': z.strictObject({ id: z.string() }),
  'trackedQueries.list': z.strictObject({
    siteUid: z.string(),
    includePaused: optionalBoolean,
  }),
  'trackedQueries.add': z.strictObject({
    siteUid: z.string(),
    queries: z.array(z.string().min(1).max(200)).min(1).max(200),
    kinds: z.array(trackedQueryKindSchema).min(1).max(2).exactOptional(),
    ...searchedFrom,
  }),
  'trackedQueries.update': z.strictObject({
    id: positiveIntSchema,
    active: optionalBoolean,
    ...searchedFrom,
  }),
  'trackedQueries.delete': z.strictObject({ id: positiveIntSchema }),
  'geoGrid.snapshot': z.strictObject({
    siteUid: z.string(),
    queryText: optionalString,
    locationId: optionalString,
    observedDate: optionalString,
  }),
  'paid.confirm': paidConfirmInputSchema,
  'geoGrid.run': z.strictObject({
    siteUid: z.string(),
    locationId: optionalString,
    queryText: z.string(),
    gridSize: gridSizeSchema.exactOptional(),
    radiusKm: optionalNumber,
    mode: paidRunModeSchema.exactOptional(),
    dryRun: optionalBoolean,
    async: optionalBoolean,
    idempotencyKey: optionalString,
  }),
};
