import type { LocalProofSource } from '#engine/storage/workspace/local-proof-items.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { writtenDay } from '#shared/written-day.ts';

/** The job-management program that wrote an export. */
export type JobHistoryFormat = 'servicem8' | 'tradify' | 'simpro' | 'generic';

export const PROOF_SOURCES: Readonly<Record<JobHistoryFormat, LocalProofSource>> = {
  servicem8: 'servicem8_csv',
  tradify: 'tradify_csv',
  simpro: 'simpro_csv',
  generic: 'generic_csv',
};

/** Headings that tell the programs apart. */
const TELLING: readonly (readonly [JobHistoryFormat, readonly string[]])[] = [
  ['servicem8', ['work completed', 'work done', 'job contact first', 'job contact last', 'queue']],
  ['simpro', ['cost centre', 'cost center', 'stage', 'job stage', 'site suburb', 'site postcode']],
  ['tradify', ['job type', 'job reference', 'site address', 'completed on', 'assigned staff']],
];

/** What the trades call a job, as in "Visit Date" and "TASKTYPE". */
const JOB = '(?:(?:job|work|task|service|svc|visit|appointment|appt|treatment|repair|clean|groom|move) ?)';
const DONE = '(?:completed|done|performed|provided|carried out|undertaken)';
const ITS_OWN = `(?:${JOB}|(?:site|property|full|street|address|location|area|pick ?up|shipping|ship to|which) ?)*`;
const OF_THE_BILL = '(?:(?:bill|billing|invoice|to|po|postal|mailing|customer|client|street|address) ?)+';
/** Notes under such a heading are mostly private. */
const PRIVATE =
  /intern|access|driver|private|personal|office|staff|entry|key|gate|alarm|secur|customer|client|contact|tenant|famil|medic|health|patient|deliver|pay|bill|credit/;
/** Days that say nothing of when a job was done. */
const OTHER_DAY =
  /birth|creat|due|enquir|request|quot|order|purchas|pay|paid|sign|lease|warrant|expir|issue|book(?!ing start)|receiv|open|enter|logged|raised|report|updat|modif|sent|remind|expect|target|plan|first|last|next|follow|until|by$/;
const ANIMAL = /\b(?:animal|pet|dog|horse|species|breed)s?\b|^owner/;
const NO_CUSTOMER =
  /\b(?:job name|service|item|product|task|material|suburb|city|state|type|group|category|source|status|number|no|id)\b/;

/**
 * The headings over each part of a job, the best first: those that most programs write, then what others call it. One that
 * isn't understood as a whole is left alone, since a wrong day or place is worse than none.
 */
const headingsOfParts = (whose: string) => ({
  date: `completion date, date completed, completed date, completed on, completed, job date, date, end date, invoice date,
    ${JOB}?(?:date ?)?(?:complet(?:ed?|ion)|finish(?:ed)?|done|attended|closed|resolved)(?: ?(?:date|on|at))?,
    ${JOB}?(?:time )?date(?: time)?|when|when did .* finish|day`,
  /** The day that a job was for, where no column says when it was done. */
  day: `(?!.*(?:${OTHER_DAY.source})).*\\b(?:start|schedul|visit|appointment|appt|time(?!stamp)|date).*, timestamp`,
  status: `status, job status, stage, job stage, (?:${JOB}|booking )(?:status|stage)`,
  /** Perhaps only "Yes" or "No". */
  isDone: '(?:(?:job|visit) ?)?(?:completed?|finished|done)',
  description: `works? ?${DONE}, job description, description, summary, (?:job|task|service)s? ?${DONE},
    what (?:(?:i|we) did|did you do|was done)(?: remarks)?,
    (?:${JOB}|(?:line )?item |product |invoice )?(?:descriptions?|details?|summary|particulars)|memo description,
    (?:description|details) of (?:works?|jobs?|services?)(?: \\w+)?,
    resolution|actions? taken|scope of works?|what(?: for)?|(?:job|work|task)s?`,
  notes: `treatment, (?!.*(?:${PRIVATE.source})).*(?:notes?|comments?|remarks?)`,
  title: 'job name, job title, (?:task )?title|(?:task|service) name|subject|(?:line )?items?',
  /** What is kept of a practice's visits: their kind. Other exports have none. */
  visit: `(?:${JOB}|booking |session |consult(?:ation)? )types?, type of ${JOB}, (?:product )?services?,
    (?:appointment|treatment|service) name, (?:line )?items?, types?, (?:service )?categor(?:y|ies)`,
  service: `(?:product )?services?, (?:job )?categor(?:y|ies), ${JOB}type|type of ${JOB}, cost cent(?:re|er)`,
  customer: `(?!.*(?:${NO_CUSTOMER.source})).*\\b(?:customer|client|contact|\\w*name|company|tenant|owner|landlord|occupant|resident|attention|attn|debtor|payer|bill to|invoice to|requested by)\\b.*`,
  /** These are names too, but weren't taken for such by earlier versions. */
  nickname: 'who|pet',
  personal: '.*(?:phone|mobile|fax|mail|address|street|billing).*',
  /** What the earliest versions took for the description, to recognise the jobs that they stored. */
  earliestDescription: `work completed, work done, job description, description, summary, job name, job title, job type,
    category`,
  suburb: `suburb, locality, site suburb, job suburb, town, city, site city, job city,
    ${whose}(?:suburb|locality|town|city)(?: (?:suburb|city|town|area|state|postcode|was the job in))*`,
  /** Perhaps only a suburb. */
  address: `job address, site address, service address, property address, address,
    ${whose}(?:address|street)(?: line)?(?: ?1)?|${JOB}?(?:location|site|area)|property|where|ship to`,
  postcode: `${whose}(?:post(?:al)? ?code|pcode|zip(?: code)?)`,
});

export type JobPart = keyof ReturnType<typeof headingsOfParts>;
/** The columns in which each part of a job may stand, the best first. */
export type JobColumns = Record<JobPart, number[]>;

export function headingsOf(row: readonly string[]): string[] {
  return row.map((heading) =>
    heading
      // "POCity" and "InvoiceDate"
      .replaceAll(/(?<=[a-z])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/g, ' ')
      .toLowerCase()
      .replaceAll(/[^a-z\d]+/g, ' ')
      .trim(),
  );
}

export function formatOf(headings: readonly string[]): JobHistoryFormat {
  const scores = TELLING.map(([format, telling]) => ({
    format,
    score: telling.filter((heading) => headings.includes(heading)).length,
  }));
  const best = scores.reduce((most, next) => (next.score > most.score ? next : most));
  return best.score > 0 ? best.format : 'generic';
}

/** Whether people are treated there, so that nearly all that an export tells of a visit is about their health. */
function isOfPractice(headings: readonly string[]): boolean {
  const has = (what: RegExp) => headings.some((heading) => what.test(heading));
  // A vet's patients have a client or an owner, and Victoria's builders are practitioners too.
  const hasPatients = has(/\bpatients?\b/) && !has(/\bclients?\b/);
  const hasPractitioners = has(/(?<!\b(?:building|plumbing) )\bpractitioners?\b/);
  return (hasPatients || hasPractitioners) && !has(ANIMAL);
}

/** Finds the columns that make jobs of the rows, or says which are missing. */
export function columnsOf(headings: readonly string[], rows: readonly string[][]): JobColumns {
  const find = (whose: string) =>
    Object.fromEntries(
      Object.entries(headingsOfParts(whose)).map(([part, says]) => {
        const patterns = says.split(/,\s+/).map((each) => new RegExp(`^(?:${each})$`));
        const rank = (column: number) => patterns.findIndex((each) => each.test(headings[column]!));
        const found = [...headings.keys()].filter((column) => rank(column) >= 0);
        return [part, found.sort((a, b) => rank(a) - rank(b))];
      }),
    ) as JobColumns;
  const own = find(ITS_OWN);
  const columns = own.suburb.length + own.address.length > 0 ? own : find(OF_THE_BILL);

  const holds = (what: (text: string) => unknown) => (column: number) =>
    rows.length === 0 || rows.some((row) => what(row[column] ?? ''));
  const hasDays = holds((text) => writtenDay(text) ?? writtenDay(text, true));
  // "Job #" says nothing but a number, and "Job done" perhaps only "Yes".
  const hasWords = holds((text) => /^(?!yes$|no$|true$|false$).*\p{L}{3}/iu.test(text));
  const best = (...choices: number[][]) => choices.find(({ length }) => length > 0) ?? [];
  const isDate = (column: number) => headings[column]!.includes('date');
  columns.date = best(columns.date.filter(hasDays), columns.date.filter(isDate), columns.day.filter(hasDays));
  // Notes tell more of people than of the work.
  columns.description = [
    ...best(columns.description.filter(hasWords), columns.notes, columns.description),
    ...columns.title,
    ...columns.service,
  ];
  // "Left shoulder" is noted of dry needling.
  if (columns.notes.includes(columns.description[0]!)) columns.title.push(...columns.service);
  columns.personal = [...new Set([...columns.customer, ...columns.personal])];
  const isPractice = isOfPractice(headings);
  if (isPractice) {
    const isDescription = (column: number) => headings[column]!.includes('description');
    columns.service = columns.visit.filter(hasWords).slice(0, 1);
    columns.visit = best(columns.service, columns.description.filter(isDescription));
  } else columns.visit = [];

  const missing = [
    columns.date.length === 0 && 'No column says when a job was done: call it “Date completed”.',
    columns.suburb.length + columns.address.length === 0 &&
      'No column says where a job was done: call it “Suburb”.',
    (isPractice ? columns.visit : columns.description).length === 0 &&
      `No column says what was done: call it “${isPractice ? 'Appointment type' : 'Description'}”.`,
  ].filter(Boolean);
  if (missing.length > 0) throw new AppError('invalid_input', missing.join(' '), { field: 'csvText' });
  return columns;
}
