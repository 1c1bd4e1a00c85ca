import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import type { InboxSettingsTab } from '#shared/inbox/inbox-vocabulary.ts';
import { ownEntry } from '#shared/own-entry.ts';

export interface SettingsGroup {
  id: SettingsGroupId;
  /** Whether it is about one site or the whole workspace */
  scope: 'site' | 'workspace';
  title: string;
  description: string;
  /** More words that the search finds it by */
  keywords: string;
}

export type SettingsGroupId = (typeof GROUPS)[number]['id'];
export type SiteGroupId = Extract<(typeof GROUPS)[number], { scope: 'site' }>['id'];

/** The settings by what the owner is trying to do, in the order shown. */
const GROUPS = [
  {
    id: 'profile',
    scope: 'site',
    title: 'Profile and data sources',
    description:
      'The site’s name, its group, its Google properties, code folder, spend limit, service areas, locations, tracked searches, time zone and public holiday state.',
    keywords:
      'name search console gsc ga4 analytics property repo repository folder brand regex budget cap business profile gbp geo grid service areas suburbs locations map tracked queries keywords time zone timezone public holidays state territory region',
  },
  {
    id: 'enquiries',
    scope: 'site',
    title: 'Enquiries',
    description:
      'Where this site’s enquiry receipts come from, the counts so far, and the verdict on each recent one.',
    keywords:
      'leads lead receipts worker sync token won pending lost spam qualified verdicts delivered forwarded webhook',
  },
  {
    id: 'facts',
    scope: 'site',
    title: 'Facts, proof and decisions',
    description: 'What is true about the business, proof of local jobs, and the decisions you have recorded.',
    keywords:
      'verified facts licence abn abr warranty proof of work jobs csv servicem8 tradify simpro site-facts.json decision log',
  },
  {
    id: 'releases',
    scope: 'site',
    title: 'Releases and freezes',
    description: 'Every logged release, its verdict, and whether its routes are frozen.',
    keywords: 'release verdict freeze lift routes sign off',
  },
  {
    id: 'site_agents',
    scope: 'site',
    title: 'Agent builds',
    description: 'How agents’ changes to this site are checked: CI results, or a local build you turn on.',
    keywords: 'build verification ci github checks local build sandbox agents work orders',
  },
  {
    id: 'site_data',
    scope: 'site',
    title: 'Export or remove',
    description: 'Save everything about this site to a file, or remove it and its data for good.',
    keywords: 'export zip csv delete remove purge site data',
  },
  {
    id: 'connections',
    scope: 'workspace',
    title: 'Sign-ins and keys',
    description:
      'Google sign-in, the system keyring, the PageSpeed Insights key, and optional keys for Bing and the ABN register.',
    keywords:
      'google oauth sign in sign out client id secret service account keyring secret store bing webmaster abr guid pagespeed page speed insights psi api key',
  },
  {
    id: 'spend',
    scope: 'workspace',
    title: 'Paid data and spend limits',
    description: 'The DataForSEO sign-in, and the limits that stop a paid run before it spends too much.',
    keywords: 'dataforseo dfs login password spend caps limits per run daily monthly us$ money cost',
  },
  {
    id: 'alerts',
    scope: 'workspace',
    title: 'Alerts and notifications',
    description: 'Desktop notifications, quiet hours, the morning digest and the optional webhook.',
    keywords: 'alerts notifications quiet hours digest webhook signed test',
  },
  {
    id: 'publishing',
    scope: 'workspace',
    title: 'Reports and publishing',
    description: 'Where client reports can be published, and which site each target belongs to.',
    keywords: 'publish targets reports cloudflare pages r2 s3 sftp upload client report host',
  },
  {
    id: 'agents',
    scope: 'workspace',
    title: 'Agents and MCP',
    description: 'Connect a coding agent, check its activity and try a read-only investigation.',
    keywords:
      'mcp command centre center activity first read verify agent profile test connection page_changes weekly_intelligence site_learning rival_monitor site_history next_best_action opportunity_watch impact_forecast explain_change client_brief weekly_review competitor_history citation_history verification_trail tokens bearer revoke claude codex t3 cursor antigravity windsurf snippets playbooks addendum work orders permissions access read only prompts briefing search changes sites_find portfolio_brief search_changes daily_brief organic_traffic investigate_search',
  },
  {
    id: 'data',
    scope: 'workspace',
    title: 'Backups and data',
    description:
      'Encrypted backups (by hand or every night), checking and restoring them, tidying storage, and importing an old portfolio.',
    keywords:
      'backup restore verify encrypted passphrase compaction storage blobs generations legacy import schedule nightly',
  },
  {
    id: 'jobs',
    scope: 'workspace',
    title: 'Background jobs',
    description:
      'What the background service is running or waiting to run, and how recent jobs ended and why.',
    keywords:
      'jobs queue queued running progress failed interrupted cancelled cancel stop scheduled runs snapshot backfill crawl paid spend us$ daemon background service',
  },
  {
    id: 'about',
    scope: 'workspace',
    title: 'Appearance and about',
    description:
      'The theme, the setup guide, the background service, its login service and MCP address, and third-party licences.',
    keywords:
      'theme dark light system appearance daemon socket port data directory licences attribution diagnostics setup guide first run welcome login service start at login systemd launchd task scheduler',
  },
] as const;

export const SETTINGS_GROUPS: readonly SettingsGroup[] = GROUPS;

const groupsById = new Map<unknown, SettingsGroup>(SETTINGS_GROUPS.map((group) => [group.id, group]));

/** The groups that now hold what links still look for in a tab, by their focus */
const GROUP_OF_FOCUS: Readonly<Record<string, SettingsGroupId>> = {
  [inboxFocus.backup]: 'data',
  [inboxFocus.spend]: 'spend',
  [inboxFocus.alertSettings]: 'alerts',
  [inboxFocus.googleSignIn]: 'connections',
  [inboxFocus.keyring]: 'connections',
  [inboxFocus.setting('enquiries')]: 'enquiries',
};

export function settingsGroupInfo(id: SettingsGroupId): SettingsGroup {
  return groupsById.get(id)!;
}

export function isSettingsGroupId(value: unknown): value is SettingsGroupId {
  return groupsById.has(value);
}

export function isSiteGroup(id: SettingsGroupId): id is SiteGroupId {
  return settingsGroupInfo(id).scope === 'site';
}

/** Links name one of five tabs: the group that holds what they lead to. */
export function groupForTab(tab: InboxSettingsTab, focus: string | null = null): SettingsGroupId {
  const group = focus && ownEntry(GROUP_OF_FOCUS, focus);
  if (group) return group;
  if (tab === 'data_auth') return 'connections';
  if (tab !== 'daemon_mcp') return tab;
  return focus?.startsWith('job:') ? 'jobs' : 'agents';
}

/** The groups in which every word occurs. */
export function searchSettingsGroups(query: string): SettingsGroupId[] {
  const words = query.toLowerCase().split(/\s+/);
  return SETTINGS_GROUPS.filter(({ title, description, keywords }) => {
    const text = `${title} ${description} ${keywords}`.toLowerCase();
    return words.every((word) => text.includes(word));
  }).map(({ id }) => id);
}
