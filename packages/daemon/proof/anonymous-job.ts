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
const MAX_SUMMARY_LENGTH = 1_000;

interface ReadRow {
  /** A reason where the row makes none. */
  job: AnonymousJob | string;
  /** How many personal details stood in the row. */
  removed: number;
  /** What earlier imports, which kept more than the work done, made of the row. By it they are recognised. */
  earlierSummaries: string[];
}

/** One row of an export as a job. */
export function anonymousJob(
  { columns, isMonthFirst, isHarmless }: RowReading,
  values: readonly string[],
): ReadRow {
  const filled = (part: JobPart) => columns[part].flatMap((column) => values[column] || []);
  /** From the best column that has something of the kind. */
  const read = <T>(part: JobPart, as: (text: string) => T | null) =>
    filled(part)
      .map(as)
      .find((found) => found !== null);

  const customers = filled('customer');
  const clean = (text: string) => withoutPersonalDetails(text, customers);
  const descriptions = filled('description').map(clean);
  const isShort = isShortFor(customers);
  const [address = ''] = [...filled('address'), ...filled('place')];
  const workIn = (text = '') =>
    workDone(withoutHouse(text, address), (word) => isHarmless(word) && !isShort(word));

  const jobOf = (): AnonymousJob | string => {
    const [status = ''] = filled('status');
    const isOpen = filled('isDone').some((text) => /^(?:no?|false)$/i.test(text));
    if (isOpen || (status !== '' && !FINISHED.test(status))) return 'not finished';
    const place = read('suburb', suburbIn) ?? read('address', suburbOf) ?? read('place', suburbIn);
    if (!place) return 'no suburb';
    const jobDate = read('date', (text) => writtenDay(text, isMonthFirst));
    if (!jobDate) return 'no date';
    const summary = workIn(descriptions[0]?.text).slice(0, MAX_SUMMARY_LENGTH);
    if (summary === '') return 'no description of the work';
    // Spreadsheets drop the 0 of Darwin's.
    const postcode = read('postcode', (text) => /^\d{3,4}$/.exec(text)?.[0].padStart(4, '0') ?? null);
    return {
      locality: place.locality,
      postcode: postcode ?? place.postcode,
      serviceSlug: slug(workIn(filled('service').map(clean)[0]?.text)),
      jobDate,
      summary,
    };
  };
  return {
    job: jobOf(),
    removed: filled('personal').length + (descriptions[0]?.removed ?? 0),
    earlierSummaries: descriptions.map(({ text }) =>
      text.replaceAll(/\s+/g, ' ').trim().slice(0, MAX_SUMMARY_LENGTH),
    ),
  };
}

/** Next to its number, the job's own street is recognised without "St" as well. */
function withoutHouse(text: string, address: string): string {
  const [house] = /\d+[a-z]?\s+\p{L}{3,}/iu.exec(address) ?? [];
  return house ? text.replaceAll(new RegExp(RegExp.escape(house), 'gi'), REMOVED) : text;
}

/** "Deb" is short for Deborah, and a word as well. */
function isShortFor(customers: readonly string[]): (word: string) => boolean {
  const names = customers.flatMap((customer) => customer.toLowerCase().split(/[^\p{L}]+/u));
  return (word) => {
    const short = word.toLowerCase();
    return short.length > 2 && names.some((name) => name !== short && name.startsWith(short));
  };
}

export function slug(service: string): string {
  return service
    .toLowerCase()
    .replaceAll(/[^a-z\d]+/g, '-')
    .replaceAll(/^-|-$/g, '');
}
