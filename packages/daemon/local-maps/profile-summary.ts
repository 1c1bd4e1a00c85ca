import { all, get } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import type { GbpSummary } from '#shared/daemon-registry/outputs/local-sources.ts';
import { requireSite } from '../sites/require-site.ts';
import { FIRST_DAY, KEYWORD_IMPRESSIONS, METRIC_KEYS, type ProfileFigure } from './profile-metrics.ts';

export const SUMMARY_DAYS = 28;
/** As long as the month after theirs, and the days until Google has counted that. */
const TERMS_HOLD_DAYS = 45;
const MOST_KEYWORDS = 20;

type Source = NonNullable<GbpSummary['source']>;

interface Total {
  metric: string;
  /** Empty for what isn't counted by search term. */
  keyword: string;
  total: number;
}

/** The last four weeks of the source that goes on the longest, and the reviews that the latest map check counted. */
export function profileSummary(workspace: WorkspaceStore, siteUid: string): GbpSummary {
  requireSite(workspace, { siteUid });
  const latest = latestSource(workspace, siteUid);
  const totals = latest ? listTotals(workspace, siteUid, latest) : [];
  const totalOf = (name: ProfileFigure) =>
    totals.find(({ metric, keyword }) => metric === METRIC_KEYS[name] && keyword === '')?.total ?? null;
  const reviews = latestReviews(workspace, siteUid);
  return {
    siteUid,
    observedAt: latest?.day ?? null,
    source: latest?.source ?? null,
    ...(latest && { knownDays: countDays(workspace, siteUid, latest) }),
    calls: totalOf('calls'),
    directions: totalOf('directions'),
    websiteClicks: totalOf('websiteClicks'),
    reviewsCount: reviews?.own_reviews ?? null,
    avgRating: reviews?.own_rating ?? null,
    topKeywords: totals
      .filter(({ metric }) => metric === KEYWORD_IMPRESSIONS)
      .slice(0, MOST_KEYWORDS)
      .map(({ keyword, total }) => ({ keyword, impressions: total })),
  };
}

function latestSource({ db }: WorkspaceStore, siteUid: string): { source: Source; day: string } | null {
  return get(
    db,
    `SELECT source, max(observed_date) AS day FROM metric_observations
     WHERE site_uid = :siteUid AND source IN ('gbp_api', 'gbp_csv')
     GROUP BY source ORDER BY day DESC, source LIMIT 1`,
    { siteUid },
  );
}

/** An import can be of a few days only, or have one figure for days that go back further than four weeks. */
function countDays(
  { db }: WorkspaceStore,
  siteUid: string,
  { source, day }: { source: Source; day: string },
): number {
  const spans = all<{ first: string; last: string }>(
    db,
    `SELECT DISTINCT ${FIRST_DAY} AS first, observed_date AS last FROM metric_observations
     WHERE site_uid = :siteUid AND source = :source AND value_num IS NOT NULL AND metric_key <> :terms
       AND observed_date > :after`,
    { siteUid, source, terms: KEYWORD_IMPRESSIONS, after: addDays(day, -SUMMARY_DAYS) },
  );
  return new Set(spans.flatMap(({ first, last }) => datesBetween(first, last))).size;
}

/** The largest first. Google counts search terms by whole months, so its latest are older than its latest calls. */
function listTotals(
  { db }: WorkspaceStore,
  siteUid: string,
  { source, day }: { source: Source; day: string },
): Total[] {
  const figures = { siteUid, source, terms: KEYWORD_IMPRESSIONS };
  const { day: latestTerm } = get<{ day: string | null }>(
    db,
    `SELECT max(observed_date) AS day FROM metric_observations
     WHERE site_uid = :siteUid AND source = :source AND metric_key = :terms AND observed_date > :after`,
    { ...figures, after: addDays(day, -TERMS_HOLD_DAYS) },
  )!;
  return all(
    db,
    `SELECT metric_key AS metric, dimension_key AS keyword, sum(value_num) AS total FROM metric_observations
     WHERE site_uid = :siteUid AND source = :source AND value_num IS NOT NULL
       AND observed_date > iif(metric_key = :terms, :termsAfter, :after)
     GROUP BY metric, keyword ORDER BY total DESC, keyword`,
    {
      ...figures,
      after: addDays(day, -SUMMARY_DAYS),
      termsAfter: addDays(latestTerm ?? day, -SUMMARY_DAYS),
    },
  );
}

function latestReviews({ db }: WorkspaceStore, siteUid: string) {
  return get<{ own_reviews: number | null; own_rating: number | null }>(
    db,
    `SELECT own_reviews, own_rating FROM rank_observations
     WHERE site_uid = :siteUid AND kind IN ('maps_pin', 'local_pack')
       AND (own_reviews IS NOT NULL OR own_rating IS NOT NULL)
     ORDER BY observed_date DESC, id DESC LIMIT 1`,
    { siteUid },
  );
}
