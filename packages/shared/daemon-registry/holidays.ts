import { z } from 'zod';
import { HOLIDAY_REGIONS } from '../holiday-regions.ts';
import { optionalBoolean } from './inputs/building-blocks.ts';
import { nullableString } from './outputs/building-blocks.ts';
import { intSchema, nonNegativeIntSchema } from './primitives.ts';

/** Public holidays: the built-in data, and the years the owner adds for a region that the data lacks. */

export const holidayRegionSchema = z.enum(HOLIDAY_REGIONS);
const holidayOriginSchema = z.enum(['bundled', 'owner']);

export const timelineHolidaySchema = z.object({
  date: z.string(),
  name: z.string(),
  scope: z.enum(['national', 'state']),
  origin: holidayOriginSchema,
});
export type TimelineHoliday = z.infer<typeof timelineHolidaySchema>;

export const ownHolidayDateSchema = z.object({ date: z.string(), name: z.string() });
export type OwnHolidayDate = z.infer<typeof ownHolidayDateSchema>;

export const ownHolidaySourceSchema = z.object({
  id: z.string(),
  region: holidayRegionSchema,
  year: intSchema,
  addedAt: z.string(),
  addedOn: z.string(),
  note: nullableString,
  holidayCount: nonNegativeIntSchema,
});
export type OwnHolidaySource = z.infer<typeof ownHolidaySourceSchema>;

export const ownHolidayYearSchema = z.object({
  region: holidayRegionSchema,
  year: intSchema,
  addedAt: z.string(),
  addedOn: z.string(),
  note: nullableString,
  holidays: z.array(ownHolidayDateSchema),
  /** The built-in data covers that year by now. */
  supersededByBundled: z.boolean(),
});
export type OwnHolidayYear = z.infer<typeof ownHolidayYearSchema>;

const dataSourceSchema = z.object({
  dataset: z.string(),
  publisher: z.string(),
  licence: z.string(),
  licenceUrl: z.string(),
  sourceUrl: z.string(),
  retrieved: z.string(),
  attribution: z.string(),
});

/** How far the holiday data reaches for a site's region, and where it came from. */
export const holidayCoverageSchema = z.object({
  /** Null for national holidays only. */
  region: holidayRegionSchema.nullable(),
  dataFrom: z.string(),
  dataThrough: z.string(),
  coversWindow: z.boolean(),
  source: dataSourceSchema,
  spans: z.array(
    z.object({
      from: z.string(),
      through: z.string(),
      sources: z.array(z.string()),
      origin: holidayOriginSchema,
    }),
  ),
  missing: z.array(z.object({ from: z.string(), through: z.string() })),
  sources: z.array(z.object({ id: z.string(), ...dataSourceSchema.shape, sha256: z.string() })),
  ownSources: z.array(ownHolidaySourceSchema),
});
export type HolidayCoverage = z.infer<typeof holidayCoverageSchema>;

export const holidayListSchema = z.object({
  siteUid: nullableString,
  from: z.string(),
  to: z.string(),
  holidays: z.array(timelineHolidaySchema),
  coverage: holidayCoverageSchema,
  ownYears: z.array(ownHolidayYearSchema),
});
export type HolidayList = z.infer<typeof holidayListSchema>;

export const addHolidaysInputSchema = z.strictObject({
  region: holidayRegionSchema,
  year: intSchema,
  /** One "date,name" line for each holiday. */
  csv: z.string().max(20_000),
  sourceNote: z.string().max(2_000).nullable().exactOptional(),
  /** Say what would be saved, and save nothing. */
  dryRun: optionalBoolean,
});

export const addHolidaysResultSchema = z.object({
  region: holidayRegionSchema,
  year: intSchema,
  dryRun: z.boolean(),
  saved: z.boolean(),
  holidays: z.array(ownHolidayDateSchema),
  sourceNote: nullableString,
  /** The earlier list for that region and year. */
  replaces: z.object({ count: nonNegativeIntSchema, addedAt: z.string() }).nullable(),
  addedAt: nullableString,
});
export type AddHolidaysResult = z.infer<typeof addHolidaysResultSchema>;
