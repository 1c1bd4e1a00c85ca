import { writtenDay } from '#shared/written-day.ts';
import { isSummary, partOf } from './job-history-columns.ts';
import { suburbIn, suburbOf, withoutPersonalDetails } from './personal-details.ts';

/** A job as it may be kept: nothing in it tells whose it was. */
export interface AnonymousJob {
  locality: string;
  postcode: string;
  serviceSlug: string;
  jobDate: string;
  summary: string;
}

const CUSTOMER_WORDS = String.raw`customer|client|contact|\w*name|company|tenant|owner|landlord|occupant|resident|attention|attn|debtor|payer|bill to|invoice to|requested by`;
const CUSTOMER = new RegExp(String.raw`\b(?:${CUSTOMER_WORDS})\b`);
const PERSONAL = new RegExp(
  String.raw`\b(?:${CUSTOMER_WORDS}|phone|mobile|fax|e ?mail|address|street|billing)\b`,
);
/** Headings that sound like a customer's, over what can stand in any description. */
const NO_CUSTOMER =
  /\b(?:service|item|product|task|material|suburb|city|state|type|group|category|source|status|number|no|id)\b/;
const FINISHED =
  /\b(?:invoiced|paid|closed|archived)\b|(?<!\b(?:not|not yet|to be) )\b(?:complete|completed|finished|done)\b/i;
const MAX_SUMMARY_LENGTH = 1_000;

/** One row of an export as a job, or why it is none; either way how many personal details stood in it. */
export function anonymousJob(
  headings: readonly string[],
  values: readonly string[],
): { job: AnonymousJob | string; removed: number } {
  const cells = headings
    .map((heading, column) => [heading, values[column] ?? ''] as const)
    .filter(([, value]) => value !== '');
  // Several columns can have one heading. The job's own mostly stand before those of the bill.
  const row = new Map(cells.toReversed());
  const personal = cells.filter(([heading]) => PERSONAL.test(heading) && !isSummary(heading));
  const customers = personal
    .filter(([heading]) => CUSTOMER.test(heading) && !NO_CUSTOMER.test(heading))
    .map(([, value]) => value);
  const description = withoutPersonalDetails(partOf(row, 'summary'), customers);
  const service = withoutPersonalDetails(partOf(row, 'service'), customers);
  const summary = description.text.replaceAll(/\s+/g, ' ').trim().slice(0, MAX_SUMMARY_LENGTH);
  return {
    job: jobOf(row, summary, slug(service.text.replaceAll('[removed]', ' '))),
    removed: personal.length + description.removed,
  };
}

function jobOf(
  row: ReadonlyMap<string, string>,
  summary: string,
  serviceSlug: string,
): AnonymousJob | string {
  const status = partOf(row, 'status');
  if (status !== '' && !FINISHED.test(status)) return 'not finished';
  const place = suburbIn(partOf(row, 'locality')) ?? suburbOf(partOf(row, 'address'));
  if (!place) return 'no suburb';
  const jobDate = writtenDay(partOf(row, 'date'));
  if (!jobDate) return 'no date';
  if (summary === '') return 'no description';
  const [postcode = place.postcode] = /^\d{3,4}$/.exec(partOf(row, 'postcode')) ?? [];
  return { locality: place.locality, postcode, serviceSlug, jobDate, summary };
}

function slug(service: string): string {
  return service
    .toLowerCase()
    .replaceAll(/[^a-z\d]+/g, '-')
    .replaceAll(/^-|-$/g, '');
}
