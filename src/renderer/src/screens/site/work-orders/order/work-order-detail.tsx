/*
 * Puts together everything about one order: its facts, release actions, pipeline, addresses,
 * preview, checks, exported brief, agent panel, scope, claims and live check. The order comes in
 * as a prop and is passed down to the parts, while the submission is queried here for its note and
 * again by the pipeline for the build. What must outlast this order's detail goes up through
 * onShare and comes back in shared.
 */
import type { WorkOrderItem } from '#bridge/records/work-order-item.ts';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';
import type { Confirm } from '../../../../components/pieces/use-confirm.tsx';
import { WorkOrderAgentPanel } from '../agent/work-order-agent-panel.tsx';
import { useSubmission } from '../order-queries.ts';
import { statusMeta } from '../order-words.ts';
import { type Brief, ExportedBrief } from '../release/exported-brief.tsx';
import { LiveCheckCard } from '../release/live-check-card.tsx';
import { MergeAction } from '../release/merge-action.tsx';
import { PreviewControls } from '../release/preview-controls.tsx';
import { ReleaseActs } from '../release/release-acts.tsx';
import { ClaimDiffInspector } from './claim-diff-inspector.tsx';
import { LifecyclePipeline } from './lifecycle-pipeline.tsx';
import styles from './work-order-detail.module.css';
import { WorkOrderScopeEditor } from './work-order-scope-editor.tsx';

interface WorkOrderDetailProps {
  order: WorkOrderItem;
  /**
   * Not read in this component: it reaches MergeAction with the spread props, as onMerged does.
   * Renaming either one here breaks that link.
   */
  hasRepo: boolean;
  /** What the orders of the lens share: the last brief that was made, and where a preview is served. */
  shared: SharedByOrders;
  /**
   * Takes just the part that changed. The owner has to merge it, or a new brief would wipe the
   * preview address.
   */
  onShare: (part: Partial<SharedByOrders>) => void;
  onMerged: (id: string) => void;
  /**
   * Used in two places: handed to the agent panel by name and to MergeAction with the spread
   * props.
   */
  confirm: Confirm;
}

export interface SharedByOrders {
  /**
   * Belongs to the order named in its workOrderId. The detail shows it only when that is its own
   * id, so a brief made for one order is hidden under another and is there again on return, until
   * a newer one replaces it.
   */
  brief: Brief | null;
  /**
   * Not tied to an order: the address typed under one is offered under the next as well.
   */
  previewAddress: string;
}

/** The work is there, and nobody has said yet that it was merged. */
const MERGEABLE: ReadonlySet<WorkOrderItem['status']> = new Set(['pr_open', 'verifying', 'submitted']);

/** All of one order. Each order has a detail of its own, so that nothing typed for one is taken for another. */
export function WorkOrderDetail(props: WorkOrderDetailProps) {
  const { order, shared, onShare, confirm } = props;
  const { id, playbook_slug: playbook, claimed_by_agent: agent, branch_name: branch } = order;
  // Both lists are keyed by index when drawn, so equal entries do not clash. Without checks their
  // disclosure is left out, whereas the heading of the addresses stays and shows 0.
  const { target_urls: targets, acceptance_checks: checks } = order;
  // Undefined until the submission has loaded; the line of facts is then drawn without a note.
  const makerNote = useSubmission(order).data?.makerNote;
  // An order that nobody has claimed and that has no branch leaves empty values here. They are
  // filtered out before joining, so no separator is left hanging: ID and playbook remain, with one
  // dot between them.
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
        <p className={`small muted ${styles.facts}`}>
          {facts.filter(Boolean).join(' · ')}
          {makerNote && <b className="strong"> · {makerNote}</b>}
        </p>
        <ReleaseActs order={order} onBrief={(brief) => onShare({ brief })} />
        {MERGEABLE.has(order.status) && <MergeAction {...props} />}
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
        <PreviewControls
          title={order.title}
          address={shared.previewAddress}
          onAddress={(previewAddress) => onShare({ previewAddress })}
        />
        {checks.length > 0 && (
          <Disclosure className="small" summary={`Acceptance Checks (${checks.length})`}>
            <ul className={styles.checks}>
              {checks.map((check, index) => (
                <li key={index}>{check}</li>
              ))}
            </ul>
          </Disclosure>
        )}
        {shared.brief?.workOrderId === id && <ExportedBrief brief={shared.brief} />}
      </section>
      <WorkOrderAgentPanel workOrder={order} confirm={confirm} />
      <WorkOrderScopeEditor workOrder={order} />
      <ClaimDiffInspector claimAudit={order.claim_audit} workOrderStatus={order.status} />
      <LiveCheckCard siteUid={order.site_uid} check={order.canary_result} />
    </div>
  );
}
