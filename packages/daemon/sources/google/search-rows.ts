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

/** Google leaves out what is 0, and the rows when there are none. */
const answerForm = z.object({ rows: z.array(z.unknown()).default([]) });
const rowForm = z.object({
  keys: z.array(z.string()).default([]),
  clicks: z.number().default(0),
  impressions: z.number().default(0),
  position: z.number().default(0),
});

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

/** Each row is checked as it is taken: copies of all of them at once would take several times the answer's memory. */
export function readAnswer({ buffer, byteOffset, byteLength }: Uint8Array): IteratorObject<SearchRow> {
  const read = readForm(answerForm, Buffer.from(buffer, byteOffset, byteLength).toString());
  if (read === null) throw answerOfOtherForm(GOOGLE_APIS.searchConsole);
  return read.rows.values().map((row) => {
    const { data } = rowForm.safeParse(row);
    if (!data) throw answerOfOtherForm(GOOGLE_APIS.searchConsole);
    return data;
  });
}
