import type { LocalMaps } from '#bridge/records/local-maps.ts';
import type { Provenance } from '#bridge/records/provenance.ts';
import type {
  CannibalisationPair,
  NextAction,
  QuickWin,
  SiteOpportunities,
} from '#bridge/records/site-opportunities.ts';
import type { GscSegmentBucket, SiteTimeline, TimelineRange } from '#bridge/records/site-timeline.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { SearchSegments, TopAction } from '#shared/daemon-registry/outputs/flight-parts.ts';
import type { Cannibalisation, LensRunProvenance } from '#shared/daemon-registry/outputs/site-lenses.ts';
import { parseJson } from '#shared/parse-json.ts';
import { SEGMENT_LABELS } from '#shared/segment-labels.ts';
import { sum } from '#shared/timeline/known-values.ts';
import type { AppHandlers, Daemon } from './app-handlers.ts';

export const LENS_RANGE_DAYS: Readonly<Record<TimelineRange, number>> = {
  '28d': 28,
  '90d': 90,
  '16m': 485,
  all: 3650,
};

export function siteLensHandlers(daemon: Daemon) {
  return {
    'site.timeline': async ({ siteUid, range }) => {
      const answer = await daemon.call('site.timeline', { siteUid, rangeDays: LENS_RANGE_DAYS[range] });
      return toTimelineDto(answer, range);
    },
    'site.opportunities': async ({ siteUid }) =>
      toOpportunitiesDto(await daemon.call('site.opportunities', { siteUid, rangeDays: 28 })),
    'site.aiVisibility': async ({ siteUid }) =>
      toAiVisibilityDto(await daemon.call('site.aiVisibility', { siteUid })),
    'site.localMaps': async ({ siteUid }) => toLocalMapsDto(await daemon.call('site.localMaps', { siteUid })),
  } satisfies Partial<AppHandlers>;
}

export function toTimelineDto(answer: DaemonOutput<'site.timeline'>, range: TimelineRange): SiteTimeline {
  const { gscCoverage, segments } = answer;
  const blobSha256 = answer.provenance.payloadBlobSha256;
  return {
    siteUid: answer.siteUid,
    range,
    startDate: answer.startDate,
    endDate: answer.endDate,
    filterScope: gscCoverage.filterScope,
    dailySeries: answer.timeline.map((day) => ({
      date: day.date,
      gscClicks: day.gscClicks,
      gscNonBrandClicks: day.gscNonBrandClicks,
      gscImpressions: day.gscImpressions,
      gscPosition: day.gscPosition,
      ga4OrganicSessions: day.ga4OrganicSessions,
      ga4RawEvents: day.ga4KeyEventsRaw,
      provenance: { source: 'gsc.db (dataState=final) + ga4', observedAt: day.date, blobSha256 },
    })),
    contentPins: answer.contentHashes
      .filter(({ changed }) => changed)
      .map((page) => ({
        date: page.observed_at.slice(0, 10),
        observedAt: page.observed_at,
        pageUrl: page.page_url,
        httpStatus: page.http_status,
        title: page.title,
        h1: page.h1,
        wordCount: page.word_count,
        rawHtmlSha256: page.raw_html_sha256,
        changedFields: ['raw_html_sha256'],
      })),
    segments: segmentBuckets(segments),
    annotations: answer.annotations,
    holidays: answer.holidays,
    holidayCoverage: answer.holidayCoverage,
    reconciliation: {
      propertyAnchorClicks: segments.propertyAnchorClicks,
      attributedQueryClicks: segments.attributedClicks,
      unattributedClicks: segments.unattributedClicks,
      pageAnchorImpressions: segments.pageAnchorImpressions,
      observedThrough: gscCoverage.dataThrough,
      coverageLabel: gscCoverage.label,
    },
    provenance: { source: 'gsc.db + ga4', observedAt: gscCoverage.dataThrough, blobSha256 },
    segmentClassification: {
      state: segments.classification,
      missingTerms: segments.missingTerms,
      note: segments.classificationNote,
    },
  };
}

function segmentBuckets(segments: SearchSegments): GscSegmentBucket[] {
  const isSorted = segments.classification !== 'not_classified';
  const buckets: GscSegmentBucket[] = segments.buckets.map(
    ({ segment, clicks, impressions, queryCount, shareClicksPct }) => ({
      segment,
      label:
        !isSorted && segment === 'general_service_guide' ? 'Not classified yet' : SEGMENT_LABELS[segment],
      clicks,
      impressions,
      clickSharePct: shareClicksPct,
      queryCount,
    }),
  );
  const { unattributedClicks, unattributedImpressions, unattributedSharePct } = segments;
  if (!unattributedClicks || unattributedClicks < 0) return buckets;
  return [
    ...buckets,
    {
      segment: 'unattributed',
      label: SEGMENT_LABELS.unattributed,
      clicks: Math.round(unattributedClicks),
      impressions: Math.max(0, Math.round(unattributedImpressions ?? 0)),
      clickSharePct: unattributedSharePct,
      queryCount: null,
    },
  ];
}

export function toOpportunitiesDto(answer: DaemonOutput<'site.opportunities'>): SiteOpportunities {
  const { dataThrough, provenance } = answer;
  const blobSha256 = provenance.payloadBlobSha256;
  return {
    siteUid: answer.siteUid,
    radar: answer.radar,
    quickWins: answer.quickWins.map((win, index): QuickWin => {
      const { low, high, basis, targetPositionBest, targetPositionWorst } = win.estimatedAdditionalClicks;
      return {
        id: `qw-${index}-${win.query}`,
        query: win.query,
        pageUrl: win.page,
        segment: win.segment,
        segmentWeight: win.segmentWeight,
        impressions: win.impressions,
        clicks: win.clicks,
        ctrPct: Number((100 * win.ctr).toFixed(2)),
        position: win.position,
        estimatedAdditionalClicks: { low, high, basis },
        targetPositionBest,
        targetPositionWorst,
        searchVolume: win.searchVolume,
        searchVolumeReason: win.searchVolume === null ? 'No keyword volume collected' : null,
        frozen: win.frozen,
        frozenUntil: win.freezeUntil,
        boosts: win.reason === '' ? [] : [win.reason],
        provenance: {
          source: 'gsc.db (unfiltered query×page)',
          observedAt: dataThrough,
          sampleSize: win.impressions,
          blobSha256,
        },
      };
    }),
    quickWinBasis: answer.quickWinBasis,
    cannibalisation: answer.cannibalisation.map((pair) => toPairDto(pair, blobSha256)),
    findings: answer.findings.map((finding) => ({
      id: finding.id,
      severity: ({ high: 'fail', medium: 'warn', info: 'info' } as const)[finding.severity],
      category: finding.kind,
      title: finding.title,
      url: finding.affectedUrl,
      detail: finding.detail,
      observedAt: finding.observedAt,
      provenance: { source: finding.kind, observedAt: finding.observedAt, blobSha256 },
    })),
    topActions: answer.topActions.map((action) => toNextActionDto(action, dataThrough, provenance)),
    observedThrough: dataThrough,
    lastSnapshotAt: answer.lastSnapshotAt,
  };
}

function toPairDto(pair: Cannibalisation, blobSha256: string | null): CannibalisationPair {
  const { primary, competing, observedThrough } = pair;
  const pages = [primary, ...competing];
  const weight = sum(pages.map(({ impressions }) => impressions));
  const weighted = sum(pages.map(({ impressions, position }) => position * impressions));
  const others = competing.length === 1 ? 'another URL' : `${competing.length} other URLs`;
  return {
    id: pair.id,
    query: pair.query,
    primaryUrl: primary.url,
    competingUrl: competing[0]?.url ?? primary.url,
    competingUrls: competing.map(({ url }) => url),
    primaryImpressions: Math.round(primary.impressions),
    competingImpressions: Math.round(sum(competing.map(({ impressions }) => impressions))),
    splitSharePct: pair.nonPrimarySharePct,
    avgPosition: weight === 0 ? null : Number((weighted / weight).toFixed(1)),
    recommendation: `${pair.nonPrimarySharePct}% of ${Math.round(pair.totalImpressions)} impressions land on ${others}. Choose one page for this query and point the others at it.`,
    frozen: pair.frozen,
    frozenUntil: pair.freezeUntil,
    observedThrough,
    provenance: {
      source: '@drumel/diagnose (cannibalisation, US$0)',
      observedAt: observedThrough,
      blobSha256,
    },
  };
}

export function toNextActionDto(
  { rank, kind, title, targetUrl, rationale, estimatedMonthlyClicks, frozen, freezeUntil }: TopAction,
  dataThrough: string | null,
  { payloadBlobSha256: blobSha256 }: LensRunProvenance,
): NextAction {
  return {
    id: `act-${rank}-${kind}`,
    rank,
    kind,
    title,
    targetUrl,
    estimatedMonthlyClicks,
    // Without it, a page frozen without an end would seem free.
    frozen,
    frozenUntil: freezeUntil,
    rationale,
    provenance: { source: '@drumel/diagnose (deterministic, US$0)', observedAt: dataThrough, blobSha256 },
  };
}

export function toAiVisibilityDto(answer: DaemonOutput<'site.aiVisibility'>) {
  const { bing } = answer;
  const status = (allowed: boolean | null) =>
    allowed === null ? 'unknown' : allowed ? 'allowed' : 'blocked';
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

type Observation = DaemonOutput<'site.localMaps'>['latestByTarget'][number];

export function toLocalMapsDto(answer: DaemonOutput<'site.localMaps'>): LocalMaps {
  const latest = new Map<number, Observation>();
  for (const seen of answer.latestByTarget) {
    if (seen.target_id !== null && !latest.has(seen.target_id)) latest.set(seen.target_id, seen);
  }
  const { gridCenter } = answer;
  return {
    siteUid: answer.siteUid,
    hasGbp: answer.hasGbp,
    hasLocalGrid: answer.hasLocalGrid,
    isSabHiddenAddress: answer.isSabHiddenAddress,
    targets: answer.targets.map((target) => {
      const seen = latest.get(target.id);
      return {
        id: target.id,
        queryText: target.query_text,
        kind: target.kind,
        locationLabel: target.location_name || seen?.location_label || null,
        locationCoordinate: target.location_coordinate || seen?.location_coordinate || null,
        latestRankPos: seen?.rank_pos ?? null,
        latestObservedDate: seen?.observed_date ?? null,
        ownRating: seen?.own_rating ?? null,
        ownReviews: seen?.own_reviews ?? null,
        top3Competitors: jsonList(seen?.top3_competitors_json).slice(0, 3).map(toCompetitor),
        provenance: rankProvenance('dfs_maps', seen),
      };
    }),
    gridCostPreview: null,
    gridCenter: gridCenter && {
      label: gridCenter.label,
      lat: gridCenter.lat,
      lng: gridCenter.lng,
      radiusKm: gridCenter.radiusKm,
      gridSize: gridCenter.gridSize,
    },
    mapsQueries: activeQueries(answer.targets.filter(({ kind }) => kind === 'maps_grid')),
  };
}

function toCompetitor(element: unknown) {
  const fields = (typeof element === 'object' && element ? element : {}) as Record<string, unknown>;
  const text = (name: string) => (typeof fields[name] === 'string' ? fields[name] : null);
  const number = (name: string) => (typeof fields[name] === 'number' ? fields[name] : null);
  return {
    name: text('name') ?? text('title'),
    rank: number('rank') ?? number('rank_absolute'),
    rating: number('rating'),
    reviews: number('reviews'),
  };
}

function rankProvenance(kind: string, seen: Observation | undefined): Provenance {
  return {
    source: `rank_observations (${kind})`,
    observedAt: seen?.observed_at ?? null,
    paidMicros: seen?.cost_micros ?? null,
  };
}

function activeQueries(targets: readonly { query_text: string; active: number }[]): string[] {
  return [...new Set(targets.filter(({ active }) => active !== 0).map(({ query_text }) => query_text))];
}

function jsonList(text: string | null | undefined): unknown[] {
  const list = parseJson(text ?? '');
  return Array.isArray(list) ? list : [];
}

function rounded(value: number | null): number | null {
  return value === null ? null : Math.round(value);
}
