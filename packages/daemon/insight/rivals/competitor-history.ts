import { all } from '#engine/storage/query.ts';
import type { PageContentHashRow } from '#engine/storage/workspace/page-content-hashes.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { normalizeDomain } from '#shared/canonical-text.ts';
import {
  type CompetitorHistory,
  type CompetitorPage,
  type CompetitorRanking,
  type CompetitorSnapshot,
  competitorPageStateSchema,
} from '#shared/competitors/competitor-history.ts';
import { pageKey } from '#shared/page-address.ts';
import { timeZoneOf } from '../../sites/day-of-site.ts';
import { ownAddresses } from '../../sites/own-hosts.ts';
import { requireSite } from '../../sites/require-site.ts';
import { withoutParameters } from '../../sites/without-parameters.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { type RivalSearch, type Shortlist, savedShortlists } from './saved-shortlists.ts';

export const MOST_PAGES_SENT = 60;
const MOST_RANKINGS = 8;

const COLUMNS = {
  title: 'title',
  heading: 'h1',
  wordCount: 'word_count',
  canonical: 'canonical_url',
} as const satisfies Record<CompetitorPage['fields'][number], keyof PageContentHashRow>;

const STATES = competitorPageStateSchema.options;

export type PageChecks = Omit<CompetitorPage, 'rankings' | 'omittedRankings'> & {
  /** The address by which searches know the page. Holds its parameters, and is not for showing. */
  key: string;
};

/** What changed on rivals' pages between the last two visits that worked, and where those pages stood in searches. */
export function competitorHistory(stores: TaskStores, siteUid: string): CompetitorHistory {
  const { workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  const pages = listPageChecks(stores, site);
  const { searches, isLimited } = savedShortlists(workspace, siteUid);
  return {
    siteUid,
    timeZone: timeZoneOf(site),
    total: pages.length,
    rankWindowLimited: isLimited,
    pages: pages.slice(0, MOST_PAGES_SENT).map(({ key, ...page }) => {
      const rankings = searches.flatMap((search) => rankingOf(key, search) ?? []);
      return {
        ...page,
        rankings: rankings.slice(0, MOST_RANKINGS),
        omittedRankings: Math.max(0, rankings.length - MOST_RANKINGS),
      };
    }),
  };
}

/**
 * Every page of a rival that was ever visited: those of the latest day first, and of one day those that changed. Other
 * reports count places in this order.
 */
export function listPageChecks(stores: TaskStores, site: SiteRow): PageChecks[] {
  const visits = all<PageContentHashRow>(
    stores.workspace.db,
    `SELECT * FROM page_content_hashes WHERE site_uid = :siteUid AND subject = 'competitor'
     ORDER BY observed_at DESC, page_url`,
    { siteUid: site.site_uid },
  );
  const isOwn = ownAddresses(stores, site);
  // A subdomain of the site can have been taken for a rival.
  const ofRivals = visits.filter(({ page_url }) => !isOwn(page_url));
  return [...Map.groupBy(ofRivals, ({ page_url }) => page_url).values()]
    .map(checksOf)
    .sort((a, b) => dayOf(b).localeCompare(dayOf(a)) || STATES.indexOf(a.state) - STATES.indexOf(b.state));
}

function dayOf({ lastCheckedAt }: PageChecks): string {
  return lastCheckedAt.slice(0, 10);
}

/** What the visits to one page tell, which come newest first. */
function checksOf(visits: PageContentHashRow[]): PageChecks {
  const latest = visits[0]!;
  const [after = null, before = null] = visits.filter(hasWorked);
  const fields = before && after ? changedFields(before, after) : [];
  const htmlChanged = before && after && before.raw_html_sha256 !== after.raw_html_sha256;
  const [was, is] = [before, after].map((visit) => shownCanonical(visit));
  return {
    ...withoutParameters(latest.page_url),
    key: pageKey(latest.page_url),
    domain: normalizeDomain(latest.page_url),
    state: !after
      ? 'unavailable'
      : !before
        ? 'baseline'
        : fields.length > 0
          ? 'changed'
          : htmlChanged
            ? 'review'
            : 'unchanged',
    fields,
    ...(fields.includes('canonical') && was === is && { canonicalQueryChanged: true as const }),
    htmlChanged,
    before: before && snapshot(before),
    after: after && snapshot(after),
    failedChecks: failuresSince(visits),
    lastCheckedAt: latest.observed_at,
    lastStatus: latest.http_status,
  };
}

function hasWorked({ http_status: status }: PageContentHashRow): boolean {
  return status >= 200 && status < 300;
}

/** Since the last visit that worked. When that is the latest one, between it and the one before. */
function failuresSince(visits: PageContentHashRow[]): number {
  const earlier = hasWorked(visits[0]!) ? visits.slice(1) : visits;
  const worked = earlier.findIndex(hasWorked);
  return worked < 0 ? earlier.length : worked;
}

function changedFields(before: PageContentHashRow, after: PageContentHashRow): CompetitorPage['fields'] {
  return (Object.keys(COLUMNS) as CompetitorPage['fields']).filter(
    (field) => before[COLUMNS[field]] !== after[COLUMNS[field]],
  );
}

function snapshot(visit: PageContentHashRow): CompetitorSnapshot {
  return {
    observedAt: visit.observed_at,
    title: visit.title,
    h1: visit.h1,
    canonical: shownCanonical(visit),
    wordCount: visit.word_count,
  };
}

function shownCanonical(visit: PageContentHashRow | null | undefined): string | null {
  return visit?.canonical_url ? withoutParameters(visit.canonical_url).url : null;
}

/** Null when neither of the search's two latest shortlists holds the page. */
function rankingOf(
  key: string,
  { kind, query, location, current, previous }: RivalSearch,
): CompetitorRanking | null {
  const now = placeOf(key, current);
  const then = previous && placeOf(key, previous);
  if (!now.isNamed && !then?.isNamed) return null;
  return {
    kind,
    query,
    location,
    homepageFallback: !now.isExact && !then?.isExact,
    before: previous && { observedAt: previous.observedAt, position: then!.position },
    after: { observedAt: current.observedAt, position: now.position },
  };
}

/** A result that gives only a domain may mean any of its pages. It is told of the home page, without its position. */
function placeOf(key: string, { results }: Shortlist) {
  const exact = results.find(({ url }) => url !== null && pageKey(url) === key);
  const isNamed = exact !== undefined || results.some(({ domain, url }) => !url && key === `${domain}/`);
  return { isNamed, isExact: exact !== undefined, position: exact?.position ?? null };
}
