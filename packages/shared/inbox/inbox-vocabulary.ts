/** The places that Inbox entries, notifications and links open, and the words of the Inbox and of site health. */

/** The screens that are of the whole workspace. */
export const WORKSPACE_SCREENS = ['inbox', 'portfolio', 'prospects'] as const;

/** The lenses of a site's screen. */
export const INBOX_SITE_LENSES = [
  'timeline',
  'history',
  'opportunities',
  'investigation',
  'work_orders',
  'reports',
  'ai',
  'local',
] as const;

export type InboxSiteLens = (typeof INBOX_SITE_LENSES)[number];

export const INBOX_SETTINGS_TABS = ['profile', 'facts', 'releases', 'data_auth', 'daemon_mcp'] as const;

export type InboxSettingsTab = (typeof INBOX_SETTINGS_TABS)[number];

export const INBOX_VIEWS = ['open', 'snoozed', 'dismissed'] as const;

export type InboxView = (typeof INBOX_VIEWS)[number];

/** How urgent an entry can be, the most urgent first. */
export const PRIORITIES = ['high', 'medium', 'info'] as const;

/** The health of a site, and of each of its checks. A check may be off besides. */
export const SITE_HEALTH_STATES = ['ok', 'attention', 'stopped', 'unknown'] as const;

export type SiteHealthState = (typeof SITE_HEALTH_STATES)[number];

export const SITE_HEALTH_CHECK_KEYS = [
  'answering',
  'search_console',
  'ga4',
  'page_speed',
  'crawl',
  'indexable',
] as const;

export type SiteHealthCheckKey = (typeof SITE_HEALTH_CHECK_KEYS)[number];
