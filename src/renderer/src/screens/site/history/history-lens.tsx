import { useEffectEvent, useLayoutEffect } from 'react';
import { EmptyState } from '../../../components/pieces/section-state.tsx';
import { SiteWatchlist } from '../../../components/watches/site-watchlist.tsx';
import type { LensProps } from '../lenses.ts';
import { useWorkspace } from '../workspace.ts';
import { readHistoryFocus } from './history-focus.ts';

export function HistoryLens({ siteUid }: LensProps) {
  const { kept, keep, workflowFocus, focusNonce } = useWorkspace();
  const { historyView } = kept;

  const showAsked = useEffectEvent(() => {
    const asked = readHistoryFocus(workflowFocus);
    if (asked) keep({ historyView: asked.view });
  });
  // Before it is painted, so that no other section flashes up.
  useLayoutEffect(() => showAsked(), [workflowFocus, focusNonce]);

  if (historyView === 'Watchlist') return <SiteWatchlist siteUid={siteUid} />;
  return <EmptyState title="Not built yet">{historyView} of the site’s history will stand here.</EmptyState>;
}
