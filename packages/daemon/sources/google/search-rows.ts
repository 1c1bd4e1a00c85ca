import { z } from 'zod';
import { readForm } from '#shared/read-form.ts';
import { GOOGLE_APIS } from './google-apis.ts';
import { answerOfOtherForm } from './google-problems.ts';

/** Google shows no more of one day, however much there was. */
export const MOST_ROWS = 50_000;

/** Search Console's rows as they came. Reading them takes too long for the service's main thread. */
export interface UnreadRows {
  answers: Uint8Array[];
  rowCount: number;
}

export interface SearchRow {
  /** One for each dimension that was asked for, in that order. */
  keys: string[];
  clicks: number;
  impressions: number;
  position: number;
}

/** Google leaves out the rows when there are none. */
const answerForm = z.object({ rows: z.custom<unknown[]>(Array.isArray).default([]) });

/** A quote inside a text is escaped, so that no text can look like this. */
const START_OF_ROW = '"keys":';

/** How many rows an answer holds, without reading them. */
export function countRows(answer: Buffer): number {
  let count = 0;
  for (let at = answer.indexOf(START_OF_ROW); at >= 0; at = answer.indexOf(START_OF_ROW, at + 1)) count += 1;
  return count;
}

export function* readRows({ answers }: UnreadRows): Generator<SearchRow> {
  for (const answer of answers) yield* readAnswer(answer);
}

export function readAnswer({ buffer, byteOffset, byteLength }: Uint8Array): IteratorObject<SearchRow> {
  const read = readForm(answerForm, Buffer.from(buffer, byteOffset, byteLength).toString());
  if (read === null) throw answerOfOtherForm(GOOGLE_APIS.searchConsole);
  return read.rows.values().map(readRow);
}

/**
 * Google leaves out what is 0. This is checked by hand, since a history has rows by the million, and of each a schema
 * would make a dozen objects to clear away.
 */
function readRow(row: unknown): SearchRow {
  const { keys = [], clicks = 0, impressions = 0, position = 0 } = Object(row) as Partial<SearchRow>;
  const isSound =
    typeof row === 'object' &&
    row !== null &&
    Array.isArray(keys) &&
    keys.every((key) => typeof key === 'string') &&
    isFigure(clicks) &&
    isFigure(impressions) &&
    isFigure(position);
  if (!isSound) throw answerOfOtherForm(GOOGLE_APIS.searchConsole);
  return { keys, clicks, impressions, position };
}

/** A larger one could be stored, and then never be read again. */
function isFigure(value: unknown): boolean {
  return typeof value === 'number' && value >= 0 && value <= Number.MAX_SAFE_INTEGER;
}
