import type { DaemonClient } from '#engine/socket/daemon-client.ts';
import { leadVerdictInputSchema } from '#shared/daemon-registry/inputs/leads.ts';
import type { LeadReceipt } from '#shared/daemon-registry/outputs/lead-receipts.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { command, UsageError } from './command.ts';
import { printAnswer } from './print-answer.ts';
import { jsonOption, targetOf, withService, workspaceOptions } from './workspace-options.ts';

/** The newest of each site that are looked through. */
const MOST_ENQUIRIES = 5_000;

export default command({
  operands: ['<enquiry>', `<${leadVerdictInputSchema.options.join('|')}>`],
  options: {
    value: { type: 'string', value: 'amount', help: 'What a won job is worth, such as 950 or 950.50' },
    site: { type: 'string', value: 'slug', help: 'The site it is from, when several know the reference' },
    ...jsonOption,
    ...workspaceOptions,
  },
  async run(values, [enquiry = '', given]) {
    const { data: verdict } = leadVerdictInputSchema.safeParse(given);
    if (!verdict) throw new UsageError(`The verdict is one of ${leadVerdictInputSchema.options.join(', ')}.`);
    if (values.value !== undefined && verdict !== 'won') throw new UsageError('Only won work has a --value.');
    const jobValue = values.value === undefined ? {} : { jobValueCents: cents(values.value) };
    const { receipt } = await withService(targetOf(values), async (client) => {
      const { id } = await findEnquiry(client, enquiry, values.site);
      return client.call('leads.updateVerdict', { id, verdict, ...jobValue });
    });
    printAnswer(receipt, values, inWords);
  },
});

/** An enquiry by its id or by its reference, which is all that the window shows of most. */
async function findEnquiry(
  client: DaemonClient,
  name: string,
  slug: string | undefined,
): Promise<LeadReceipt> {
  const { sites } = slug
    ? { sites: [(await client.call('sites.get', { slug })).site] }
    : await client.call('sites.list');
  const found: LeadReceipt[] = [];
  for (const { site_uid: siteUid } of sites) {
    const { receipts } = await client.call('leads.list', { siteUid, limit: MOST_ENQUIRIES });
    found.push(...receipts.filter(({ id, lead_reference }) => id === name || lead_reference === name));
  }
  const [first, ...others] = found;
  if (!first) throw new AppError('not_found', `There is no enquiry "${name}".`);
  if (others.length === 0) return first;
  throw new AppError(
    'conflict',
    `${found.length} enquiries have the reference "${name}".`,
    {},
    `Name one by its id: ${found.map(({ id }) => id).join(', ')}.`,
  );
}

function cents(amount: string): number {
  const [, whole, part = ''] = /^(\d{1,9})(?:\.(\d{1,2}))?$/.exec(amount) ?? [];
  if (whole === undefined) throw new UsageError('--value takes an amount such as 950 or 950.50.');
  return Number(whole) * 100 + Number(part.padEnd(2, '0'));
}

function inWords(receipt: LeadReceipt): string {
  const { id, lead_reference, client_verdict, qualified_at, job_value_cents, currency_code } = receipt;
  const verdict = client_verdict === 'pending' && qualified_at ? 'qualified' : client_verdict;
  const hasValue = verdict === 'won' && job_value_cents !== null;
  const value = hasValue ? `, worth ${(job_value_cents / 100).toFixed(2)} ${currency_code}` : '';
  return `Enquiry ${lead_reference ?? id} is now ${verdict}${value}.`;
}
