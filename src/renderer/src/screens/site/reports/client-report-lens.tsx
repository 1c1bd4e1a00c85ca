import { EmptyState } from '../../../components/pieces/section-state.tsx';

export function ClientReportLens() {
  return (
    <EmptyState title="Not built yet">The client’s weekly and monthly reports will stand here.</EmptyState>
  );
}
