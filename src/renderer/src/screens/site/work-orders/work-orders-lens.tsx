import { EmptyState } from '../../../components/pieces/section-state.tsx';

export function WorkOrdersLens() {
  return (
    <EmptyState title="Not built yet">
      Changes to the site for coding agents, and how they went, will stand here.
    </EmptyState>
  );
}
