import {
  col,
  GSC_FILTER_SCOPE,
  GSC_PROPERTY,
  SITE_NAME_LEFT,
  SITE_SLUG_LEFT,
  SITE_UID,
  type ViewNote,
} from './column-note.ts';

/** Search Console figures of every site. */
export const SEARCH_CONSOLE_VIEWS = {
  v_gsc_daily: {
    grain: 'One Search Console total of a site: a day, filter scope and anchor.',
    description:
      "Daily totals from the site's current property alone. Each day has two totals, one for each anchor_kind. Choose one of them, or clicks count twice: the other tools use that of the property, and that by page is of all countries. Search Console data arrives a few days late. Its latest days can still grow, and the other tools leave them out until they are final.",
    columns: {
      site_uid: SITE_UID,
      site_slug: SITE_SLUG_LEFT,
      site_name: SITE_NAME_LEFT,
      property: GSC_PROPERTY,
      date: col('date', "The day, in Search Console's time zone."),
      filter_scope: GSC_FILTER_SCOPE,
      anchor_kind: col('text', '"property" (the whole property\'s total) or "page" (the total by page).'),
      clicks: col('integer', 'Clicks that day; 0 is a measured zero.'),
      impressions: col('integer', 'Impressions that day.'),
      position: col('real', 'Average position; 1 is the top.'),
      fetched_at: col('timestamp', 'When the day was fetched.'),
    },
  },
  v_gsc_segments: {
    grain: "One segment of a site's search queries on a day, in one filter scope.",
    description:
      'Listed queries summed by segment: brand, core local service and the others. Search Console leaves rare queries out.',
    columns: {
      site_uid: SITE_UID,
      site_slug: SITE_SLUG_LEFT,
      property: GSC_PROPERTY,
      date: col('date', 'The day.'),
      filter_scope: GSC_FILTER_SCOPE,
      primary_segment: col(
        'text',
        'The segment; a query not yet classified counts as "general_service_guide".',
      ),
      is_brand: col('boolean', 'The queries name the brand.'),
      query_count: col('integer', 'Distinct queries of the segment that day.'),
      clicks: col('integer', 'Clicks summed over the listed queries.'),
      impressions: col('integer', 'Impressions summed over the listed queries.'),
      avg_position: col('real', 'Average position weighted by impressions.', {
        nullMeans: 'No impressions.',
      }),
    },
  },
  v_gsc_reconciliation: {
    grain: 'One property total of a site: a day and filter scope.',
    description:
      "How much of the property's total its listed queries explain. The rest is unattributed: queries that Search Console withholds, and rows beyond its row limit.",
    columns: {
      site_uid: SITE_UID,
      site_slug: SITE_SLUG_LEFT,
      property: GSC_PROPERTY,
      date: col('date', 'The day.'),
      filter_scope: GSC_FILTER_SCOPE,
      property_clicks: col('integer', "The property's total clicks."),
      property_impressions: col('integer', "The property's total impressions."),
      property_position: col('real', "The property's average position."),
      page_anchor_clicks: col('integer', 'The unfiltered total of clicks by page.', {
        nullMeans: 'The page total was not collected that day.',
      }),
      page_anchor_impressions: col('integer', 'The unfiltered total of impressions by page.', {
        nullMeans: 'The page total was not collected that day.',
      }),
      attributed_clicks: col('integer', 'Clicks of the listed queries.', {
        nullMeans: "The day's queries were not collected.",
      }),
      attributed_impressions: col('integer', 'Impressions of the listed queries.', {
        nullMeans: "The day's queries were not collected.",
      }),
      attributed_query_count: col('integer', 'Queries listed for the day.', {
        nullMeans: "The day's queries were not collected.",
      }),
      queries_truncated: col('boolean', 'The row limit cut the query list short.', {
        nullMeans: "The day's queries were not collected.",
      }),
      unattributed_clicks: col('integer', 'property_clicks less attributed_clicks.', {
        nullMeans: "The day's queries were not collected.",
      }),
      unattributed_impressions: col('integer', 'property_impressions less attributed_impressions.', {
        nullMeans: "The day's queries were not collected.",
      }),
      unattributed_clicks_pct: col(
        'real',
        "The unattributed share of the property's clicks, in percent with 2 decimals.",
        { nullMeans: 'No clicks that day, or the queries were not collected.' },
      ),
    },
  },
} satisfies Record<string, ViewNote>;
