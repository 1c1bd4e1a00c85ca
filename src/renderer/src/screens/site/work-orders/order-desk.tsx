/*
 * Lays out the lanes, the queue and the selected order from a query, a choice and a bundle that
 * the caller owns. Picking a tab changes the lane through the choice, the queue works on that same
 * choice, and whichever order is selected fills the detail, with an empty state when there is
 * none. The detail is keyed by the order's id, so selecting another order mounts a fresh one and
 * drops its local state. A failed query adds a banner with a retry above, while the lanes and the
 * queue are still drawn.
 */
import { useId, useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { inWords } from '../../../bridge/in-words.ts';
import type { CallAnswer } from '../../../bridge/use-call.ts';
import { KeyCap } from '../../../components/pieces/key-cap.tsx';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { TabPanel, Tabs } from '../../../components/pieces/tabs.tsx';
import { UnreadBanner } from '../../../components/pieces/unread-banner.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { type SharedByOrders, WorkOrderDetail } from './order/work-order-detail.tsx';
import styles from './order-desk.module.css';
import { coreLanes } from './order-words.ts';
import type { OrderChoice } from './queue/use-order-choice.ts';
import { WorkOrderQueue } from './queue/work-order-queue.tsx';
import type { Bundle } from './release/use-bundle.ts';

interface OrderDeskProps {
  query: CallAnswer<BridgeResult<'workOrders.list'>>;
  choice: OrderChoice;
  bundle: Bundle;
  hasRepo: boolean;
}

/** The orders by lane, and beside them all of the one that is selected. */
export function OrderDesk({ query, choice, bundle, hasRepo }: OrderDeskProps) {
  const { lane, selected, chooseLane, select } = choice;
  // Held here and not in the detail, which is remounted for each order: the last brief and the
  // preview address outlive a change of selection. onShare merges a part into the state before it,
  // so handing over a new brief leaves the address as it was.
  const [shared, setShared] = useState<SharedByOrders>({ brief: null, previewAddress: '' });
  // The detail gets confirm, but the dialog itself is rendered at the end of the desk, outside the
  // keyed detail.
  const { confirm, dialog } = useConfirm();
  const panelId = useId();
  return (
    <>
      {query.error && (
        <UnreadBanner retry="Try again" onRetry={query.reload}>
          {inWords(query.error)}
        </UnreadBanner>
      )}
      <div className={styles.lanes}>
        <Tabs
          label="Work Order lanes"
          tabs={coreLanes(query.data?.workOrders, query.data?.total)}
          selected={lane}
          onSelect={chooseLane}
          panel={panelId}
        />
      </div>
      <TabPanel id={panelId} tab={lane} className={styles.desk}>
        <WorkOrderQueue query={query} choice={choice} ticked={bundle.ticked} onTick={bundle.tick} />
        {selected ? (
          <WorkOrderDetail
            key={selected.id}
            order={selected}
            hasRepo={hasRepo}
            shared={shared}
            onShare={(part) => setShared((before) => ({ ...before, ...part }))}
            onMerged={select}
            confirm={confirm}
          />
        ) : (
          <EmptyState title="No Work Order selected">
            Create a Work Order from here or press <KeyCap>w</KeyCap> on any Opportunity or Finding to turn
            diagnosis into a verified release.
          </EmptyState>
        )}
      </TabPanel>
      {dialog}
    </>
  );
}
