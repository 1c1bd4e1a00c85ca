import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderEvidenceRow } from '#engine/storage/workspace/work-order-evidence.ts';
import type { WorkOrderRow } from '#engine/storage/workspace/work-orders.ts';
import { CANARY_CHECK_MESSAGES, type CanaryCheck } from '#shared/releases/canary-check-messages.ts';
import type { TrailOrder } from '#shared/releases/verification-trail.ts';
import { targetAddress, targetsOf } from '../targets.ts';

export type LivePage = TrailOrder['live'][number];
export type Expectation = NonNullable<LivePage['requiredExpectations']>[number];

/** What is kept of a check of a live page: nothing that the page says. */
export interface LiveEvidence {
  url: string;
  passed: boolean;
  failedChecks: string[];
  /** What the page was to show besides, whatever that was. */
  expectations: Expectation[];
}

/** How the pages of an order are on the live site, by the checks since its change was deployed. */
export function livePages(
  site: SiteRow,
  order: WorkOrderRow,
  evidence: readonly WorkOrderEvidenceRow[],
): LivePage[] {
  const deployed = deploymentOf(order, evidence);
  const checks = evidence
    .filter(
      (row) => row.kind === 'live' && row.work_order_id === order.id && deployed && row.id > deployed.id,
    )
    .map((row) => ({ at: row.recorded_at, ...(JSON.parse(row.evidence_json) as LiveEvidence) }));
  const addresses = targetsOf(order).flatMap((target) => targetAddress(site, target) ?? []);
  return [...new Set(addresses)].map((url) => {
    const own = checks.filter((check) => check.url === url);
    const required = [...new Set(own.flatMap(({ expectations }) => expectations))];
    // Somebody may look again without saying what the page has to show, which proves less than before.
    const latest = own.findLast(({ expectations }) => required.every((each) => expectations.includes(each)));
    return {
      url,
      path: new URL(url).pathname,
      state: latest ? (latest.passed ? 'passed' : 'failed') : 'pending',
      checkedAt: latest?.at ?? null,
      failedChecks:
        latest?.failedChecks.map((name) => CANARY_CHECK_MESSAGES[name as CanaryCheck] ?? name) ?? [],
      ...(required.length > 0 && { requiredExpectations: required }),
    };
  });
}

/** Whether the owner has said that the work is merged. On a site without a repository it was put live just before. */
export function isMerged({ status }: Pick<WorkOrderRow, 'status'>): boolean {
  return status === 'merged' || status === 'verified_live';
}

/** The owner's latest word that the release which an order belongs to is live. */
export function deploymentOf(
  { release_id: releaseId }: Pick<WorkOrderRow, 'release_id'>,
  evidence: readonly WorkOrderEvidenceRow[],
): WorkOrderEvidenceRow | null {
  if (releaseId === null) return null;
  return evidence.findLast((row) => row.kind === 'deployment' && row.release_id === releaseId) ?? null;
}
