import { listLocalProofItems } from '#engine/storage/workspace/local-proof-items.ts';
import { listSiteLocations } from '#engine/storage/workspace/site-locations.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { isVouchedJob } from '../../../proof/add-proof.ts';
import { type FactValues, isVouchedFor, standingFacts, valuesOf } from '../../facts-for-claims.ts';
import { type Grounds, textsIn } from './audit-claims.ts';

/**
 * What the claims of an order's change may rest on: the facts that stood when it was made, and those that the owner or
 * a register has recorded or corrected since.
 */
export function groundsOf(workspace: WorkspaceStore, order: WorkOrderRow): Grounds {
  const { site_uid: siteUid } = order;
  const today = standingFacts(workspace, siteUid);
  const still = new Set(today.map(({ fact_key }) => fact_key));
  const snapshot = Object.entries(JSON.parse(order.facts_snapshot_json) as FactValues);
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
      ...listLocalProofItems(workspace, siteUid)
        .filter(isVouchedJob)
        .map(({ locality }) => locality),
    ],
  };
}
