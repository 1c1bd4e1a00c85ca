import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { nextStepSchema } from '#shared/history/history-diagnosis.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { movedTo } from './moved-to.ts';

/** What to do first where a site has lost its visits to an address that its property doesn't count. Null for any other. */
export function movedStep(stores: Pick<TaskStores, 'gsc' | 'workspace'>, site: SiteRow): string | null {
  const address = movedTo(stores, site);
  if (address === null) return null;
  const stepWith = (named: string) =>
    `The site answers at ${named}, which isn't in its Search Console property. If it moved there, choose the property of that address in its settings.`;
  const room = nextStepSchema.maxLength! - stepWith('').length;
  if (address.length <= room) return stepWith(address);
  // Of a long address both ends stay, as ".au" in place of ".com.au" may be all that is new.
  const half = Math.floor((room - 1) / 2);
  return stepWith(`${address.slice(0, half)}…${address.slice(-half)}`);
}
