import { z } from 'zod';
import type { ServiceContext } from '../../service-context.ts';
import { askGoogle } from './ask-google.ts';

/** One place of business, as its profile on the map names it. */
export interface ProfileLocation {
  /** "locations/456" */
  name: string;
  websiteUri: string | null;
  placeId: string | null;
}

/** Every figure of a profile that can be asked for by day, as far as it is of use here. */
const DAILY_METRICS = [
  'CALL_CLICKS',
  'BUSINESS_DIRECTION_REQUESTS',
  'WEBSITE_CLICKS',
  'BUSINESS_IMPRESSIONS_DESKTOP_MAPS',
  'BUSINESS_IMPRESSIONS_DESKTOP_SEARCH',
  'BUSINESS_IMPRESSIONS_MOBILE_MAPS',
  'BUSINESS_IMPRESSIONS_MOBILE_SEARCH',
] as const;
export type DailyMetric = (typeof DAILY_METRICS)[number];

export interface DailyFigure {
  metric: DailyMetric;
  day: string;
  /** Null for none, and just so for a day that hasn't been counted yet. */
  value: number | null;
}

export interface SearchTerm {
  term: string;
  /** Null when there were too few for Google to tell. */
  impressions: number | null;
}

/** The profiles that the connected account manages, its own and others'. */
export async function listProfileLocations(service: ServiceContext): Promise<ProfileLocation[]> {
  const found: ProfileLocation[] = [];
  let pageToken: string | undefined;
  do {
    const page = await askGoogle(service, 'businessInformation', {
      path: '/v1/accounts/-/locations',
      query: { readMask: 'name,websiteUri,metadata', pageSize: 100, pageToken },
      form: locationPageForm,
    });
    found.push(
      ...page.locations.map(({ name, websiteUri = null, metadata }) => {
        return { name, websiteUri, placeId: metadata?.placeId ?? null };
      }),
    );
    pageToken = page.nextPageToken;
  } while (pageToken);
  return found;
}

export async function askDailyFigures(
  service: ServiceContext,
  location: string,
  { first, last }: { first: string; last: string },
): Promise<DailyFigure[]> {
  const { multiDailyMetricTimeSeries } = await askGoogle(service, 'businessPerformance', {
    path: `/v1/${location}:fetchMultiDailyMetricsTimeSeries`,
    query: {
      dailyMetrics: DAILY_METRICS,
      ...dateQuery('dailyRange.startDate', first),
      ...dateQuery('dailyRange.endDate', last),
    },
    form: seriesForm,
  });
  return multiDailyMetricTimeSeries.flatMap(({ dailyMetricTimeSeries }) =>
    dailyMetricTimeSeries.flatMap(({ dailyMetric: metric, timeSeries }) =>
      timeSeries.datedValues.map(({ date: day, value = null }) => ({ metric, day, value })),
    ),
  );
}

/** What people searched for when they saw a profile in a month such as "2026-11". */
export async function askSearchTerms(
  service: ServiceContext,
  location: string,
  month: string,
): Promise<SearchTerm[]> {
  const found: SearchTerm[] = [];
  let pageToken: string | undefined;
  do {
    const page = await askGoogle(service, 'businessPerformance', {
      path: `/v1/${location}/searchkeywords/impressions/monthly`,
      query: {
        ...dateQuery('monthlyRange.startMonth', month),
        ...dateQuery('monthlyRange.endMonth', month),
        pageSize: 100,
        pageToken,
      },
      form: termPageForm,
    });
    found.push(
      ...page.searchKeywordsCounts.map(({ searchKeyword: term, insightsValue }) => {
        return { term, impressions: insightsValue?.value ?? null };
      }),
    );
    pageToken = page.nextPageToken;
  } while (pageToken);
  return found;
}

/** Whole numbers come as text. */
const count = z.coerce.number().int().min(0);

const locationPageForm = z.object({
  locations: z
    .array(
      z.object({
        name: z.string().regex(/^locations\/\d+$/),
        websiteUri: z.string().optional(),
        metadata: z.object({ placeId: z.string().optional() }).optional(),
      }),
    )
    .default([]),
  nextPageToken: z.string().optional(),
});

/** A date comes in its parts. */
const dateForm = z
  .object({ year: z.number(), month: z.number(), day: z.number() })
  .transform(({ year, month, day }) => [year, month, day].map((part) => `${part}`.padStart(2, '0')).join('-'))
  .pipe(z.iso.date());

const seriesForm = z.object({
  multiDailyMetricTimeSeries: z
    .array(
      z.object({
        dailyMetricTimeSeries: z
          .array(
            z.object({
              dailyMetric: z.enum(DAILY_METRICS),
              timeSeries: z
                .object({
                  datedValues: z.array(z.object({ date: dateForm, value: count.optional() })).default([]),
                })
                .default({ datedValues: [] }),
            }),
          )
          .default([]),
      }),
    )
    .default([]),
});

const termPageForm = z.object({
  searchKeywordsCounts: z
    .array(
      z.object({
        searchKeyword: z.string(),
        insightsValue: z.object({ value: count.optional() }).optional(),
      }),
    )
    .default([]),
  nextPageToken: z.string().optional(),
});

/** A date in an address is a field for each of its parts. */
function dateQuery(name: string, date: string): Record<string, number> {
  const parts = date.split('-').map(Number);
  return Object.fromEntries(
    (['year', 'month', 'day'] as const)
      .slice(0, parts.length)
      .map((part, at) => [`${name}.${part}`, parts[at]!]),
  );
}
