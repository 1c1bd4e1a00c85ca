import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { SiteWatchlist } from '../../../components/watches/site-watchlist.tsx';
import type { LensProps } from '../lenses.ts';
import { useWorkspace } from '../workspace.ts';

export function HistoryLens({ siteUid }: LensProps) {
  const { historyView } = useWorkspace().kept;
  if (historyView === 'Watchlist') return <SiteWatchlist siteUid={siteUid} />;
  return <EmptyState title="Not built yet">{historyView} of the site’s history will stand here.</EmptyState>;
}
