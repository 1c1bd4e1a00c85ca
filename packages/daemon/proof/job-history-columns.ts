import type { LocalProofSource } from '#engine/storage/workspace/local-proof-items.ts';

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

/** What the parts of a job stand under, the best heading first. */
const HEADINGS = {
  locality: ['suburb', 'locality', 'site suburb', 'job suburb', 'town', 'city', 'site city', 'job city'],
  postcode: ['postcode', 'post code', 'site postcode', 'job postcode', 'postal code', 'zip'],
  address: ['job address', 'site address', 'service address', 'property address', 'address'],
  date: [
    'completion date',
    'date completed',
    'completed date',
    'completed on',
    'completed',
    'job date',
    'date',
    'end date',
    'invoice date',
  ],
  summary: [
    'work completed',
    'work done',
    'job description',
    'description',
    'summary',
    'job name',
    'job title',
    'job type',
    'category',
  ],
  service: ['service', 'category', 'job category', 'job type', 'cost centre', 'cost center'],
  status: ['status', 'job status', 'stage', 'job stage'],
} as const;

export type JobPart = keyof typeof HEADINGS;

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
    score: telling.filter(isIn(headings)).length,
  }));
  const best = scores.reduce((most, next) => (next.score > most.score ? next : most));
  return best.score > 0 ? best.format : 'generic';
}

/** Whether there are columns enough to make jobs of the rows. */
export function describeJobs(headings: readonly string[]): boolean {
  const has = (part: JobPart) => HEADINGS[part].some(isIn(headings));
  return (has('locality') || has('address')) && has('date') && has('summary');
}

/** A part of a job from the best column that has something in it; empty when none has. */
export function partOf(row: ReadonlyMap<string, string>, part: JobPart): string {
  return HEADINGS[part].map((heading) => row.get(heading)).find(Boolean) ?? '';
}

/** Whether the column can become the job's description, whatever its heading sounds like. */
export function isSummary(heading: string): boolean {
  return HEADINGS.summary.some((each) => each === heading);
}

function isIn(headings: readonly string[]): (heading: string) => boolean {
  return (heading) => headings.includes(heading);
}
