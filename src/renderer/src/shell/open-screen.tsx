/*
 * Picks the screen for the current destination and wires it to the navigation state in places. A
 * focus request reaches a screen as a focus text plus a nonce, and each case translates these into
 * the props its screen understands. What a screen wants opened or changed goes back through the
 * callbacks of places, so no state is kept here. All screens but the Inbox are imported on demand.
 */
import type { RefObject } from 'react';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { loadedLater } from '../loaded-later.ts';
import type { InboxPosition } from '../screens/inbox/inbox-position.ts';
import { InboxScreen } from '../screens/inbox/inbox-screen.tsx';
import type { ThemeMode } from './theme/theme.ts';
import type { Places } from './use-whereabouts.ts';

// The Inbox comes with the window, which mostly opens with it.
const PortfolioScreen = loadedLater(
  async () => (await import('../screens/portfolio/portfolio-screen.tsx')).PortfolioScreen,
);
const SiteScreen = loadedLater(async () => (await import('../screens/site/site-screen.tsx')).SiteScreen);
const ProspectsScreen = loadedLater(
  async () => (await import('../screens/prospects/prospects-screen.tsx')).ProspectsScreen,
);
const SettingsScreen = loadedLater(
  async () => (await import('../screens/settings/settings-screen.tsx')).SettingsScreen,
);

interface OpenScreenProps {
  places: Places;
  /** Where the Inbox was left */
  inboxPosition: RefObject<InboxPosition | null>;
  themeMode: ThemeMode;
  onChangeTheme: (mode: ThemeMode) => void;
  onOpenSetup: () => void;
}

/**
 * Serves as the prefix that marks a focus on a single page: the site case tests for it and then
 * cuts it off by its length.
 */
const PAGE = inboxFocus.page('');

/** The one screen that is open, with what was asked for in it. */
export function OpenScreen({ places, inboxPosition, ...frame }: OpenScreenProps) {
  const { siteUid, current, focusRequest, change, openSite, openSettings } = places;
  const focus = current?.focus ?? null;
  // Without a focus the nonce is withheld, so an earlier request does not reach the Inbox or the
  // Prospects as a fresh one.
  const nonce = focus ? focusRequest?.nonce : undefined;

  switch (places.destination) {
    case 'inbox':
      // The opportunity nonce is set only when the focus is the opportunity inbox, while
      // focusNonce follows whichever focus is present. Opening an opportunity asks for its site
      // with the investigationWeek focus, which is the one that the site case below recognises as
      // a briefing.
      return (
        <InboxScreen
          position={inboxPosition}
          focusNonce={nonce}
          opportunityNonce={focus === 'opportunity-inbox' ? nonce : undefined}
          onOpenTarget={places.openTarget}
          onOpenSite={openSite}
          onOpenSettings={openSettings}
          onOpenPortfolioAdd={places.addSite}
          onOpenOpportunity={(uid, url) =>
            places.openTarget(
              { view: 'site', siteUid: uid, lens: 'investigation', focus: inboxFocus.investigationWeek },
              url,
            )
          }
        />
      );
    case 'portfolio':
      // The request to show the add form is handed over once: the screen reports that it has
      // consumed it and the flag is cleared. Otherwise the flag would stay set and be passed in
      // again on the next visit.
      return (
        <PortfolioScreen
          initialShowAdd={places.openAddSiteOnPortfolio}
          onConsumeInitialAdd={() => change({ openAddSiteOnPortfolio: false })}
          onSelectSite={openSite}
        />
      );
    case 'site': {
      const isBriefing = focus === inboxFocus.investigationWeek;
      // Whatever follows the prefix is the address of the page. Any other focus, or none, gives
      // undefined.
      const linkedPage = focus?.startsWith(PAGE) ? focus.slice(PAGE.length) : undefined;
      // The two sources of opportunityUrl exclude each other: a briefing takes it from the focus
      // request, a page link from the focus itself. pageChangeDay is the part after
      // "page-changes:", and the pattern checks only its shape of four, two and two digits, so a
      // month of 13 would pass. Here focusNonce comes straight from the request, even when there
      // is no focus.
      return (
        <SiteScreen
          siteUid={siteUid}
          lens={places.siteLens}
          opportunityUrl={isBriefing ? focusRequest?.opportunityUrl : linkedPage}
          weeklyInvestigation={isBriefing}
          workflowFocus={focus}
          pageChangeDay={/^page-changes:(\d{4}-\d\d-\d\d)$/.exec(focus ?? '')?.[1]}
          focusNonce={focusRequest?.nonce}
          onSelectSite={(uid) => change({ siteUid: uid })}
          onSelectLens={(siteLens) => change({ siteLens })}
          onOpenSiteSettings={() =>
            places.openTarget({ view: 'settings', group: 'profile', siteUid, focus: null })
          }
        />
      );
    }
    case 'prospects':
      return (
        <ProspectsScreen
          focusNonce={nonce}
          onOpenSite={openSite}
          onPromoted={openSite}
          onOpenSpendSettings={() => openSettings('spend')}
        />
      );
    case 'settings':
      // The theme and setup props travel in the rest object because this is the only screen that
      // uses them.
      return (
        <SettingsScreen
          activeSiteUid={siteUid}
          group={places.settingsGroup}
          focus={focus}
          onSelectSite={(uid) => change({ siteUid: uid })}
          onSelectGroup={(settingsGroup) => change({ settingsGroup })}
          themeMode={frame.themeMode}
          onChangeTheme={frame.onChangeTheme}
          onOpenSetup={frame.onOpenSetup}
        />
      );
  }
}
