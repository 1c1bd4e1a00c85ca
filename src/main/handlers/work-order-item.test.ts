import { expect, test } from 'vitest';
import type { WorkOrderDto } from '#shared/daemon-registry/outputs/work-orders.ts';
import { toWorkOrderItem } from './work-order-item.ts';

const STORED = {
  target_urls_json: '["/prices"]',
  redirect_rules_json: '{}',
  acceptance_checks_json: 'not JSON',
  claim_audit_json: null,
  canary_result_json: '7',
  url_inspection_json: null,
  scope_json: null,
} as WorkOrderDto;

test.each<[Partial<WorkOrderDto>, object]>([
  [
    {},
    {
      ...{ target_urls: ['/prices'], redirect_rules: [], acceptance_checks: [], scope: null },
      ...{ claim_audit: null, canary_result: null, url_inspection_summary: null },
    },
  ],
  [{ scope_json: '[]' }, { scope: [] }],
  [{ scope_json: '["src/**"]' }, { scope: ['src/**'] }],
  [{ claim_audit_json: '{}' }, { claim_audit: { passed: false, verifiedCount: 0, findings: [] } }],
  [
    { claim_audit_json: '{"passed":1,"findings":[{"status":"pending"}]}' },
    {
      claim_audit: {
        passed: true,
        findings: [
          { category: 'claim', extracted: '', status: 'unverified', matchedFactKey: null, detail: '' },
        ],
      },
    },
  ],
  [
    { url_inspection_json: '{"coverageState":"Indexed","verdict":"PASS"}' },
    { url_inspection_summary: 'Indexed' },
  ],
  [{ url_inspection_json: '{"verdict":"PASS"}' }, { url_inspection_summary: 'PASS' }],
  [
    { url_inspection_json: '{"dueAt":"2026-12-08T01:00:00Z"}' },
    { url_inspection_summary: 'Scheduled 2026-12-08' },
  ],
  [{ url_inspection_json: '{}' }, { url_inspection_summary: null }],
])('a Work Order stored with %j is shown with %j', (stored, shown) => {
  expect(toWorkOrderItem({ ...STORED, ...stored })).toMatchObject(shown);
});
