import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { cutText } from '#shared/cut-text.ts';
import { LONGEST_LABEL } from '../../releases/log-release.ts';

type NamedOrder = Pick<WorkOrderRow, 'kind' | 'title'>;

/** What a release is called by the Work Orders that it ships: by as many of them as there is room for. */
export function releaseLabelOf(orders: readonly NamedOrder[]): string {
  return listed(orders.map(nameInRelease));
}

/** Whether a release is called by the orders that it ships, and not as the owner chose. */
export function isCalledByOrders(label: string, orders: readonly NamedOrder[]): boolean {
  // Older releases call a repair by its title alone.
  return [releaseLabelOf(orders), listed(orders.map(({ title }) => title))].includes(label);
}

/** Whether a release is called as git, code hosts and this service call the commit of a merge. */
export function isCalledByMerge(label: string): boolean {
  return /^Merge (pull request|branch|the Work Order) /.test(label);
}

/** The title of a repair often says what was wrong, which a client would read as what was done. */
export function nameInRelease({ kind, title }: NamedOrder): string {
  return kind === 'technical_repair' && !/^(repair|fix)/i.test(title) ? `Repair: ${title}` : title;
}

function listed(all: readonly string[]): string {
  const names = [...new Set(all)];
  const labels = names.map((_, left) => names.slice(0, names.length - left).join(', ') + andMore(left));
  const inFull = labels.find((label) => label.length <= LONGEST_LABEL);
  const others = andMore(names.length - 1);
  return inFull ?? cutText(names[0] ?? '', LONGEST_LABEL - others.length) + others;
}

function andMore(left: number): string {
  return left === 0 ? '' : ` and ${left} more`;
}
