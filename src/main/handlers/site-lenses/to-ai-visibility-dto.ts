/*
 * Reshapes the daemon's AI visibility answer for the window. Flags and figures that are null stay
 * null or become "unknown", so that missing data doesn't pass for a no or a zero.
 */
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import { activeQueries } from './active-queries.ts';
import { rankProvenance } from './rank-provenance.ts';

export function toAiVisibilityDto(answer: DaemonOutput<'site.aiVisibility'>) {
  const { bing } = answer;
  // Null must be tested first: it is falsy and would otherwise read as "blocked".
  const status = (allowed: boolean | null) =>
    allowed === null ? 'unknown' : allowed ? 'allowed' : 'blocked';
  // For the aio flags, 0 is false and any other number true. The crawler rules all share one
  // observation time, and Bing counts as connected once it has a site URL, even with no figures.
  return {
    siteUid: answer.siteUid,
    crawlerRules: answer.crawlers.map(({ bot, allowed, rule }) => ({
      agent: bot,
      status: status(allowed) as 'allowed' | 'blocked' | 'unknown',
      directive: rule,
      observedAt: answer.robotsObservedAt,
    })),
    aioObservations: answer.serpObservations.map((seen) => ({
      id: `aio-${seen.id}`,
      query: seen.query_text,
      observedDate: seen.observed_date,
      aioPresent: seen.aio_present === null ? null : seen.aio_present !== 0,
      aioCited: seen.aio_cited === null ? null : seen.aio_cited !== 0,
      rankPos: seen.rank_pos,
      matchedUrl: seen.matched_url,
      costMicros: seen.cost_micros,
      provenance: rankProvenance('dfs_serp', seen),
    })),
    bingStatus: {
      connected: bing.siteUrl !== null,
      indexedUrls: rounded(bing.indexedPages),
      lastObservedAt: bing.observedDate,
      clicks: rounded(bing.clicks),
      impressions: rounded(bing.impressions),
    },
    dryRunSerpAioMicros: null,
    trackedSerpQueries: activeQueries(answer.serpTargets),
  };
}

/**
 * Math.round(null) would give 0, so null is returned before rounding.
 */
function rounded(value: number | null): number | null {
  return value === null ? null : Math.round(value);
}
