import { listSites } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { remembered } from '#shared/remembered.ts';
import type { TriageKind } from '#shared/triage-kinds.ts';
import { alertConditions } from '../alerts/alert-conditions.ts';
import type { Condition } from '../conditions/condition.ts';
import { isSearchStale } from '../sites/is-search-stale.ts';
import { searchPropertyOf } from '../sites/search-property.ts';
import type { TaskStores } from '../store-work/task-stores.ts';
import { makerNote } from '../work-orders/maker-note.ts';
import { finishedWorkConditions } from './conditions/finished-work-conditions.ts';
import { pageChangeConditions } from './conditions/page-change-conditions.ts';
import { proposalConditions } from './conditions/proposal-conditions.ts';
import { prospectConditions } from './conditions/prospect-conditions.ts';
import { releaseConditions } from './conditions/release-conditions.ts';
import { runConditions } from './conditions/run-conditions.ts';
import { workspaceConditions } from './conditions/workspace-conditions.ts';
import { untilWritten } from './until-written.ts';

/** What a site could gain by its latest searches. Of old ones, nobody knows whether it still holds. */
const FROM_SEARCHES: readonly TriageKind[] = ['quick_win', 'cannibalisation'];

const REACHED_BY_NOBODY: readonly TriageKind[] = ['site_down', 'certificate_expired'];

/** What the stores tell of the sites. It takes longer the more they hold, so it is read in a thread of its own. */
export function storedConditions(stores: TaskStores, now: Date): Condition[] {
  const minute = now.toISOString().slice(0, 'YYYY-MM-DDTHH:MM'.length);
  return untilWritten(stores, 'conditions', minute, () => readConditions(stores, now));
}

function readConditions(stores: TaskStores, now: Date): Condition[] {
  const { gsc, workspace } = stores;
  const sites = new Map(listSites(workspace).map((site) => [site.site_uid, site]));
  const isOutdated = remembered((siteUid: string) => {
    const through = searchPropertyOf(gsc, sites.get(siteUid)!)?.dataThrough;
    return through ? isSearchStale(through, now) : false;
  });
  const found = workspaceConditions(workspace, sites, now).filter(
    ({ kind, site_uid }) => !(FROM_SEARCHES.includes(kind) && isOutdated(site_uid!)),
  );
  const alerts = alertConditions(workspace, sites);
  return [
    ...found.map((each) => ({ ...each, isToldElsewhere: isToldByAlert(each, alerts) })),
    ...alerts,
    ...runConditions(workspace, sites, [...found, ...alerts]),
    ...finishedWorkConditions(workspace, sites),
    ...releaseConditions(stores, sites),
    ...proposalConditions(workspace, sites),
    ...pageChangeConditions(workspace, sites, now),
    ...prospectConditions(sites, now),
  ].map((each) => withMaker(workspace, each));
}

function withMaker(workspace: WorkspaceStore, found: Condition): Condition {
  if (found.kind !== 'work_order_review') return found;
  const note = makerNote(workspace, found.id.replace(/^wo:/, ''));
  return note ? { ...found, detail: `${found.detail.replace(/\.$/, '')}. ${note}` } : found;
}

/** That a site is down, or why nobody can open it, tells more than that the last collection could not reach it. */
function isToldByAlert({ kind, site_uid }: Condition, alerts: readonly Condition[]): boolean {
  return (
    kind === 'site_unreachable' &&
    alerts.some((alert) => REACHED_BY_NOBODY.includes(alert.kind) && alert.site_uid === site_uid)
  );
}
