import { writtenDay } from '#shared/written-day.ts';
import { jobDigest } from './job-digest.ts';
import { suburbIn, suburbOf, withoutPersonalDetails } from './personal-details.ts';

/**
 * How the import read an export before it kept nothing but the work done. By it, a job that was imported then is still
 * recognised when its export comes again, and one that the owner has deleted since stays away.
 */
const HEADINGS = {
  locality: ['suburb', 'locality', 'site suburb', 'job suburb', 'town', 'city', 'site city', 'job city'],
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
};
const CUSTOMER =
  /\b(?:customer|client|contact|\w*name|company|tenant|owner|landlord|occupant|resident|attention|attn|debtor|payer|bill to|invoice to|requested by)\b/;
const NO_CUSTOMER =
  /\b(?:service|item|product|task|material|suburb|city|state|type|group|category|source|status|number|no|id)\b/;

/** The digest under which a row was known then; null where it made no job. */
export function earlierDigest(headings: readonly string[], values: readonly string[]): string | null {
  const cells = headings.flatMap((heading, column) =>
    values[column] ? [[heading, values[column]] as const] : [],
  );
  // Of several columns with one heading, the first counted.
  const row = new Map(cells.toReversed());
  const partOf = (part: keyof typeof HEADINGS) =>
    HEADINGS[part].map((heading) => row.get(heading)).find(Boolean) ?? '';
  const place = suburbIn(partOf('locality')) ?? suburbOf(partOf('address'));
  const day = writtenDay(partOf('date'));
  if (!place || !day) return null;
  const customers = cells
    .filter(
      ([heading]) =>
        CUSTOMER.test(heading) && !NO_CUSTOMER.test(heading) && !HEADINGS.summary.includes(heading),
    )
    .map(([, value]) => value);
  const summary = withoutPersonalDetails(partOf('summary'), customers).text;
  return jobDigest(place.locality, day, summary.replaceAll(/\s+/g, ' ').trim().slice(0, 1_000));
}
