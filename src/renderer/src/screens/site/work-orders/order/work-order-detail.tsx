import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import { WorkOrderAgentPanel } from '../agent/work-order-agent-panel.tsx';
import { statusMeta } from '../order-words.ts';
import { ClaimDiffInspector } from './claim-diff-inspector.tsx';
import { LifecyclePipeline } from './lifecycle-pipeline.tsx';
import styles from './work-order-detail.module.css';
import { WorkOrderScopeEditor } from './work-order-scope-editor.tsx';

interface WorkOrderDetailProps {
  order: WorkOrderItem;
  confirm: Confirm;
}

/** All of one order. Each order has a detail of its own, so that nothing typed for one is taken for another. */
export function WorkOrderDetail({ order, confirm }: WorkOrderDetailProps) {
  const { id, playbook_slug: playbook, claimed_by_agent: agent, branch_name: branch } = order;
  const { target_urls: targets, acceptance_checks: checks } = order;
  const facts = [
    `ID: ${id}`,
    `Playbook: ${playbook}.md`,
    agent && `Agent: ${agent}`,
    branch && `Branch: ${branch}`,
  ];
  return (
    <div className={styles.detail}>
      <section aria-label={order.title}>
        <header>
          <h2 className="title">{order.title}</h2>
          <StatusBadge {...statusMeta(order.status)} />
        </header>
        <p className={`small muted ${styles.facts}`}>{facts.filter(Boolean).join(' · ')}</p>
        <LifecyclePipeline order={order} />
        <div className={styles.targets}>
          <h3 className="small muted">Target URLs ({targets.length})</h3>
          <ul>
            {targets.map((target, index) => (
              <li key={index} className="mono">
                {target}
              </li>
            ))}
          </ul>
        </div>
        {checks.length > 0 && (
          <Disclosure className="small" summary={`Acceptance Checks (${checks.length})`}>
            <ul className={styles.checks}>
              {checks.map((check, index) => (
                <li key={index}>{check}</li>
              ))}
            </ul>
          </Disclosure>
        )}
      </section>
      <WorkOrderAgentPanel workOrder={order} confirm={confirm} />
      <WorkOrderScopeEditor workOrder={order} />
      <ClaimDiffInspector claimAudit={order.claim_audit} workOrderStatus={order.status} />
    </div>
  );
}
