import type { AlertRow } from '#engine/storage/workspace/alerts.ts';
import type { SiteFetchRow } from '#engine/storage/workspace/site-fetches.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import type { AlertKind } from '#shared/alert-kinds.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { robotsInForce } from '../../sources/web/robots-access.ts';
import { trafficPages } from '../traffic-pages.ts';
import { baselineOf, type FetchedFile, isAccepted, isTurnedAway, recentFetches } from './fetched-files.ts';
import { judgeRobots } from './judge-robots.ts';
import { hasCollapsed, judgeSitemap } from './judge-sitemap.ts';
import { cannotRun, type Detector, type Judgement, keysOf } from './judgement.ts';
import { isAnswering } from './site-down.ts';

/** What a version shows that later ones aren't compared with before the owner has accepted it. */
const CONTESTED: readonly string[] = [
  'robots_removed',
  'robots_disallow_all',
  'robots_blocks_pages',
] satisfies AlertKind[];
/** Sitemaps that were not fetched with the others are no longer in use. */
const IN_USE_MS = 8 * HOUR_MS;

export const robotsAndSitemap: Detector = {
  name: 'robots_sitemap',
  judge(service, site, open): Judgement {
    const { workspace } = service.stores;
    const now = new Date();
    const [latest, ...earlier] = recentFetches(workspace, site, 'robots', now);
    if (!latest) return cannotRun('robots.txt has not been fetched in the last days.', open);
    const evaluatedAt = latest.fetched_at;
    if (!isAnswering(workspace, site)) {
      const text = 'The site itself gives no answer now.';
      return { evaluatedAt, conditions: [], undecided: keysOf(open), quiet: [{ code: 'site_down', text }] };
    }

    const robots = fileOf(workspace, [latest, ...earlier]);
    const isNamed = site.sitemap_url !== null || Boolean(robotsInForce(latest)?.sitemaps.length);
    // Where nobody names a sitemap, the usual place of one may answer with anything.
    const sitemaps = sitemapsInUse(workspace, site, now).filter(
      ({ latest, baseline }) => isNamed || baseline !== null || latest.url_count !== null,
    );
    const judged = [
      judgeRobots(robots, open, () => trafficPages(service, site)),
      ...sitemaps.map((sitemap) => judgeSitemap(sitemap, open)),
    ];
    const conditions = judged.flatMap((file) => file.conditions);
    const quiet = judged.flatMap((file) => file.quiet);
    const found = [...conditions.map(({ kind }) => kind), ...quiet.map(({ subject }) => subject!)];
    const contested = found.filter((kind) => CONTESTED.includes(kind));
    const isKnown =
      robots.baseline === null || contested.every((kind) => hasAccepted(workspace, open, [kind]));
    return {
      evaluatedAt,
      conditions,
      undecided: judged.flatMap((file) => file.undecided),
      quiet,
      baselines: [
        ...(isKnown && isNewRobots(robots) ? [latest.id] : []),
        ...sitemaps
          .filter((sitemap) => isNewSitemap(sitemap) || isAcceptedCollapse(workspace, open, sitemap))
          .map((sitemap) => sitemap.latest.id),
      ],
    };
  },
};

function sitemapsInUse(workspace: WorkspaceStore, site: SiteRow, now: Date): FetchedFile[] {
  const fetches = recentFetches(workspace, site, 'sitemap', now);
  const newest = Date.parse(fetches[0]?.fetched_at ?? '');
  return [...Map.groupBy(fetches, ({ url }) => url).values()]
    .map((ofOne) => fileOf(workspace, ofOne))
    .filter(({ latest }) => newest - Date.parse(latest.fetched_at) < IN_USE_MS);
}

function fileOf(workspace: WorkspaceStore, fetches: SiteFetchRow[]): FetchedFile {
  const latest = fetches[0]!;
  return { url: latest.url, latest, fetches, baseline: baselineOf(workspace, latest) };
}

function isNewRobots({ latest, baseline }: FetchedFile): boolean {
  if (isTurnedAway(latest) || robotsInForce(latest) === null) return false;
  return latest.body !== baseline?.body || latest.http_status !== baseline.http_status;
}

/** A sitemap is compared with its fullest version, so that it can't dwindle unnoticed. */
function isNewSitemap({ latest, baseline }: FetchedFile): boolean {
  return latest.url_count !== null && latest.url_count > (baseline?.url_count ?? -1);
}

function isAcceptedCollapse(
  workspace: WorkspaceStore,
  open: readonly AlertRow[],
  { url, latest, baseline }: FetchedFile,
): boolean {
  const ofSitemap = open.filter(({ evidence_json }) => JSON.parse(evidence_json).url === url);
  return hasCollapsed(latest, baseline) && hasAccepted(workspace, ofSitemap, ['sitemap_collapsed']);
}

function hasAccepted(
  workspace: WorkspaceStore,
  open: readonly AlertRow[],
  kinds: readonly string[],
): boolean {
  return open.some((alert) => kinds.includes(alert.kind) && isAccepted(workspace, alert));
}
