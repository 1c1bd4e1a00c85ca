import { EmptyState } from '../../../components/pieces/section-state.tsx';

export function InvestigationLens() {
  return (
    <EmptyState title="Not built yet">
      The pages and searches behind a loss of clicks will stand here.
    </EmptyState>
  );
}
