import { listLocalProofItems } from '#engine/storage/workspace/local-proof-items.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { type FactValues, isVouchedFor, standingFacts, valuesOf } from '../../facts-for-claims.ts';
import { type Grounds, textsIn } from './audit-claims.ts';

/**
 * What the claims of an order's change may rest on: the facts that stood when it was made, and those that the owner or
 * a register has recorded or corrected since.
 */
export function groundsOf(workspace: WorkspaceStore, order: WorkOrderRow): Grounds {
  const { site_uid: siteUid, created_at: madeAt } = order;
  const today = standingFacts(workspace, siteUid);
  const still = new Set(today.map(({ fact_key }) => fact_key));
  const snapshot = Object.entries(JSON.parse(order.facts_snapshot_json) as FactValues);
  // Agents can record jobs too, so none counts that came after the order.
  const jobs = listLocalProofItems(workspace, siteUid).filter(({ created_at }) => created_at <= madeAt);
  return {
    facts: {
      ...Object.fromEntries(snapshot.filter(([key]) => still.has(key))),
      ...valuesOf(today.filter(isVouchedFor)),
    },
    places: [
      ...listSiteLocations(workspace, siteUid).flatMap(({ label, service_areas_json }) => [
        label,
        ...textsIn(JSON.parse(service_areas_json)),
      ]),
      ...jobs.map(({ locality }) => locality),
    ],
  };
}
