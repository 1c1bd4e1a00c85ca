import { useLayoutEffect, useRef } from 'react';
import { LiveAnnouncer } from './announce/live-announcer.tsx';
import styles from './app.module.css';
import { useCall } from './bridge/use-call.ts';
import { Tooltips } from './components/pieces/tooltips.tsx';
import { OpenTargetContext } from './navigation/open-target.ts';
import { appTargetToHash } from './navigation/place.ts';
import { NotBuilt } from './screens/not-built.tsx';
import { PortfolioScreen } from './screens/portfolio/portfolio-screen.tsx';
import { LeftRail } from './shell/rail/left-rail.tsx';
import { OfflineGate } from './shell/offline/offline-gate.tsx';
import { OfflineState } from './shell/offline/offline-state.tsx';
import { ScreenBoundary } from './shell/screen-boundary.tsx';
import { useWhereabouts } from './shell/use-whereabouts.ts';

/** The window's root: its frame, and the one screen that is open. */
export function App() {
  // Tells the window at its start whether the service is there.
  useCall('app.status', {});
  const portfolio = useCall('portfolio.list', { group: 'all' }, { invalidateDomains: ['sites', 'runs'] });

  const { destination, current, openTarget, openSite, navigate } = useWhereabouts(
    portfolio.data?.rows[0]?.site_uid ?? null,
  );
  const main = useRef<HTMLElement>(null);
  const address = current && appTargetToHash(current);
  // Another place begins at its top.
  useLayoutEffect(() => {
    main.current?.scrollTo(0, 0);
  }, [address]);

  return (
    <OpenTargetContext value={openTarget}>
      <div className={styles.frame}>
        <LeftRail destination={destination} onSelectDestination={navigate} />
        <main ref={main} id="main-content" className={styles.sheet}>
          <OfflineState onRetry={portfolio.reload} />
          <OfflineGate>
            <ScreenBoundary key={destination}>
              {destination === 'portfolio' ? (
                <PortfolioScreen onSelectSite={openSite} />
              ) : (
                <NotBuilt destination={destination} />
              )}
            </ScreenBoundary>
          </OfflineGate>
        </main>
        <LiveAnnouncer />
        <Tooltips />
      </div>
    </OpenTargetContext>
  );
}
