import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { useWorkspace } from '../workspace.ts';

export function WorkOrdersLens() {
  const { workOrderDraft } = useWorkspace().kept;
  return (
    <EmptyState title="Not built yet">
      Changes to the site for coding agents, and how they went, will stand here.
      {workOrderDraft && <p>Kept until then: {workOrderDraft.title}</p>}
    </EmptyState>
  );
}
