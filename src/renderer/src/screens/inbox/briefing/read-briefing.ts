import type { BriefingSite, DailyBriefing } from '#shared/briefing/daily-briefing.ts';
import type { DigestItem, DigestSummary } from '#shared/daemon-registry/outputs/alerts.ts';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { formatInt } from '../../../components/format/figures.ts';

export interface BriefingSources {
  /** Null for all sites */
  siteUid: string | null;
  /** The entries that the Inbox shows, in its order */
  entries: readonly InboxEntry[];
  digest: DigestSummary | undefined;
  page: DailyBriefing | undefined;
}

export interface Briefing {
  sites: readonly BriefingSite[];
  /** There are more sites than these. */
  isPaged: boolean;
  alerts: Readonly<Record<'opened' | 'worsened' | 'cleared' | 'needsDecision', readonly DigestItem[]>>;
  /** What became of alerts since the last digest; null while that is unknown. */
  headline: string | null;
  reviewFirst: InboxEntry | undefined;
  /** What matters most today, in one sentence */
  sentence: string | null;
}

/** What the briefing says about the sites that it shows, and no others. */
export function readBriefing({ siteUid, entries, digest, page }: BriefingSources): Briefing {
  const sites = page?.sites.filter((site) => siteUid === null || site.siteUid === siteUid) ?? [];
  const isPaged = page !== undefined && page.total > sites.length;
  const isOnPage = (uid: string | null) =>
    isPaged ? sites.some((site) => site.siteUid === uid) : siteUid === null || uid === siteUid;

  const scoped = (items: readonly DigestItem[] = []) => items.filter((item) => isOnPage(item.siteUid));
  const alerts = {
    opened: scoped(digest?.opened),
    worsened: scoped(digest?.worsened),
    cleared: scoped(digest?.cleared),
    needsDecision: scoped(digest?.needsDecision),
  };
  const [opened, worsened, cleared] = [alerts.opened, alerts.worsened, alerts.cleared].map(
    ({ length }) => length,
  ) as [number, number, number];
  const counted = `${opened} opened, ${worsened} worsened, ${cleared} cleared.`;
  const ofAllSites = digest?.empty ? 'No new, worsening or cleared alerts.' : digest?.headline;
  const headline = (digest && (siteUid === null && !isPaged ? ofAllSites : counted)) ?? null;

  const reviewFirst = entries.find(
    ({ severity, action, site_uid }) => severity !== 'info' && !action.command && isOnPage(site_uid),
  );
  const sentence =
    opened + worsened + cleared > 0
      ? headline
      : (largestMove(sites) ?? (reviewFirst && siteAndTitle(reviewFirst)) ?? headline);
  return { sites, isPaged, alerts, headline, reviewFirst, sentence };
}

export function siteAndTitle({ site_name, title }: InboxEntry): string {
  return [site_name, title].filter(Boolean).join(' · ');
}

/**
 * "Harbour Dental received 38 fewer Google clicks in the week to 7 Dec 2026." Clicks that may be another site's tell
 * nothing of this one.
 */
function largestMove(sites: readonly BriefingSite[]): string | undefined {
  const [mover] = sites
    .filter(({ search }) => !search.stale && !search.whoseSearches && search.change)
    .toSorted((a, b) => Math.abs(b.search.change!) - Math.abs(a.search.change!));
  if (!mover) return undefined;
  const { change, through } = mover.search;
  const size = Math.abs(change!);
  const clicks = `${formatInt(size)} ${change! > 0 ? 'more' : 'fewer'} Google ${size === 1 ? 'click' : 'clicks'}`;
  return `${mover.name} received ${clicks} in the week to ${formatCalendarDate(through)}.`;
}
