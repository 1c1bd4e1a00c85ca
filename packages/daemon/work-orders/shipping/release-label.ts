import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { cutText } from '#shared/cut-text.ts';
import { withoutNeedlessRepair } from '#shared/work-order-title.ts';
import { LONGEST_LABEL } from '../../releases/log-release.ts';

type NamedOrder = Pick<WorkOrderRow, 'kind' | 'title'>;

/** What a release is called by the Work Orders that it ships: by as many of them as there is room for. */
export function releaseLabelOf(orders: readonly NamedOrder[]): string {
  const names = [...new Set(orders.map(nameInRelease))];
  const labels = names.map((_, left) => names.slice(0, names.length - left).join(', ') + andMore(left));
  const inFull = labels.find((label) => label.length <= LONGEST_LABEL);
  const others = andMore(names.length - 1);
  return inFull ?? cutText(names[0] ?? '', LONGEST_LABEL - others.length) + others;
}

/** What git, code hosts and this service call a merge, a release's branch and its pull request. */
const OF_MERGES = [
  /^Merge (pull request|commit|(remote-tracking )?branch(es)?|the Work Order) /,
  /^Merged (in \S+ \(pull request #|PR )\d+/,
  /^seo\/release([ -]\d+){3}$/i,
  /^Release of \d+ [A-Z][a-z]+ \d{4}: /,
];

/** Whether a release is called as the commit with which an order is merged, and not by its owner. */
export function isCalledByMerge(label: string, { title }: NamedOrder): boolean {
  // Squashed, it is called as its pull request, with the number behind.
  const name = label.replace(/ \(#\d+\)$/, '');
  return name === title || OF_MERGES.some((pattern) => pattern.test(name));
}

/** The title of a repair often says what was wrong, which a client would read as what was done. */
export function nameInRelease({ kind, title }: NamedOrder): string {
  return kind === 'technical_repair' ? withoutNeedlessRepair(`Repair: ${title}`) : title;
}

function andMore(left: number): string {
  return left === 0 ? '' : ` and ${left} more`;
}
