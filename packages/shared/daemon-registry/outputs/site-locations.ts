import { z } from 'zod';
import { flagSchema, nullableNumber, nullableString } from './building-blocks.ts';

/** A place of the business and centre of its map grid, as it is stored. */
export const siteLocationSchema = z.strictObject({
  id: z.string(),
  site_uid: z.string(),
  label: z.string(),
  gbp_cid: nullableString,
  gbp_place_id: nullableString,
  gbp_resource_name: nullableString,
  gbp_utm_campaign: nullableString,
  /** 1 for a business that goes to its customers and hides its own address. */
  is_sab_hidden_address: flagSchema,
  center_lat: nullableNumber,
  center_lng: nullableNumber,
  /** Points along one side of the grid. */
  grid_size: z.number(),
  grid_radius_km: z.number(),
  service_areas_json: z.string(),
  active: flagSchema,
  created_at: z.string(),
});
export type SiteLocation = z.infer<typeof siteLocationSchema>;
