import type { ComponentType } from 'react';
import type { ThemeMode } from '../../shell/theme/theme.ts';
import { AboutGroup } from './about/about-group.tsx';
import { AgentsGroup } from './agents/agents-group.tsx';
import { AlertsGroup } from './alerts/alerts-group.tsx';
import { ConnectionsGroup } from './connections/connections-group.tsx';
import { DataGroup } from './data/data-group.tsx';
import { SiteEnquiriesGroup } from './enquiries/site-enquiries-group.tsx';
import { SiteFactsGroup } from './facts/site-facts-group.tsx';
import type { SettingsGroupId, SiteGroupId } from './groups.ts';
import { JobsGroup } from './jobs/jobs-group.tsx';
import { SiteProfileGroup } from './profile/site-profile-group.tsx';
import { PublishingGroup } from './publishing/publishing-group.tsx';
import { SiteReleasesGroup } from './releases/site-releases-group.tsx';
import { SiteAgentsGroup } from './site-agents/site-agents-group.tsx';
import { SiteDataGroup } from './site-data/site-data-group.tsx';
import { SpendGroup } from './spend/spend-group.tsx';

/** A group reads what it shows, and acts by itself: `useAppSettings` has the workspace's settings. */
export interface GroupProps {
  /** The window's active site; null while there is none. */
  siteUid: string | null;
  /** The record that was asked for; null for the group itself. */
  focus: string | null;
  onSelectSite: (siteUid: string | null) => void;
  themeMode: ThemeMode;
  onChangeTheme: (mode: ThemeMode) => void;
  onOpenSetup: () => void;
}

/** A group about one site is only shown with one, and begins afresh with another. */
export interface SiteGroupProps extends GroupProps {
  siteUid: string;
}

type GroupComponents = {
  readonly [Id in SettingsGroupId]: ComponentType<Id extends SiteGroupId ? SiteGroupProps : GroupProps>;
};

/** What shows each group */
export const GROUP_COMPONENTS: GroupComponents = {
  profile: SiteProfileGroup,
  enquiries: SiteEnquiriesGroup,
  facts: SiteFactsGroup,
  releases: SiteReleasesGroup,
  site_agents: SiteAgentsGroup,
  site_data: SiteDataGroup,
  connections: ConnectionsGroup,
  spend: SpendGroup,
  alerts: AlertsGroup,
  publishing: PublishingGroup,
  agents: AgentsGroup,
  data: DataGroup,
  jobs: JobsGroup,
  about: AboutGroup,
};
