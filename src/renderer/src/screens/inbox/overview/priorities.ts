import type { TriageSeverity } from '#shared/daemon-registry/outputs/inbox.ts';
import { PRIORITIES } from '#shared/inbox/inbox-vocabulary.ts';

export const PRIORITY_LABELS: Readonly<Record<TriageSeverity, string>> = {
  high: 'High',
  medium: 'Medium',
  info: 'Info',
};

/** How many entries there are of each priority, and in all. */
export type PriorityCounts = Readonly<Record<TriageSeverity | 'total', number>>;

/** "3 high, 6 medium, 3 info" */
export function priorityWords(counts: PriorityCounts): string {
  return PRIORITIES.map((priority) => `${counts[priority]} ${priority}`).join(', ');
}
