import { useEffectEvent, useLayoutEffect } from 'react';
import { SiteWatchlist } from '../../../components/watches/site-watchlist.tsx';
import type { LensProps } from '../lenses.ts';
import { RivalsPanel } from '../rivals/monitor/rivals-panel.tsx';
import { useWorkspace } from '../workspace.ts';
import { SiteExperiments } from './experiments/site-experiments.tsx';
import { readHistoryFocus } from './history-focus.ts';
import { HistoryWorkspace } from './history-workspace.tsx';

export function HistoryLens({ siteUid }: LensProps) {
  const { kept, keep, workflowFocus, focusNonce } = useWorkspace();
  const { historyView } = kept;
  const asked = readHistoryFocus(workflowFocus);
  const week = asked?.view === 'Overview' ? asked : null;

  const showAsked = useEffectEvent(() => {
    if (asked) keep({ historyView: asked.view });
  });
  // Before it is painted, so that no other section flashes up.
  useLayoutEffect(() => showAsked(), [workflowFocus, focusNonce]);

  return (
    <>
      {/* Stays while another section is shown, so that it comes back as it was left. */}
      <div hidden={historyView !== 'Overview' && historyView !== 'Health'}>
        <HistoryWorkspace
          key={week ? `${week.lastDay} ${focusNonce}` : 'latest'}
          siteUid={siteUid}
          view={historyView === 'Health' ? 'Health' : 'Overview'}
          initialDate={week?.lastDay ?? undefined}
          initialDays={week ? 7 : 28}
          onOpenHealth={() => keep({ historyView: 'Health' })}
        />
      </div>
      {historyView === 'Watchlist' && <SiteWatchlist siteUid={siteUid} />}
      {historyView === 'Rivals' && <RivalsPanel siteUid={siteUid} />}
      {historyView === 'Experiments' && (
        <SiteExperiments
          key={focusNonce}
          siteUid={siteUid}
          releaseId={asked?.view === 'Experiments' ? asked.releaseId : undefined}
        />
      )}
    </>
  );
}
