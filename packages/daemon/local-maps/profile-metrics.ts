/** What people did who found the business's profile on the map. */
export const PROFILE_FIGURES = ['calls', 'directions', 'websiteClicks'] as const;
export type ProfileFigure = (typeof PROFILE_FIGURES)[number];

/** The names under which the profile's figures are stored, a value a day. */
export const METRIC_KEYS: Readonly<Record<ProfileFigure, string>> = {
  calls: 'gbp_calls',
  directions: 'gbp_directions',
  websiteClicks: 'gbp_website_clicks',
};

/** How often the profile was shown for a search term. */
export const KEYWORD_IMPRESSIONS = 'gbp_keyword_impressions';

/**
 * The first of the days that a stored figure is of, in SQL. The figure stands under the last; mostly it is the same day.
 * Older search terms have it by another name.
 */
export const FIRST_DAY = `coalesce(provenance_json ->> 'firstDay', provenance_json ->> 'termsFrom', observed_date)`;
