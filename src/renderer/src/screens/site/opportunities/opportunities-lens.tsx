import { EmptyState } from '../../../components/pieces/section-state.tsx';

export function OpportunitiesLens() {
  return (
    <EmptyState title="Not built yet">
      What could bring more clicks, and what was found on the pages will stand here.
    </EmptyState>
  );
}
