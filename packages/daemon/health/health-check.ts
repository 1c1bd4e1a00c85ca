import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';
import type { SiteHealthCheck } from '#shared/daemon-registry/outputs/site-health.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';

/** What one check of a site's health found. Whatever it leaves out is unknown; without a target, it leads to the check. */
export type CheckResult = Pick<SiteHealthCheck, 'state' | 'detail'> &
  Partial<Omit<SiteHealthCheck, 'key' | 'label' | 'state' | 'detail'>>;

const LABELS: Readonly<Record<SiteHealthCheck['key'], string>> = {
  answering: 'Home page',
  search_console: 'Search Console',
  ga4: 'Google Analytics',
  page_speed: 'Page speed',
  crawl: 'Site crawl',
  indexable: 'Indexing',
};

export function healthCheck(
  { site_uid: siteUid }: SiteRow,
  key: SiteHealthCheck['key'],
  finding: CheckResult,
): SiteHealthCheck {
  return {
    key,
    label: LABELS[key],
    lastSuccessAt: null,
    lastAttemptAt: null,
    dataThrough: null,
    target: { view: 'site', siteUid, lens: 'timeline', focus: inboxFocus.check(key) },
    ...finding,
  };
}

/** A field of the site's own settings. */
export function siteSetting({ site_uid: siteUid }: SiteRow, field: keyof SiteRow): InboxTarget {
  return { view: 'settings', tab: 'profile', siteUid, focus: inboxFocus.setting(field) };
}

/** A place among the sign-ins and keys of the workspace. */
export function signInSetting(focus: string | null): InboxTarget {
  return { view: 'settings', tab: 'data_auth', siteUid: null, focus };
}
