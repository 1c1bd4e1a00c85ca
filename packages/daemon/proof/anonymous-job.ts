import { writtenDay } from '#shared/written-day.ts';
import type { IsHarmless } from './harmless-words.ts';
import type { JobColumns, JobPart } from './job-history-columns.ts';
import { suburbIn, suburbOf, withoutPersonalDetails } from './personal-details.ts';
import { slug } from './slug.ts';
import { REMOVED } from './telling-words.ts';
import { LONGEST_SUMMARY, workDone } from './work-done.ts';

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
  /^(?:(?:job|work|visit|invoice|fully|100 ?%) )?(?:invoiced|paid|closed(?! lost)|archived|resolved|completed?|finished|done)\b|^(?:unpaid|awaiting payment|invoice sent|to be invoiced|ready to invoice)$/i;
/** What stands under "Completed" of a job that isn't. */
const NOT_YET = /^(?:no?|false|\d?\d ?%)?$/i;
/** Of a longer one only so much is read, since cleaning takes its time. */
const LONGEST_CELL = 10_000;

interface ReadRow {
  /** A reason where the row makes none. */
  job: AnonymousJob | string;
  /** How many personal details stood in the row. */
  removed: number;
  /** What may be stored for it instead: by versions that kept more or knew fewer words, or from an export without its title. */
  earlier: Pick<AnonymousJob, 'jobDate' | 'summary'>[];
}

/** One row of an export as a job. */
export function anonymousJob(
  { columns, isMonthFirst, isHarmless }: RowReading,
  row: readonly string[],
): ReadRow {
  const values = row.map((cell) => cell.slice(0, LONGEST_CELL));
  const filled = (part: JobPart) => columns[part].flatMap((column) => values[column] || []);
  /** From the best column that has something of the kind. */
  const read = <T>(part: JobPart, as: (text: string) => T | null) =>
    filled(part)
      .map(as)
      .find((found) => found !== null);

  // What fills a whole cell is no name but a picture, as of the customer's signature.
  const customers = filled('customer').filter(({ length }) => length < LONGEST_CELL);
  // "Customer #" is a number, as many others are.
  const names = [...customers, ...filled('nickname')].filter((name) => /\p{L}/u.test(name));
  const [address = ''] = filled('address');
  // The columns of the title and the service are among those of the description.
  const texts = [...new Set([...columns.description, ...columns.visit])].flatMap((column) => {
    if (!values[column]) return [];
    const { text, removed } = withoutPersonalDetails(values[column], names);
    return { column, removed, text: withoutHouse(text, address) };
  });
  const readBy = (isKnown: IsHarmless) => {
    const works = texts.map(({ column, text }) => ({ column, work: workDone(text, isKnown) }));
    const workIn = (part: JobPart) =>
      works.find(({ column, work }) => work && columns[part].includes(column))?.work ?? '';
    const description = workIn('description');
    // "Dryer not heating" tells what "Cleaned the duct" was about.
    const title = workIn('title');
    const isTold = description.toLowerCase().includes(title.toLowerCase());
    const whole = isTold ? description : `${title}. ${description}`;
    // What is kept, then what earlier versions kept of a visit, and what an export without its title says.
    const summaries = [columns.visit.length > 0 ? workIn('visit') : whole, whole, description];
    return { service: workIn('service'), summaries: summaries.map((each) => each.slice(0, LONGEST_SUMMARY)) };
  };
  const { service, summaries } = readBy(isHarmless);
  const [summary = ''] = summaries;
  const { summaries: withFewerWords } = readBy((word) => isHarmless(word, true));

  const [status = ''] = filled('status');
  // Without a status, a job that has no day of its own where others have one isn't done yet.
  const [date = ''] = status ? filled('date') : columns.date.slice(0, 1).map((column) => values[column]);
  const jobDate = writtenDay(date, isMonthFirst);

  const jobOf = (): AnonymousJob | string => {
    const isOpen = columns.isDone.length > 0 && NOT_YET.test(filled('isDone')[0] ?? '');
    if (status ? !FINISHED.test(status) : isOpen) return 'not finished';
    const place = read('suburb', suburbIn) ?? read('address', (text) => suburbOf(text, names));
    if (!place) return 'no suburb';
    if (!jobDate) return 'no date';
    if (!summary) return 'no description of the work';
    // Spreadsheets drop the 0 of Darwin's.
    const postcode = read('postcode', (text) => /^\d{3,4}$/.exec(text)?.[0].padStart(4, '0') ?? null);
    return {
      locality: place.locality,
      postcode: postcode ?? place.postcode,
      serviceSlug: slug(service),
      jobDate,
      summary,
    };
  };
  const [earliestDescription = ''] = filled('earliestDescription');
  const earliest = withoutPersonalDetails(earliestDescription, customers).text.replaceAll(/\s+/g, ' ').trim();
  return {
    job: jobOf(),
    removed: filled('personal').length + (texts[0]?.removed ?? 0),
    earlier: [
      ...[...summaries, ...withFewerWords].map((each) => ({ jobDate: jobDate ?? '', summary: each })),
      { jobDate: writtenDay(date) ?? '', summary: earliest.slice(0, LONGEST_SUMMARY) },
    ],
  };
}

/** Next to its number, the job's own street is recognised without "St" as well. */
function withoutHouse(text: string, address: string): string {
  const [house] = /(?<!\d)\d+[a-z]?\s+\p{L}{3,}/iu.exec(address) ?? [];
  return house ? text.replaceAll(new RegExp(RegExp.escape(house), 'gi'), REMOVED) : text;
}
