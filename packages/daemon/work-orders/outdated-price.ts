/*
 * Looks through the claim audit stored with an order for a verified price that the facts of now no
 * longer bear out, and words a warning about it. Orders that aren't at “pr_open”, or whose audit
 * doesn't parse, get null.
 */
import { safeJsonObject } from '#engine/storage/safe-json-object.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { claimAuditSchema } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { FactValues } from './facts-for-claims.ts';
import { lostPrices } from './submission/claims/lost-prices.ts';

/** Tells of a price that has changed since its work has passed: whoever merges that puts the old one live. */
export function outdatedPrice(
  order: Pick<WorkOrderRow, 'status' | 'claim_audit_json' | 'facts_snapshot_json'>,
  facts: FactValues,
): string | null {
  const audit = claimAuditSchema.safeParse(safeJsonObject(order.claim_audit_json)).data;
  if (order.status !== 'pr_open' || !audit) return null;
  const isLost = lostPrices(safeJsonObject(order.facts_snapshot_json), facts);
  // Stops at the first such price, so one warning comes even if several have changed. A price
  // matched to no fact is passed over before isLost is asked.
  const outdated = audit.findings.find(
    ({ category, status, extracted, matchedFactKey: key }) =>
      category === 'price' && status === 'verified' && key !== null && isLost(key, extracted),
  );
  if (!outdated) return null;
  return `It says “${outdated.extracted}”, and the fact “${outdated.matchedFactKey}” has changed since. Don’t merge it: choose “Make ready again”, and have an agent correct it.`;
}
