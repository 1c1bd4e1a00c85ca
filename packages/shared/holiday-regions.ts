/** The Australian states and territories, each with public holidays of its own. */
export const HOLIDAY_REGIONS = ['ACT', 'NSW', 'NT', 'QLD', 'SA', 'TAS', 'VIC', 'WA'] as const;

export type HolidayRegion = (typeof HOLIDAY_REGIONS)[number];
