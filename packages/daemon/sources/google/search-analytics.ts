import { z } from 'zod';
import { addDays } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { Slots } from '../../jobs/slots.ts';
import type { ServiceContext } from '../../service-context.ts';
import { askGoogle, askGoogleUnread } from './ask-google.ts';
import {
  countRows,
  MOST_ROWS,
  readAnswer,
  readRows,
  type SearchRow,
  type UnreadRows,
} from './search-rows.ts';

export interface SearchQuery {
  property: string;
  startDate: string;
  endDate: string;
  dimensions: readonly ('date' | 'query' | 'page')[];
  /** Three letters. Searches from everywhere when left out. */
  country?: string | undefined;
  /** Counted by page, one search counts for every page of the site that it showed. Rows by page always are. */
  aggregationType?: 'byProperty' | 'byPage';
}

/** What the rows have to add up to where Google withholds none. */
export type SearchTotal = Pick<SearchRow, 'clicks' | 'impressions'>;

/** The newest days of a property, as Google shows them before they are final. */
export interface RecentDays {
  /** The first one that may still change. Null where Google names none, as without recent searches. */
  firstUnfinished: string | null;
  withSearches: Set<string>;
}

const ROWS_PER_ANSWER = 25_000;
const TIMEOUT_MS = 60_000;
/** So few are added up in no time. With more of them, another request is the cheaper way to find the end. */
const QUICKLY_READ = 1_000;
/** Google is seldom later than this. */
const RECENT_DAYS = 14;

/** Some at once, since an answer takes a quarter of a second or more. */
const requests = new Slots(4);

/**
 * Reads the final figures of web searches to their end, or as far as Google shows them. An answer that isn't full may
 * still be followed by another, so an empty one is the end, unless the rows add up to the given total before.
 */
export async function askSearchAnalytics(
  service: ServiceContext,
  query: SearchQuery,
  signal: AbortSignal,
  total?: SearchTotal,
): Promise<UnreadRows> {
  const found: UnreadRows = { answers: [], rowCount: 0 };
  while (found.rowCount < MOST_ROWS) {
    const answer = await askForRows(service, query, found.rowCount, signal);
    const rows = countRows(answer);
    if (rows === 0) {
      // Only an answer of Google's says that there are none.
      readAnswer(answer);
      break;
    }
    found.answers.push(answer);
    found.rowCount += rows;
    if (total && found.rowCount <= QUICKLY_READ && addsUpTo(total, readRows(found))) break;
  }
  return found;
}

/** Reads what a property had on each of some days. They are far too few to need a second answer. */
export async function askDailyTotals(
  service: ServiceContext,
  query: Omit<SearchQuery, 'dimensions'>,
  signal: AbortSignal,
): Promise<SearchRow[]> {
  const answer = await askForRows(service, { ...query, dimensions: ['date'] }, 0, signal);
  return readAnswer(answer).toArray();
}

export async function recentDays(
  service: ServiceContext,
  property: string,
  signal: AbortSignal,
): Promise<RecentDays> {
  const today = pacificDateOf(new Date());
  await service.googleAccess.searches.next(service.clock, signal);
  const { rows, metadata } = await askGoogle(service, 'searchConsole', {
    path: pathOf(property),
    body: { startDate: addDays(today, -RECENT_DAYS), endDate: today, dimensions: ['date'], dataState: 'all' },
    form: recentForm,
    signal,
  });
  return {
    firstUnfinished: metadata.firstIncompleteDate ?? metadata.first_incomplete_date ?? null,
    withSearches: new Set(rows.map(({ keys: [date] }) => date)),
  };
}

const recentForm = z.object({
  rows: z.array(z.object({ keys: z.tuple([z.iso.date()]) })).default([]),
  metadata: z
    .object({
      firstIncompleteDate: z.iso.date().optional(),
      first_incomplete_date: z.iso.date().optional(),
    })
    .default({}),
});

function askForRows(
  service: ServiceContext,
  { property, country, ...asked }: SearchQuery,
  startRow: number,
  signal: AbortSignal,
): Promise<Buffer> {
  return requests.take(async () => {
    await service.googleAccess.searches.next(service.clock, signal);
    return askGoogleUnread(service, 'searchConsole', {
      path: pathOf(property),
      body: {
        ...asked,
        type: 'web',
        dataState: 'final',
        ...(country && { dimensionFilterGroups: [{ filters: [onlyFrom(country)] }] }),
        rowLimit: ROWS_PER_ANSWER,
        startRow,
      },
      timeoutMs: TIMEOUT_MS,
      signal,
    });
  });
}

function addsUpTo(total: SearchTotal, rows: Iterable<SearchRow>): boolean {
  const sum = { clicks: 0, impressions: 0 };
  for (const { clicks, impressions } of rows) {
    sum.clicks += clicks;
    sum.impressions += impressions;
  }
  return sum.clicks === total.clicks && sum.impressions === total.impressions;
}

function pathOf(property: string): string {
  return `/webmasters/v3/sites/${encodeURIComponent(asGoogleSpells(property))}/searchAnalytics/query`;
}

/** Google knows a property by one spelling only, while an owner may have typed it in capitals or without its last "/". */
export function asGoogleSpells(property: string): string {
  if (/^sc-domain:/i.test(property)) return property.toLowerCase();
  const address = property.endsWith('/') ? property : `${property}/`;
  return address.replace(/^[^/]+:\/\/[^/]+/, (origin) => origin.toLowerCase());
}

function onlyFrom(country: string) {
  return { dimension: 'country', operator: 'equals', expression: country };
}
