import { all } from '#engine/storage/query.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { type Condition, condition } from '../../conditions/condition.ts';

interface FinishedWork {
  id: string;
  site_uid: string;
  title: string;
  status: string;
  pr_url: string | null;
}

/** What agents have finished, where the next step is the owner's: nothing goes live by itself. */
export function finishedWorkConditions(
  { db }: WorkspaceStore,
  sites: ReadonlyMap<string, SiteRow>,
): Condition[] {
  const finished = all<FinishedWork>(
    db,
    `SELECT id, site_uid, title, status, pr_url FROM work_orders WHERE status = 'pr_open' ORDER BY id`,
  );
  return finished.flatMap(({ id, site_uid, title, status, pr_url: prUrl }) => {
    const site = sites.get(site_uid);
    if (!site) return [];
    const isMerged = site.repo_path !== null || prUrl !== null;
    return condition(site, {
      // The key of the order's other entries, so that it never has two.
      id: `wo:${id}`,
      kind: 'work_order_review',
      severity: 'medium',
      title: `${isMerged ? 'Ready to merge' : 'Ready to go live'}: ${title}`,
      detail: isMerged
        ? 'An agent has finished the work. Review and merge it, then mark the Work Order as merged.'
        : 'An agent has finished the work. Review it and put it live, then mark the Work Order as merged.',
      occurrence: status,
      focus: inboxFocus.workOrder(id),
    });
  });
}
