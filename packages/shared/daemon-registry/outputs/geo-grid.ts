import { z } from 'zod';
import { gridSizeSchema } from '../primitives.ts';
import { nullableNumber, nullableString } from './building-blocks.ts';
import { siteLocationSchema } from './site-locations.ts';

/** One of the three listings on top at a point of the grid. */
export const geoGridCompetitorEntrySchema = z.strictObject({
  position: nullableNumber,
  title: nullableString,
  rating: nullableNumber,
  reviews: nullableNumber,
  domain: nullableString,
  cid: nullableString.exactOptional(),
});
export type GeoGridCompetitorEntry = z.infer<typeof geoGridCompetitorEntrySchema>;

export const geoGridPinSchema = z.strictObject({
  row: z.number(),
  col: z.number(),
  lat: z.number(),
  lng: z.number(),
  label: z.string(),
  rankPos: nullableNumber,
  matchedUrl: nullableString,
  matchedCid: nullableString,
  ownRating: nullableNumber,
  ownReviews: nullableNumber,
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
  top3HitCount: nullableNumber,
  top10HitCount: nullableNumber,
  totalPins: z.number(),
  avgRank: nullableNumber,
  competitorHistory: z.array(
    z.strictObject({
      name: z.string(),
      isOwnSite: z.boolean(),
      points: z.array(z.strictObject({ date: z.string(), avgRank: nullableNumber, top3Pins: z.number() })),
    }),
  ),
});
export type GeoGridSnapshot = z.infer<typeof geoGridSnapshotSchema>;
