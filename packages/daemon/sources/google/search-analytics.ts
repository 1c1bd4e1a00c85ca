import { z } from 'zod';
import { addDays } from '#shared/calendar-day.ts';
import { pacificDateOf } from '#shared/pacific-date.ts';
import { Slots } from '../../jobs/slots.ts';
import type { ServiceContext } from '../../service-context.ts';
import { askGoogle, askGoogleUnread } from './ask-google.ts';
import { countRows, MOST_ROWS, readRows, type UnreadRows } from './search-rows.ts';

export interface SearchQuery {
  property: string;
  startDate: string;
  endDate: string;
  dimensions: readonly ('date' | 'query' | 'page')[];
  /** Three letters. Searches from everywhere when left out. */
  country?: string | undefined;
  /** By page, one search counts for every page of the site that it showed. Rows by page are always counted so. */
  aggregationType?: 'byProperty' | 'byPage';
}

const ROWS_PER_ANSWER = 25_000;
const TIMEOUT_MS = 60_000;

/** An answer takes a quarter of a second or more, so this stays below the 20 requests a second that Google allows. */
const requests = new Slots(4);

/** Reads the final figures of web searches to their end, or as far as Google shows them. */
export async function askSearchAnalytics(
  service: ServiceContext,
  query: SearchQuery,
  signal: AbortSignal,
): Promise<UnreadRows> {
  const { property, country, ...asked } = query;
  const answers: Buffer[] = [];
  let rowCount = 0;
  // An answer that isn't full may still be followed by another, so only an empty one is the end.
  while (rowCount < MOST_ROWS) {
    const answer = await requests.take(async () => {
      signal.throwIfAborted();
      return askGoogleUnread(service, 'searchConsole', {
        path: pathOf(property),
        body: {
          ...asked,
          type: 'web',
          dataState: 'final',
          ...(country && { dimensionFilterGroups: [{ filters: [onlyFrom(country)] }] }),
          rowLimit: ROWS_PER_ANSWER,
          startRow: rowCount,
        },
        timeoutMs: TIMEOUT_MS,
        signal,
      });
    });
    const rows = countRows(answer);
    if (rows === 0) {
      // Only an answer of Google's says that there are none.
      readRows({ answers: [answer], rowCount: 0 });
      break;
    }
    answers.push(answer);
    rowCount += rows;
  }
  return { answers, rowCount };
}

/** The latest day, as Google counts days, whose figures won't change any more. */
export async function latestFinalDay(
  service: ServiceContext,
  property: string,
  signal: AbortSignal,
): Promise<string> {
  const today = pacificDateOf(new Date());
  const { metadata } = await askGoogle(service, 'searchConsole', {
    path: pathOf(property),
    body: { startDate: addDays(today, -10), endDate: today, dimensions: ['date'], dataState: 'all' },
    form: z.object({
      metadata: z
        .object({
          firstIncompleteDate: z.iso.date().optional(),
          first_incomplete_date: z.iso.date().optional(),
        })
        .default({}),
    }),
    signal,
  });
  const firstUnfinished = metadata.firstIncompleteDate ?? metadata.first_incomplete_date;
  // Where there are no recent searches Google says nothing, and it has always finished a day after three.
  return firstUnfinished ? addDays(firstUnfinished, -1) : addDays(today, -3);
}

function pathOf(property: string): string {
  return `/webmasters/v3/sites/${encodeURIComponent(asGoogleSpells(property))}/searchAnalytics/query`;
}

/** Google knows a property by one spelling only, while an owner may have typed it in capitals or without its last "/". */
function asGoogleSpells(property: string): string {
  if (/^sc-domain:/i.test(property)) return property.toLowerCase();
  const address = property.endsWith('/') ? property : `${property}/`;
  return address.replace(/^[^/]+:\/\/[^/]+/, (origin) => origin.toLowerCase());
}

function onlyFrom(country: string) {
  return { dimension: 'country', operator: 'equals', expression: country };
}
