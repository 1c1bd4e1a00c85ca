import { statSync } from 'node:fs';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { saveNewFile } from '#engine/storage/save-new-file.ts';
import { saveWholeFile } from '#engine/storage/save-whole-file.ts';
import type { DaemonInput, DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { WorkOrderPackage } from '#shared/daemon-registry/outputs/work-orders.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { slugify } from '#shared/slugify.ts';
import { inOneLine } from '#shared/unseen-characters.ts';
import type { Caller } from '../../caller.ts';
import type { Stored } from '../../service-context.ts';
import { workOrderPackage } from '../work-order-package.ts';

/** Writes all that somebody needs to do the work without any other access. Agents get the text, the owner a file too. */
export function exportBrief(
  { stores }: Stored,
  { id, outputPath }: DaemonInput<'workOrders.exportBrief'>,
  caller: Caller,
): DaemonOutput<'workOrders.exportBrief'> {
  const order = workOrderPackage({ stores }, id);
  const markdown = briefOf(order);
  if (caller.role !== 'owner') return { workOrderId: id, markdown, filePath: null };
  const name = `${slugify(order.workOrder.title).slice(0, 60)}-${id.slice(-6)}.md`;
  // The removal of the site finds it by its path.
  const own = join(stores.layout.reportsDir, `briefs-${order.site.siteUid}`, name);
  if (outputPath?.trim()) {
    const chosen = chosenPath(outputPath.trim(), name);
    const filePath = saveNewFile(dirname(chosen), basename(chosen), markdown);
    return { workOrderId: id, markdown, filePath };
  }
  saveWholeFile(own, markdown);
  return { workOrderId: id, markdown, filePath: own };
}

function chosenPath(path: string, name: string): string {
  if (!isAbsolute(path)) {
    throw new AppError('invalid_input', 'Give the whole path of the file.', { field: 'outputPath' });
  }
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ? join(path, name) : path;
}

function briefOf(order: WorkOrderPackage): string {
  const { site, workOrder, verifiedFacts, localProofItems, redirectRules } = order;
  const scope: string[] = JSON.parse(workOrder.scope_json ?? '[]');
  const lists: [string, string[]][] = [
    ['Pages', order.targetUrls],
    ['Redirects', redirectRules.map(({ from, to, status = 301 }) => `${from} to ${to} (${status})`)],
    ['Files that may change', scope],
    ['Acceptance checks', order.acceptanceChecks],
    [
      'Verified facts',
      verifiedFacts.map(({ fact_key, value_json }) => `${fact_key}: ${shown(JSON.parse(value_json))}`),
    ],
    [
      'Local proof',
      localProofItems.map(({ locality, job_date, summary }) => `${locality}, ${job_date}: ${summary}`),
    ],
  ];
  const body = lists
    .filter(([, lines]) => lines.length > 0)
    // Agents write some of them. In further lines, they could look like a section of the owner's.
    .map(([title, lines]) => `## ${title}\n\n${lines.map((line) => `- ${inOneLine(line)}`).join('\n')}`);
  const head = `# ${workOrder.title}\n\n${site.name}, ${site.url}`;
  const brief = `## Brief\n\n${order.briefMd || 'No brief was written.'}`;
  return `${[head, brief, ...body, order.playbookMd].join('\n\n')}\n`;
}

function shown(value: unknown): string {
  return typeof value === 'string' ? value : JSON.stringify(value);
}
