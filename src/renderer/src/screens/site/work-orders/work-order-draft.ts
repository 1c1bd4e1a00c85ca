import type { BridgeInput } from '#bridge/bridge-types.ts';
import { useWorkspace } from '../workspace.ts';

type NewWorkOrder = BridgeInput<'workOrders.create'>;

/** A Work Order that another lens proposes. The owner completes it among the Work Orders. */
export interface WorkOrderDraft extends Pick<NewWorkOrder, 'kind' | 'title' | 'investigation'> {
  /** That of its kind when absent */
  playbookSlug?: string;
  targetUrl: string;
  rationale: string;
}

/** Takes a draft to the Work Orders. */
export function useDraftWorkOrder(): (draft: WorkOrderDraft) => void {
  const { keep, onSelectLens } = useWorkspace();
  return (workOrderDraft) => {
    keep({ workOrderDraft });
    onSelectLens('work_orders');
  };
}
