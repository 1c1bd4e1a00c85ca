import { Plus, RefreshCw } from 'lucide-react';
import { useEffectEvent, useId, useLayoutEffect, useState } from 'react';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { Button, IconButton } from '../../../components/pieces/button.tsx';
import { KeyCap } from '../../../components/pieces/key-cap.tsx';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { TabPanel, Tabs } from '../../../components/pieces/tabs.tsx';
import { UnreadBanner } from '../../../components/pieces/unread-banner.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import type { LensProps } from '../lenses.ts';
import { useWorkspace } from '../workspace.ts';
import { CreateWorkOrderForm } from './create/create-work-order-form.tsx';
import { EMPTY_ORDER, orderFromDraft } from './create/new-order.ts';
import { WorkOrderDetail } from './order/work-order-detail.tsx';
import { useWorkOrders } from './order-queries.ts';
import { coreLanes } from './order-words.ts';
import { useOrderChoice } from './queue/use-order-choice.ts';
import { WorkOrderQueue } from './queue/work-order-queue.tsx';
import styles from './work-orders-lens.module.css';

/** The site's changes for coding agents: written here, followed here until they are live. */
export function WorkOrdersLens({ siteUid }: LensProps) {
  const { kept, keep, workflowFocus, focusNonce } = useWorkspace();
  const { workOrderDraft } = kept;
  const query = useWorkOrders(siteUid);
  const orders = query.data?.workOrders;
  const choice = useOrderChoice(orders);
  const { selected } = choice;
  const [newOrder, setNewOrder] = useState(EMPTY_ORDER);
  const [isWriting, setIsWriting] = useState(false);
  const { confirm, dialog } = useConfirm();
  const panelId = useId();

  const showAsked = useEffectEvent(() => {
    const [, asked] = workflowFocus?.split(inboxFocus.workOrder('')) ?? [];
    if (asked) choice.show(asked);
  });
  useLayoutEffect(() => showAsked(), [workflowFocus, focusNonce]);

  const takeDraft = useEffectEvent(() => {
    if (!workOrderDraft) return;
    setNewOrder(orderFromDraft(workOrderDraft));
    setIsWriting(true);
    keep({ workOrderDraft: null });
  });
  useLayoutEffect(() => takeDraft(), [workOrderDraft]);

  return (
    <div className={styles.lens}>
      <div className={styles.bar}>
        <Button icon={Plus} aria-expanded={isWriting} onClick={() => setIsWriting(!isWriting)}>
          Create Work Order
        </Button>
        <IconButton icon={RefreshCw} label="Reload work orders" onClick={query.reload} />
      </div>
      {query.error && (
        <UnreadBanner retry="Try again" onRetry={query.reload}>
          {query.error.message}
        </UnreadBanner>
      )}
      {isWriting && (
        <CreateWorkOrderForm
          siteUid={siteUid}
          order={newOrder}
          onChange={setNewOrder}
          onCreated={(id) => {
            setIsWriting(false);
            choice.show(id);
          }}
          onClose={() => setIsWriting(false)}
        />
      )}
      <Tabs
        label="Work Order lanes"
        tabs={coreLanes(orders)}
        selected={choice.lane}
        onSelect={choice.chooseLane}
        panel={panelId}
      />
      <TabPanel id={panelId} tab={choice.lane} className={styles.work}>
        <WorkOrderQueue query={query} choice={choice} />
        {selected ? (
          <WorkOrderDetail key={selected.id} order={selected} confirm={confirm} />
        ) : (
          <EmptyState title="No Work Order selected">
            Create a Work Order from here or press <KeyCap>w</KeyCap> on any Opportunity or Finding to turn
            diagnosis into a verified release.
          </EmptyState>
        )}
      </TabPanel>
      {dialog}
    </div>
  );
}
