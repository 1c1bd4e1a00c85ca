import type { ClaimAuditFinding, WorkOrderItem } from '#bridge/records/work-order-item.ts';
import type { WorkOrderDto } from '#shared/daemon-registry/outputs/work-orders.ts';
import { parseJson } from '#shared/parse-json.ts';
import { listIn } from './list-in.ts';

type Fields = Record<string, unknown>;

/** The stored Work Order with its lists and records read. What is damaged counts as none, so that the rest can be shown. */
export function toWorkOrderItem(order: WorkOrderDto): WorkOrderItem {
  return {
    ...order,
    target_urls: listIn(order.target_urls_json),
    redirect_rules: listIn(order.redirect_rules_json),
    acceptance_checks: listIn(order.acceptance_checks_json),
    claim_audit: toClaimAudit(recordIn(order.claim_audit_json)),
    canary_result: recordIn(order.canary_result_json) as WorkOrderItem['canary_result'],
    url_inspection_summary: inspectionInWords(recordIn(order.url_inspection_json)),
    scope: order.scope_json ? listIn(order.scope_json) : null,
  };
}

function toClaimAudit(audit: Fields | null): WorkOrderItem['claim_audit'] {
  if (!audit) return null;
  const findings: Fields[] = Array.isArray(audit.findings) ? audit.findings : [];
  return {
    passed: Boolean(audit.passed),
    verifiedCount: Number(audit.verifiedCount ?? 0),
    unverifiedCount: Number(audit.unverifiedCount ?? 0),
    findings: findings.map(({ category, extracted, status, matchedFactKey, detail }) => ({
      category: String(category ?? 'claim'),
      extracted: String(extracted ?? ''),
      status: status === 'verified' || status === 'mismatch' ? status : 'unverified',
      matchedFactKey: (matchedFactKey ?? null) as ClaimAuditFinding['matchedFactKey'],
      detail: String(detail ?? ''),
    })),
  };
}

function inspectionInWords(inspection: Fields | null): string | null {
  if (!inspection) return null;
  const { coverageState, verdict, dueAt } = inspection as Record<string, string | null | undefined>;
  return coverageState ?? verdict ?? (dueAt ? `Scheduled ${dueAt.slice(0, 10)}` : null);
}

function recordIn(json: string | null): Fields | null {
  const value = parseJson(json ?? 'null');
  return typeof value === 'object' ? (value as Fields | null) : null;
}
