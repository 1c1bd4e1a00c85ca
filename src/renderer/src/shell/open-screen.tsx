import type { PortfolioRow } from '#bridge/records/portfolio-row.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { NotBuilt } from '../screens/not-built.tsx';
import { PortfolioScreen } from '../screens/portfolio/portfolio-screen.tsx';
import { ProspectsScreen } from '../screens/prospects/prospects-screen.tsx';
import { SettingsScreen } from '../screens/settings/settings-screen.tsx';
import { SiteScreen } from '../screens/site/site-screen.tsx';
import type { ThemeMode } from './theme/theme.ts';
import type { Places } from './use-whereabouts.ts';

interface OpenScreenProps {
  places: Places;
  sites: readonly PortfolioRow[];
  themeMode: ThemeMode;
  onChangeTheme: (mode: ThemeMode) => void;
  onOpenSetup: () => void;
}

/** The one screen that is open, with what was asked for in it. */
export function OpenScreen({ places, sites, themeMode, onChangeTheme, onOpenSetup }: OpenScreenProps) {
  const { siteUid, current, focusRequest, change, openSite, openSettings } = places;
  const focus = current?.focus ?? null;
  const nonce = focus ? focusRequest?.nonce : undefined;

  switch (places.destination) {
    case 'inbox':
      return <NotBuilt title="Inbox" what="What needs you across every site" />;
    case 'portfolio':
      return <PortfolioScreen onSelectSite={openSite} />;
    case 'site': {
      const isBriefing = focus === inboxFocus.investigationWeek;
      return (
        <SiteScreen
          sites={sites}
          siteUid={siteUid}
          lens={places.siteLens}
          opportunityUrl={isBriefing ? focusRequest?.opportunityUrl : undefined}
          weeklyInvestigation={isBriefing}
          workflowFocus={focus}
          pageChangeDay={/^page-changes:(\d{4}-\d\d-\d\d)$/.exec(focus ?? '')?.[1]}
          focusNonce={focusRequest?.nonce}
          onSelectSite={(uid) => change({ siteUid: uid })}
          onSelectLens={(siteLens) => change({ siteLens })}
          onOpenSiteSettings={() => openSettings('profile')}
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
      return (
        <SettingsScreen
          sites={sites}
          activeSiteUid={siteUid}
          group={places.settingsGroup}
          onSelectSite={(uid) => change({ siteUid: uid })}
          onSelectGroup={(settingsGroup) => change({ settingsGroup })}
          themeMode={themeMode}
          onChangeTheme={onChangeTheme}
          onOpenSetup={onOpenSetup}
        />
      );
  }
}
