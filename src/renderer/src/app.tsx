/*
 * Puts the window together and owns the state that its parts share: where the user is, the sites,
 * the theme, the rail, and whether palette and drawer are open. The hooks run first and feed one
 * another, from service and portfolio to place, setup guide and history. One of three things is
 * then shown: recovery alone without the frame, the setup guide within the frame, or the open
 * screen. The parts get values and callbacks from here, so a move made in the rail, palette or
 * guide goes through the same `places`.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { SETUP_STEP_TITLES } from '#shared/setup/setup-step-titles.ts';
import { NoticeBoard } from './acts/notice-board.tsx';
import { LiveAnnouncer } from './announce/live-announcer.tsx';
import styles from './app.module.css';
import { useCall } from './bridge/use-call.ts';
import { useKeptFocus } from './components/keyboard/use-kept-focus.ts';
import { useReturnedFocus } from './components/keyboard/use-returned-focus.ts';
import { Tooltips } from './components/pieces/tooltips.tsx';
import { usePortfolio } from './components/site/use-portfolio.ts';
import { loadedLater } from './loaded-later.ts';
import { OpenTargetContext } from './navigation/open-target.ts';
import { appTargetToHash } from './navigation/place.ts';
import type { InboxPosition } from './screens/inbox/inbox-position.ts';
import { ActivityTapeDrawer } from './shell/activity/activity-tape-drawer.tsx';
import { breadcrumbOf } from './shell/breadcrumb.ts';
import { useWorkspaceHistory } from './shell/history/use-workspace-history.ts';
import { OfflineGate } from './shell/offline/offline-gate.tsx';
import { OfflineState } from './shell/offline/offline-state.tsx';
import { OutdatedService } from './shell/offline/outdated-service.tsx';
import { OpenScreen } from './shell/open-screen.tsx';
import { CommandPalette } from './shell/palette/command-palette.tsx';
import { paletteActions } from './shell/palette/palette-actions.ts';
import { LeftRail } from './shell/rail/left-rail.tsx';
import { useRailState } from './shell/rail/use-rail-state.ts';
import { ScreenBoundary } from './shell/screen-boundary.tsx';
import { resolveEffectiveTheme } from './shell/theme/theme.ts';
import { useTheme } from './shell/theme/use-theme.ts';
import { TopBar } from './shell/top-bar/top-bar.tsx';
import { useFrameShortcuts } from './shell/use-frame-shortcuts.ts';
import { useRecovery } from './shell/use-recovery.ts';
import { useServiceStatus } from './shell/use-service-status.ts';
import { useSetupGuide } from './shell/use-setup-guide.ts';
import { useWhereabouts } from './shell/use-whereabouts.ts';

/**
 * The import waits inside a function, so loading this module doesn't load the screen with it.
 */
const RecoveryScreen = loadedLater(
  async () => (await import('./screens/setup/recovery/recovery-screen.tsx')).RecoveryScreen,
);
const SetupScreen = loadedLater(async () => (await import('./screens/setup/setup-screen.tsx')).SetupScreen);

interface AppProps {
  /** Another mark than the product's own, at the top of the rail */
  brandMarkSrc?: string;
}

/** The window's root: its frame, and the one screen that is open. */
export function App({ brandMarkSrc }: AppProps) {
  const service = useServiceStatus();
  const settings = useCall('settings.get', {}, { invalidateDomains: ['policy'] });
  // Stays undefined until the portfolio has been read, which is not the same as having no sites.
  // `sites` blurs that difference, so whatever depends on it takes `rows` or `siteIds`.
  const rows = usePortfolio().data?.rows;
  const sites = rows ?? [];
  // The service's own count fills in until the rows are there. An empty portfolio gives 0, and
  // null means that neither source knows yet.
  const siteCount = rows?.length ?? service.status?.siteCount ?? null;

  // Memoised so that the hooks below get the same set until the rows change. A new one at each
  // render would look like a change to anything that compares it.
  const siteIds = useMemo(() => rows && new Set(rows.map(({ site_uid }) => site_uid)), [rows]);
  const places = useWhereabouts(siteIds);
  const { current, navigate, openSite, openSettings, openTarget } = places;
  // Undefined when no site is open, and also while the rows are still to come.
  const activeSite = sites.find(({ site_uid }) => site_uid === places.siteUid);
  // `setupOpen` has three values: the guide is told whether it is still null, which differs from
  // the false that closing writes.
  const setup = useSetupGuide(siteCount, places.setupOpen === null, () => places.change({ setupOpen: true }));
  // The guide shows only when it is open and its progress is known. Until both hold, the ordinary
  // screen stays.
  const setupProgress = places.setupOpen ? setup.progress : null;
  const recovery = useRecovery(service);
  // Gets null while the guide or recovery stands in for the screen, since `current` isn't what the
  // user sees then.
  const history = useWorkspaceHistory(
    setupProgress || recovery.status ? null : current,
    openTarget,
    siteIds ?? null,
  );
  // Kept here because the inbox screen is unmounted when another destination opens. As a ref, it
  // can be written without rendering the whole window again.
  const inboxPosition = useRef<InboxPosition | null>(null);
  const rail = useRailState();
  const theme = useTheme(settings.data?.theme);
  const [paletteOpen, setPaletteOpen] = useState(false);
  const [activityOpen, setActivityOpen] = useState(false);
  const toggleActivity = () => {
    // It would open behind the palette.
    setPaletteOpen(false);
    setActivityOpen(!activityOpen);
  };
  useFrameShortcuts({
    onToggleRail: rail.toggle,
    onTogglePalette: () => setPaletteOpen(!paletteOpen),
    onToggleActivity: toggleActivity,
  });

  const main = useRef<HTMLElement>(null);
  // A string, so the scrolling and focus below compare places by value: a new but equal `current`
  // doesn't count as a move.
  const address = current && appTargetToHash(current);
  const setupStep = setupProgress?.currentStep;
  // Another place begins at its top. Done while the last one is left, so that the next screen can lead further down.
  useLayoutEffect(() => () => main.current?.scrollTo(0, 0), [address, setupStep]);
  // A heading can't take focus without a `tabindex`, and -1 lets code focus it while keeping it
  // out of the Tab order. A screen without an `h1` gives nothing to focus.
  const keptFocus = useKeptFocus(() => {
    const heading = main.current?.querySelector('h1');
    heading?.setAttribute('tabindex', '-1');
    return heading;
  }, address);
  useReturnedFocus();

  /** A narrow window's rail closes once it has led somewhere. */
  const fromRail =
    <Args extends unknown[]>(go: (...args: Args) => void) =>
    (...args: Args) => {
      // Goes first and lets the rail react afterwards, with the arguments passed on unchanged.
      go(...args);
      rail.afterNavigate();
    };
  // Wrapped once and shared: the palette and the setup guide use it too, so the rail is also told
  // when they add a site.
  const addSite = fromRail(places.addSite);

  // Comes after all the hooks, which React needs in the same order at each render. This branch has
  // its own announcer and tooltips because it never reaches those of the frame.
  if (recovery.status) {
    return (
      <>
        <main id="main-content" className={styles.alone}>
          <ScreenBoundary>
            <RecoveryScreen
              status={recovery.status}
              onRecovered={service.reload}
              onRefresh={recovery.reload}
            />
          </ScreenBoundary>
        </main>
        <LiveAnnouncer />
        <Tooltips />
      </>
    );
  }
  // The boundary's key changes with the destination or on entering the guide, which mounts its
  // content anew. That also ends the old notices, since `NoticeBoard` creates its own on mounting
  // and gets no `about` here. Going from site to site within one destination keeps both. The
  // palette is mounted only while open, so it starts afresh each time, whereas the drawer stays
  // mounted and is told by `open`.
  return (
    <OpenTargetContext value={openTarget}>
      <div className={styles.frame} data-rail={rail.collapsed ? 'icons' : undefined}>
        <button type="button" className={styles.skip} onClick={() => main.current?.focus()}>
          Skip to the screen
        </button>
        <TopBar
          history={history}
          railCollapsed={rail.collapsed}
          onToggleRail={rail.toggle}
          breadcrumb={
            setupStep ? ['Setup guide', SETUP_STEP_TITLES[setupStep]] : breadcrumbOf(places, activeSite, rows)
          }
          onOpenPalette={() => setPaletteOpen(true)}
          activityOpen={activityOpen}
          onToggleActivity={toggleActivity}
          onOpenSettingsGroup={openSettings}
        />
        <LeftRail
          destination={setupProgress ? null : places.destination}
          onSelectDestination={fromRail(navigate)}
          onOpenAgents={fromRail(() => openSettings('agents'))}
          activeSiteUid={places.siteUid}
          onSelectSite={fromRail((siteUid: string) => openSite(siteUid))}
          onAddSite={addSite}
          brandMarkSrc={brandMarkSrc}
          themeMode={theme.mode}
          onChangeTheme={theme.change}
        />
        <main ref={main} id="main-content" className={styles.sheet} tabIndex={-1} {...keptFocus}>
          <OfflineState onRetry={service.reload} />
          <OutdatedService status={service.status} onRestarted={service.reload} />
          <ScreenBoundary key={setupProgress ? 'setup' : places.destination}>
            {setupProgress ? (
              <SetupScreen
                progress={setupProgress}
                onProgress={setup.setProgress}
                onClose={() => places.change({ setupOpen: false })}
                onOpenSettings={openSettings}
                onOpenPortfolioAdd={addSite}
                onOpenInbox={() => navigate('inbox')}
                onExploreSite={(siteUid, linked) => openSite(siteUid, linked ? 'investigation' : 'timeline')}
              />
            ) : (
              <OfflineGate>
                <NoticeBoard>
                  <OpenScreen
                    places={places}
                    inboxPosition={inboxPosition}
                    themeMode={theme.mode}
                    onChangeTheme={theme.change}
                    onOpenSetup={setup.openAgain}
                  />
                </NoticeBoard>
              </OfflineGate>
            )}
          </ScreenBoundary>
        </main>
        <ActivityTapeDrawer open={activityOpen} onClose={() => setActivityOpen(false)} />
        <LiveAnnouncer />
        {paletteOpen && (
          <CommandPalette
            sites={sites}
            actions={paletteActions({
              places,
              sites,
              activeSite,
              theme: resolveEffectiveTheme(theme.mode),
              onChangeTheme: theme.change,
              activityOpen,
              onToggleActivity: toggleActivity,
              isRailCollapsed: rail.collapsed,
              onToggleRail: rail.toggle,
              onAddSite: addSite,
              onOpenSetup: setup.openAgain,
            })}
            onOpenSite={openSite}
            onClose={() => setPaletteOpen(false)}
          />
        )}
        <Tooltips />
      </div>
    </OpenTargetContext>
  );
}
