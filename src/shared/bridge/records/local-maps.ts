import { z } from 'zod';
import {
  nullableInt,
  nullableNumber,
  nullableString,
} from '#shared/daemon-registry/outputs/building-blocks.ts';
import { gridSizeSchema, intSchema } from '#shared/daemon-registry/primitives.ts';
import { texts } from '../building-blocks.ts';
import { provenanceSchema } from './provenance.ts';

/** Where a business ranks on the map, and the grid it is checked on. */
export const localMapsSchema = z.object({
  siteUid: z.string(),
  hasGbp: z.boolean(),
  hasLocalGrid: z.boolean(),
  /** The business goes to its customers and hides its own address. */
  isSabHiddenAddress: z.boolean(),
  targets: z.array(
    z.object({
      id: intSchema,
      queryText: z.string(),
      kind: z.string(),
      /** Null stands for the site's own place. */
      locationLabel: nullableString,
      locationCoordinate: nullableString,
      latestRankPos: nullableInt,
      latestObservedDate: nullableString,
      ownRating: nullableNumber,
      ownReviews: nullableInt,
      top3Competitors: z.array(
        z.object({
          name: nullableString,
          rank: nullableInt,
          rating: nullableNumber,
          reviews: nullableInt,
        }),
      ),
      provenance: provenanceSchema.exactOptional(),
    }),
  ),
  /** A price comes only from a dry run, so it is null here. */
  gridCostPreview: z
    .object({
      grid5x5QueuedMicros: intSchema,
      grid5x5LiveMicros: intSchema,
      grid7x7QueuedMicros: intSchema,
      grid7x7LiveMicros: intSchema,
    })
    .nullable(),
  /** The first active place that has coordinates. */
  gridCenter: z
    .object({
      label: z.string(),
      lat: z.number(),
      lng: z.number(),
      radiusKm: z.number(),
      gridSize: gridSizeSchema,
    })
    .nullable(),
  mapsQueries: texts,
});
export type LocalMaps = z.infer<typeof localMapsSchema>;
