import { EmptyState } from '../../../components/pieces/section-state.tsx';

export function AiVisibilityLens() {
  return <EmptyState title="Not built yet">How AI assistants speak of the site will stand here.</EmptyState>;
}
