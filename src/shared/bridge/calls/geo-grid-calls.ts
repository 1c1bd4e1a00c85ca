import { z } from 'zod';
import { optionalString } from '#shared/daemon-registry/inputs/building-blocks.ts';
import {
  geoGridCompetitorEntrySchema,
  geoGridPinSchema as servicePinSchema,
  geoGridSnapshotSchema as serviceSnapshotSchema,
} from '#shared/daemon-registry/outputs/geo-grid.ts';
import { paidRunModeSchema } from '#shared/daemon-registry/paid-preview.ts';
import { gridSizeSchema } from '#shared/daemon-registry/primitives.ts';
import { nonEmptyText } from '../building-blocks.ts';
import { call } from '../define.ts';
import { dfsDryRunSchema } from '../records/dfs-dry-run.ts';

/** One point of the grid: where the business ranks there, and who is on top. */
export const geoGridPinSchema = servicePinSchema.strip().extend({
  top3Competitors: z.array(geoGridCompetitorEntrySchema.omit({ cid: true }).strip()),
});
export type GeoGridPin = z.infer<typeof geoGridPinSchema>;

const competitor = serviceSnapshotSchema.shape.competitorHistory.element;

/** Where a site ranks on the map around a place, for one query on one day. */
export const geoGridSnapshotSchema = serviceSnapshotSchema
  .omit({ location: true })
  .strip()
  .extend({
    pins: z.array(geoGridPinSchema),
    competitorHistory: z.array(
      competitor.strip().extend({
        points: z.array(competitor.shape.points.element.strip()),
      }),
    ),
  });
export type GeoGridSnapshot = z.infer<typeof geoGridSnapshotSchema>;

export const geoGridCalls = {
  'geoGrid.snapshot': call(
    "Reads a stored map grid of a site, with its competitors' history.",
    z.strictObject({ siteUid: nonEmptyText, queryText: optionalString, observedDate: optionalString }),
    geoGridSnapshotSchema,
  ),
  'geoGrid.run': call(
    "Prices a map grid of one query around the site's centre.",
    z.strictObject({
      siteUid: nonEmptyText,
      queryText: z.string().min(1).max(200),
      gridSize: gridSizeSchema.default(7),
      radiusKm: z.number().min(1).max(80).default(10),
      mode: paidRunModeSchema.default('queued'),
      dryRun: z.boolean().default(true),
    }),
    dfsDryRunSchema,
  ),
};
