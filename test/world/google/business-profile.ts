import { refusals } from './refusals.ts';

export interface ManagedLocation {
  id: string;
  websiteUri?: string;
  placeId?: string;
  /** By metric and day. A day without a value is told without one. */
  figures?: Record<string, Record<string, number>>;
  /** By month and term; a text is the number that it stayed below. */
  terms?: Record<string, Record<string, number | string>>;
}

const PERFORMANCE = /^\/v1\/locations\/(\d+)(:fetchMultiDailyMetricsTimeSeries|\/searchkeywords\/.+)$/;

export class BusinessProfile {
  /** Add to it, take from it and change it as the test goes on. */
  readonly locations: ManagedLocation[] = [];

  /** Which profiles the account manages. */
  answerInformation(path: string, query: URLSearchParams): Response {
    if (path !== '/v1/accounts/-/locations') return refusals.notFound('Requested entity was not found.');
    if (!query.has('readMask')) return refusals.badRequest('Request contains an invalid argument.');
    const page = pageOf(this.locations, query);
    const locations = page.items.map(({ id, websiteUri, placeId }) => ({
      name: `locations/${id}`,
      ...(websiteUri && { websiteUri }),
      metadata: { ...(placeId && { placeId }), hasVoiceOfMerchant: true },
    }));
    return Response.json({ ...(locations.length > 0 && { locations }), ...page.more });
  }

  /** What was counted of one of them. */
  answerPerformance(path: string, query: URLSearchParams): Response {
    const [, id, what] = PERFORMANCE.exec(path) ?? [];
    const location = this.locations.find((managed) => managed.id === id);
    if (!location) return refusals.notFound('Requested entity was not found.');
    if (what !== ':fetchMultiDailyMetricsTimeSeries') return terms(location, query);
    const day = (name: string) =>
      Temporal.PlainDate.from({
        year: Number(query.get(`dailyRange.${name}.year`)),
        month: Number(query.get(`dailyRange.${name}.month`)),
        day: Number(query.get(`dailyRange.${name}.day`)),
      });
    const first = day('startDate');
    const count = first.until(day('endDate')).days + 1;
    const days = Array.from({ length: count }, (_, at) => first.add({ days: at }));
    const dailyMetricTimeSeries = query.getAll('dailyMetrics').map((dailyMetric) => ({
      dailyMetric,
      timeSeries: {
        datedValues: days.map((date) => {
          const value = location.figures?.[dailyMetric]?.[date.toString()];
          return {
            date: { year: date.year, month: date.month, day: date.day },
            ...(value && { value: String(value) }),
          };
        }),
      },
    }));
    return Response.json({ multiDailyMetricTimeSeries: [{ dailyMetricTimeSeries }] });
  }
}

function terms(location: ManagedLocation, query: URLSearchParams): Response {
  const [year, month] = ['year', 'month'].map((part) => query.get(`monthlyRange.startMonth.${part}`)!);
  const ofMonth = Object.entries(location.terms?.[`${year}-${month!.padStart(2, '0')}`] ?? {});
  const page = pageOf(ofMonth, query);
  const searchKeywordsCounts = page.items.map(([searchKeyword, count]) => ({
    searchKeyword,
    insightsValue: typeof count === 'string' ? { threshold: count } : { value: String(count) },
  }));
  return Response.json({ ...(searchKeywordsCounts.length > 0 && { searchKeywordsCounts }), ...page.more });
}

function pageOf<Item>(all: readonly Item[], query: URLSearchParams) {
  const from = Number(query.get('pageToken') ?? 0);
  const to = from + Math.min(Number(query.get('pageSize') ?? 10), 100);
  return { items: all.slice(from, to), more: to < all.length ? { nextPageToken: String(to) } : {} };
}
