import { z } from 'zod';
import { gridSizeSchema, intSchema } from '../primitives.ts';
import { nullableInt, nullableNumber, nullableString } from './building-blocks.ts';
import { siteLocationSchema } from './site-locations.ts';

/** One of the three listings on top at a point of the grid. */
export const geoGridCompetitorEntrySchema = z.strictObject({
  position: nullableInt,
  title: nullableString,
  rating: nullableNumber,
  reviews: nullableInt,
  domain: nullableString,
  cid: nullableString.exactOptional(),
});
export type GeoGridCompetitorEntry = z.infer<typeof geoGridCompetitorEntrySchema>;

export const geoGridPinSchema = z.strictObject({
  row: intSchema,
  col: intSchema,
  lat: z.number(),
  lng: z.number(),
  label: z.string(),
  rankPos: nullableInt,
  matchedUrl: nullableString,
  matchedCid: nullableString,
  ownRating: nullableNumber,
  ownReviews: nullableInt,
  top3Competitors: z.array(geoGridCompetitorEntrySchema),
});
export type GeoGridPin = z.infer<typeof geoGridPinSchema>;

/** Where a site ranks on the map around a place, for one query on one day. */
export const geoGridSnapshotSchema = z.strictObject({
  siteUid: z.string(),
  location: siteLocationSchema.nullable(),
  availableDates: z.array(z.string()),
  availableQueries: z.array(z.string()),
  selectedDate: nullableString,
  selectedQuery: nullableString,
  gridSize: gridSizeSchema,
  radiusKm: z.number(),
  centerLat: nullableNumber,
  centerLng: nullableNumber,
  isSabHiddenAddress: z.boolean(),
  pins: z.array(geoGridPinSchema),
  /** Points at which the site is among the first three. */
  top3HitCount: nullableInt,
  top10HitCount: nullableInt,
  totalPins: intSchema,
  avgRank: nullableNumber,
  competitorHistory: z.array(
    z.strictObject({
      name: z.string(),
      isOwnSite: z.boolean(),
      points: z.array(z.strictObject({ date: z.string(), avgRank: nullableNumber, top3Pins: intSchema })),
    }),
  ),
});
export type GeoGridSnapshot = z.infer<typeof geoGridSnapshotSchema>;
