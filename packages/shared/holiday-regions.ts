/** The Australian states and territories, each with public holidays of its own. */
export const HOLIDAY_REGIONS = ['ACT', 'NSW', 'NT', 'QLD', 'SA', 'TAS', 'VIC', 'WA'] as const;

export type HolidayRegion = (typeof HOLIDAY_REGIONS)[number];

export const HOLIDAY_REGION_LABELS: Readonly<Record<HolidayRegion, string>> = {
  ACT: 'Australian Capital Territory',
  NSW: 'New South Wales',
  NT: 'Northern Territory',
  QLD: 'Queensland',
  SA: 'South Australia',
  TAS: 'Tasmania',
  VIC: 'Victoria',
  WA: 'Western Australia',
};

/** Who issues each official list, for an owner who has to look dates up. */
export const HOLIDAY_LIST_PUBLISHERS: Readonly<Record<HolidayRegion, string>> = {
  ACT: 'the ACT Government',
  NSW: 'the NSW Government',
  NT: 'the Northern Territory Government',
  QLD: 'the Queensland Government',
  SA: 'SafeWork SA',
  TAS: 'WorkSafe Tasmania',
  VIC: 'the Victorian Government (Department of Government Services)',
  WA: 'the Western Australian Government',
};

export function isHolidayRegion(value: unknown): value is HolidayRegion {
  return HOLIDAY_REGIONS.some((region) => region === value);
}
