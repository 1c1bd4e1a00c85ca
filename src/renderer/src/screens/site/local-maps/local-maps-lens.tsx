import { EmptyState } from '../../../components/pieces/section-state.tsx';

export function LocalMapsLens() {
  return <EmptyState title="Not built yet">Where the business stands on the map will stand here.</EmptyState>;
}
