import { DAY_MS } from '#shared/durations.ts';
import { sum, sumOf } from '#shared/sum.ts';
import { refusals } from './refusals.ts';

/** Visits of one kind on one day. */
export interface Visits {
  /** The property's day, by its own time zone. */
  date: string;
  channel?: string;
  source?: string;
  medium?: string;
  campaign?: string;
  landingPage?: string;
  hostName?: string;
  sessions: number;
  engagedSessions: number;
  /** How often each key event came. */
  keyEvents?: Record<string, number>;
}

export interface AnalyticsProperty {
  propertyId: string;
  displayName?: string;
  accountName?: string;
  timeZone?: string;
  /** The address of its web stream. */
  defaultUri?: string;
  visits?: Visits[];
  /** What a report says of itself beside its rows, such as `{ subjectToThresholding: true }`. */
  metadata?: object;
}

interface Report {
  dateRanges?: { startDate: string; endDate: string }[];
  dimensions?: { name: string }[];
  metrics?: { name: string }[];
  dimensionFilter?: Expression;
  orderBys?: { desc?: boolean; metric?: { metricName: string }; dimension?: { dimensionName: string } }[];
  limit?: string | number;
  offset?: string | number;
  returnPropertyQuota?: boolean;
}

interface Expression {
  filter?: {
    fieldName: string;
    stringFilter?: { matchType?: string; value: string; caseSensitive?: boolean };
    inListFilter?: { values: string[]; caseSensitive?: boolean };
  };
  andGroup?: { expressions: Expression[] };
  orGroup?: { expressions: Expression[] };
  notExpression?: Expression;
}

const DIMENSIONS: Record<string, (visits: Visits) => string> = {
  date: ({ date }) => date.replaceAll('-', ''),
  sessionDefaultChannelGroup: ({ channel = 'Organic Search' }) => channel,
  sessionSource: ({ source = 'google' }) => source,
  sessionMedium: ({ medium = 'organic' }) => medium,
  sessionCampaignName: ({ campaign = '(not set)' }) => campaign,
  landingPage: ({ landingPage = '/' }) => landingPage.split('?')[0]!,
  landingPagePlusQueryString: ({ landingPage = '/' }) => landingPage,
  hostName: ({ hostName = '(not set)' }) => hostName,
};

const METRICS: Record<string, (visits: Visits) => number> = {
  sessions: ({ sessions }) => sessions,
  engagedSessions: ({ engagedSessions }) => engagedSessions,
  keyEvents: ({ keyEvents = {} }) => sum(Object.values(keyEvents)),
};

export class Analytics {
  /** Add to it, take from it and change it as the test goes on. */
  readonly properties: AnalyticsProperty[] = [];

  /** The Admin API: which properties there are. */
  answerAdmin(path: string, query: URLSearchParams): Response {
    if (path === '/v1beta/accountSummaries') return this.#accountSummaries(query);
    const [, id, part] = /^\/v1beta\/properties\/(\d+)(?:\/(\w+))?$/.exec(path) ?? [];
    const property = this.properties.find(({ propertyId }) => propertyId === id);
    if (!property) return refusals.analyticsNoAccess();
    const { defaultUri, displayName, timeZone = 'Australia/Sydney', visits = [] } = property;
    const name = `properties/${id}`;
    if (part === 'dataStreams') {
      const stream = {
        name: `${name}/dataStreams/1`,
        type: 'WEB_DATA_STREAM',
        webStreamData: { defaultUri },
      };
      return Response.json({ ...(defaultUri && { dataStreams: [stream] }) });
    }
    if (part === 'keyEvents') {
      const events = new Set(visits.flatMap(({ keyEvents = {} }) => Object.keys(keyEvents)));
      const keyEvents = [...events].map((eventName) => ({
        name: `${name}/keyEvents/${eventName}`,
        eventName,
      }));
      return Response.json(keyEvents.length > 0 ? { keyEvents } : {});
    }
    return Response.json({ name, displayName, timeZone, currencyCode: 'AUD' });
  }

  /** The Data API: reports of a property's figures. */
  answerData(path: string, body: unknown): Response {
    if (/^\/v1beta\/properties\/\d+\/metadata$/.test(path)) {
      const named = (names: object) => Object.keys(names).map((apiName) => ({ apiName }));
      return Response.json({ dimensions: named(DIMENSIONS), metrics: named(METRICS) });
    }
    const id = /^\/v1beta\/properties\/(\d+):runReport$/.exec(path)?.[1];
    const property = this.properties.find(({ propertyId }) => propertyId === id);
    return property ? report(property, body as Report) : refusals.analyticsNoAccess();
  }

  #accountSummaries(query: URLSearchParams): Response {
    const accounts = [...Map.groupBy(this.properties, ({ accountName = 'Northside' }) => accountName)];
    const from = Number(query.get('pageToken') ?? 0);
    const to = from + Math.min(Number(query.get('pageSize') ?? 50), 200);
    const accountSummaries = accounts.slice(from, to).map(([displayName, properties], index) => ({
      account: `accounts/${from + index + 1}`,
      displayName,
      propertySummaries: properties.map(({ propertyId, displayName = propertyId }) => ({
        property: `properties/${propertyId}`,
        displayName,
        propertyType: 'PROPERTY_TYPE_ORDINARY',
      })),
    }));
    return Response.json({
      ...(accountSummaries.length > 0 && { accountSummaries }),
      ...(to < accounts.length && { nextPageToken: String(to) }),
    });
  }
}

function report(property: AnalyticsProperty, asked: Report): Response {
  const { visits = [], timeZone = 'Australia/Sydney' } = property;
  const dimensions = (asked.dimensions ?? []).map(({ name }) => name);
  const metrics = (asked.metrics ?? []).map(({ name }) => name);
  const unknown =
    dimensions.find((name) => !Object.hasOwn(DIMENSIONS, name)) ??
    metrics.find((name) => !name.startsWith('keyEvents:') && !Object.hasOwn(METRICS, name));
  if (unknown) return refusals.badRequest(`Field ${unknown} is not a valid dimension or metric.`);

  const ranges = (asked.dateRanges ?? []).map(
    ({ startDate, endDate }) => [dayOf(startDate, timeZone), dayOf(endDate, timeZone)] as const,
  );
  const { fieldName, inListFilter } = asked.dimensionFilter?.filter ?? {};
  const counted = visits
    .filter(({ date }) => ranges.some(([start, end]) => date >= start && date <= end))
    .flatMap((each) => {
      if (fieldName === 'eventName') return [withEvents(each, inListFilter!.values)];
      return fits(each, asked.dimensionFilter) ? [each] : [];
    });
  const groups = Map.groupBy(counted, (each) =>
    JSON.stringify(dimensions.map((name) => DIMENSIONS[name]!(each))),
  );
  const rows = [...groups]
    .map(([keys, group]) => ({
      keys: JSON.parse(keys) as string[],
      figures: metrics.map((name) => sumOf(group, (each) => measure(each, name))),
    }))
    .filter(({ figures }) => figures.some((figure) => figure !== 0));
  for (const { desc, metric, dimension } of (
    asked.orderBys ?? [{ desc: true, metric: { metricName: metrics[0]! } }]
  ).toReversed()) {
    const sign = desc ? -1 : 1;
    const figure = metrics.indexOf(metric?.metricName ?? '');
    const key = dimensions.indexOf(dimension?.dimensionName ?? '');
    rows.sort(
      (a, b) =>
        sign *
        (figure >= 0 ? a.figures[figure]! - b.figures[figure]! : a.keys[key]!.localeCompare(b.keys[key]!)),
    );
  }

  const offset = Number(asked.offset ?? 0);
  const page = rows.slice(offset, offset + Number(asked.limit ?? 10_000));
  const values = (list: (string | number)[]) => list.map((value) => ({ value: String(value) }));
  return Response.json({
    ...(dimensions.length > 0 && { dimensionHeaders: dimensions.map((name) => ({ name })) }),
    metricHeaders: metrics.map((name) => ({
      name,
      type: name.startsWith('keyEvents') ? 'TYPE_FLOAT' : 'TYPE_INTEGER',
    })),
    ...(page.length > 0 && {
      rows: page.map(({ keys, figures }) => ({
        ...(keys.length > 0 && { dimensionValues: values(keys) }),
        metricValues: values(figures),
      })),
    }),
    ...(rows.length > 0 && { rowCount: rows.length }),
    metadata: { currencyCode: 'AUD', timeZone, ...property.metadata },
    ...(asked.returnPropertyQuota && {
      propertyQuota: { tokensPerDay: { consumed: 2, remaining: 199_998 } },
    }),
    kind: 'analyticsData#runReport',
  });
}

/** Asked for events by name, Google counts no others. */
function withEvents(visits: Visits, names: string[]): Visits {
  const named = Object.entries(visits.keyEvents ?? {}).filter(([name]) => names.includes(name));
  return { ...visits, keyEvents: Object.fromEntries(named) };
}

function measure(visits: Visits, metric: string): number {
  const event = metric.split(':')[1];
  return event ? (visits.keyEvents?.[event] ?? 0) : METRICS[metric]!(visits);
}

/** A day, which may be written as seen from today. */
function dayOf(text: string, timeZone: string): string {
  const daysAgo = { today: 0, yesterday: 1 }[text] ?? /^(\d+)daysAgo$/.exec(text)?.[1];
  if (daysAgo === undefined) return text;
  return new Date(Date.now() - Number(daysAgo) * DAY_MS).toLocaleDateString('sv', { timeZone });
}

function fits(visits: Visits, expression: Expression | undefined): boolean {
  if (!expression) return true;
  const { filter, andGroup, orGroup, notExpression } = expression;
  if (andGroup) return andGroup.expressions.every((each) => fits(visits, each));
  if (orGroup) return orGroup.expressions.some((each) => fits(visits, each));
  if (notExpression) return !fits(visits, notExpression);
  const { fieldName, stringFilter, inListFilter } = filter!;
  const isExact = stringFilter?.caseSensitive ?? inListFilter?.caseSensitive ?? false;
  const plain = (text: string) => (isExact ? text : text.toLowerCase());
  const value = plain(DIMENSIONS[fieldName]!(visits));
  if (inListFilter) return inListFilter.values.map(plain).includes(value);
  const sought = plain(stringFilter!.value);
  switch (stringFilter!.matchType ?? 'EXACT') {
    case 'EXACT':
      return value === sought;
    case 'BEGINS_WITH':
      return value.startsWith(sought);
    case 'ENDS_WITH':
      return value.endsWith(sought);
    case 'CONTAINS':
      return value.includes(sought);
    case 'FULL_REGEXP':
      return new RegExp(`^(?:${sought})$`).test(value);
    default:
      return new RegExp(sought).test(value);
  }
}
