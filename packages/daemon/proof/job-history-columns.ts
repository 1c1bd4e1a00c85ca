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

interface Part {
  /** What a heading says of it, the best first. Some are written without blanks, as "DATECOMPLETED" is. */
  says: readonly RegExp[];
  /** What makes the column another one. */
  not?: RegExp;
}

/** Under these stands who somebody is, how to get in or what was paid. */
const NO_WORK =
  /intern|access|driver|private|personal|office|staff|entry|key|gate|customer|client|contact|deliver|pay|bill|bank|credit|date|time|by$|status|address|site|property|code/;
/** A job isn't done on any of these days. */
const NOT_DONE =
  /creat|due|request|quot|estimat|booked|receiv|open|enter|logged|raised|report|updat|modif|sent|remind|birth|expir|pay|paid|next|follow|warrant|since|by$|status|note/;

const PARTS = {
  date: {
    says: [
      /complet|finish|done|resolved|closed/,
      /(job|service|svc|visit|work|app(oin)?t(ment)?|move).*date/,
      /^(?!.*invoice).*(date|when|day|\bend\b)/,
      /date/,
    ],
    not: new RegExp(`${NOT_DONE.source}|start|schedul`),
  },
  /** Whatever else has days in it, such as "Start time" or "Visit". */
  day: { says: [/^/], not: NOT_DONE },
  suburb: { says: [/suburb|locality|town(?!house)/, /city/] },
  address: { says: [/addr|street|property|premises|^(job )?site$/], not: /mail|\bip\b|web/ },
  /** A suburb, perhaps with its street. */
  place: { says: [/^(job |service )?(where|location|area)$/] },
  postcode: { says: [/post(al)? ?code|pcode|zip/] },
  status: { says: [/status|stage/], not: /bill|invoice|pay|quote|mail|customer|client|date/ },
  /** Perhaps only "Yes" or "No". */
  isDone: { says: [/complet|finish|done/] },
  description: {
    says: [
      /(work|job|task|service)s? ?(complet|done|perform|carried|undertaken)|did|was done|resolution/,
      /descri|detail|memo|summary|particular|scope|narrat|\baction|repair|treatment|^what$/,
      /^(job|work|task)s?$/,
    ],
    not: new RegExp(`${NO_WORK.source}|note`),
  },
  notes: { says: [/note|comment|remark/], not: NO_WORK },
  title: { says: [/title|(job|task|service) ?name|^items?$/], not: NO_WORK },
  service: {
    says: [/^(product )?services?( name)?$/, /categor/, /(job|task|service|work|move) ?type/, /cost cent/],
    not: NO_WORK,
  },
  customer: {
    says: [
      /customer|client|contact|name|company|tenant|owner|landlord|occupant|resident|attention|attn|debtor|payer|(bill|invoice) to|requested by|^who$|^pet$/,
    ],
    not: /service|item|product|material|suburb|city|type|categor|group|source|status/,
  },
  personal: { says: [/phone|mobile|fax|mail|address|street|billing/] },
} satisfies Readonly<Record<string, Part>>;

export type JobPart = keyof typeof PARTS;
/** The columns in which each part of a job may stand, the best first. */
export type JobColumns = Record<JobPart, number[]>;

const PLACES = ['suburb', 'address', 'place', 'postcode'] as const;
/** Where the bill goes, or the furniture. */
const ELSEWHERE =
  /bill|invoice|postal ?addr|mailing|^po(?!st)|office|customer|client|company|deliver|drop ?off|destination/;

export function headingsOf(row: readonly string[]): string[] {
  return row.map((heading) =>
    heading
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

/** Finds the columns that make jobs of the rows, or says which are missing. */
export function columnsOf(headings: readonly string[], rows: readonly string[][]): JobColumns {
  const columns = Object.fromEntries(
    Object.entries<Part>(PARTS).map(([part, { says, not }]) => {
      const ranks = headings.map((heading) =>
        not?.test(heading) ? -1 : says.findIndex((each) => each.test(heading)),
      );
      const found = [...ranks.keys()].filter((column) => ranks[column]! >= 0);
      return [part, found.sort((a, b) => ranks[a]! - ranks[b]!)];
    }),
  ) as JobColumns;
  const holds = (what: (text: string) => unknown) => (column: number) =>
    rows.some((row) => what(row[column] ?? ''));
  const hasDays = holds((text) => writtenDay(text) ?? writtenDay(text, true));
  // "Job #" says nothing but a number.
  const hasWords = holds((text) => /\p{L}{3}/u.test(text));
  const best = (...parts: JobPart[]) =>
    parts.map((part) => columns[part]).find(({ length }) => length > 0) ?? [];

  columns.date = columns.date.filter(hasDays);
  if (columns.date.length === 0) columns.date = columns.day.filter(hasDays);
  const isOwn = (column: number) => !ELSEWHERE.test(headings[column]!);
  if ([columns.suburb, columns.address, columns.place].flat().some(isOwn)) {
    for (const part of PLACES) columns[part] = columns[part].filter(isOwn);
  }
  columns.description = columns.description.filter(hasWords);
  // Notes tell more of people than of the work.
  columns.description = [...best('description', 'notes'), ...columns.title, ...columns.service];
  const isWork = (column: number) => columns.description.includes(column);
  columns.customer = columns.customer.filter((column) => !isWork(column));
  columns.personal = [...new Set([...columns.customer, ...columns.personal])].filter(
    (column) => !isWork(column),
  );

  const missing = [
    columns.date.length === 0 && 'No column says when a job was done: call it “Date completed”.',
    best('suburb', 'address', 'place').length === 0 &&
      'No column says where a job was done: call it “Suburb”.',
    columns.description.length === 0 && 'No column says what was done: call it “Description”.',
  ].filter(Boolean);
  if (missing.length > 0) throw new AppError('invalid_input', missing.join(' '), { field: 'csvText' });
  return columns;
}
