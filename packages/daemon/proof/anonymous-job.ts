import { decodeHTML } from 'entities';
import { writtenDay } from '#shared/written-day.ts';
import type { IsHarmless } from './harmless-words.ts';
import type { JobColumns, JobPart } from './job-history-columns.ts';
import { suburbIn, suburbOf, withoutPersonalDetails } from './personal-details.ts';
import { REMOVED, workDone } from './work-done.ts';

/** A job as it may be kept: nothing in it tells whose it was. */
export interface AnonymousJob {
  locality: string;
  postcode: string;
  serviceSlug: string;
  jobDate: string;
  summary: string;
}

/** How the rows of an export are read. */
export interface RowReading {
  columns: JobColumns;
  isMonthFirst: boolean;
  isHarmless: IsHarmless;
}

const FINISHED =
  /\b(?:invoiced|paid|unpaid|overdue|awaiting payment|closed|archived|resolved)\b|(?<!\b(?:not|not yet|to be) )\b(?:complete|completed|finished|done)\b/i;
/** Some programs keep what was typed as the markup of a page. */
const TAG = /<\/?[a-z][^<>]*>/gi;
const MAX_SUMMARY_LENGTH = 1_000;

/** One row of an export as a job, or why it is none; either way how many personal details stood in it. */
export function anonymousJob(
  { columns, isMonthFirst, isHarmless }: RowReading,
  values: readonly string[],
): { job: AnonymousJob | string; removed: number } {
  const filled = (part: JobPart) => columns[part].flatMap((column) => values[column] || []);
  /** From the best column that has something of the kind. */
  const read = <T>(part: JobPart, as: (text: string) => T | null): T | null => {
    for (const text of filled(part)) {
      const found = as(text);
      if (found !== null) return found;
    }
    return null;
  };
  const wordsOf = (part: JobPart) => read(part, (text) => (/\p{L}{2}/u.test(text) ? text : null)) ?? '';

  const customers = filled('customer');
  const clean = (part: JobPart) =>
    withoutPersonalDetails(decodeHTML(wordsOf(part).replaceAll(TAG, '\n')), customers);
  const description = clean('description');
  const address = wordsOf('address') || wordsOf('place');
  const isShortName = shortNamesOf(customers);
  const workIn = (text: string) =>
    workDone(withoutHouse(text, address), (word) => isHarmless(word) && !isShortName(word));

  const jobOf = (): AnonymousJob | string => {
    const status = wordsOf('status');
    const isOpen = filled('isDone').some((text) => /^(?:no?|false)$/i.test(text));
    if (isOpen || (status !== '' && !FINISHED.test(status))) return 'not finished';
    const place = read('suburb', suburbIn) ?? read('address', suburbOf) ?? read('place', suburbIn);
    if (!place) return 'no suburb';
    const jobDate = read('date', (text) => writtenDay(text, isMonthFirst));
    if (!jobDate) return 'no date';
    const summary = workIn(description.text).slice(0, MAX_SUMMARY_LENGTH);
    if (summary === '') return 'no description of the work';
    // Spreadsheets drop the 0 of Darwin's.
    const postcode = read('postcode', (text) => /^\d{3,4}$/.exec(text)?.[0].padStart(4, '0') ?? null);
    return {
      locality: place.locality,
      postcode: postcode ?? place.postcode,
      serviceSlug: slug(workIn(clean('service').text)),
      jobDate,
      summary,
    };
  };
  return { job: jobOf(), removed: filled('personal').length + description.removed };
}

export function slug(service: string): string {
  return service
    .toLowerCase()
    .replaceAll(/[^a-z\d]+/g, '-')
    .replaceAll(/^-|-$/g, '');
}

/** Next to its number, the job's own street is recognised without "St" as well. */
function withoutHouse(text: string, address: string): string {
  const [house] = /\d+[a-z]?\s+\p{L}{3,}/iu.exec(address) ?? [];
  return house ? text.replaceAll(new RegExp(RegExp.escape(house), 'gi'), REMOVED) : text;
}

/** "Deb" is short for Deborah, and a word as well. */
function shortNamesOf(customers: readonly string[]): (word: string) => boolean {
  const names = customers.flatMap((customer) => customer.toLowerCase().match(/\p{L}{4,}/gu) ?? []);
  return (word) => {
    const short = word.toLowerCase();
    return short.length > 2 && names.some((name) => name !== short && name.startsWith(short));
  };
}
