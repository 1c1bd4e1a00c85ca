/*
 * Reshapes the daemon's timeline answer for the window: daily search and visit figures, pins for
 * changed pages, segments and the click reconciliation. Most fields are copied under the window's
 * names. The segments go through segmentBuckets, which may relabel one and add another for clicks
 * that belong to no segment.
 */
import type { GscSegmentBucket, SiteTimeline, TimelineRange } from '#bridge/records/site-timeline.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { SearchSegments } from '#shared/daemon-registry/outputs/flight-parts.ts';
import { SEGMENT_LABELS } from '#shared/segment-labels.ts';

export function toTimelineDto(answer: DaemonOutput<'site.timeline'>, range: TimelineRange): SiteTimeline {
  const { gscCoverage, segments, whoseVisits } = answer;
  const { whoseSearches } = gscCoverage;
  const blobSha256 = answer.provenance.payloadBlobSha256;
  // The two whose fields are left out when empty. Only pages marked as changed become pins, and a
  // pin's date is the first ten characters of its timestamp: 2026-03-05T23:10:00Z gives
  // 2026-03-05, with no shift to local time. Each day's provenance carries that day, while the
  // whole answer's carries the date the search data reaches.
  return {
    siteUid: answer.siteUid,
    range,
    startDate: answer.startDate,
    endDate: answer.endDate,
    filterScope: gscCoverage.filterScope,
    ...(whoseSearches && { whoseSearches }),
    ...(whoseVisits && { whoseVisits }),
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
      stoppedReason: gscCoverage.stoppedReason,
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
  // Any state other than not_classified counts as sorted. Before sorting, only the
  // general_service_guide bucket gets the "Not classified yet" label; its segment key stays the
  // same, so code that goes by the key is unaffected.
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
  // A missing, zero or negative remainder adds no bucket. The test runs before rounding, so 0.3
  // clicks still add one, which then shows 0.
  if (!unattributedClicks || unattributedClicks < 0) return buckets;
  // The extra bucket goes last, and only its figures are rounded here: 12.4 clicks become 12.
  // Impressions that are missing or negative become 0. The query count is null rather than 0,
  // since no count is given for these clicks.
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
