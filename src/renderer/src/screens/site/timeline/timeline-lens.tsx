import { EmptyState } from '../../../components/pieces/section-state.tsx';

export function TimelineLens() {
  return (
    <EmptyState title="Not built yet">
      The site’s days with its releases and their verdicts will stand here.
    </EmptyState>
  );
}
