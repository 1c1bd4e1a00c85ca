/*
 * Reshapes the daemon's opportunities answer for the window: quick wins, competing pages, findings
 * and next actions. One payload hash and one data date are taken from the answer and shared by the
 * rows, except where a row has a date of its own. Pairs of competing pages and next actions have
 * their own converters below, and the pairs also get their advice worded here.
 */
import type {
  CannibalisationPair,
  NextAction,
  QuickWin,
  SiteOpportunities,
} from '#bridge/records/site-opportunities.ts';
import type { DaemonOutput } from '#shared/daemon-registry/daemon-method.ts';
import type { TopAction } from '#shared/daemon-registry/outputs/flight-parts.ts';
import type { Cannibalisation, LensRunProvenance } from '#shared/daemon-registry/outputs/site-lenses.ts';
import { searchTotals } from '#shared/search/search-totals.ts';
import { sumOf } from '#shared/sum.ts';

export function toOpportunitiesDto(answer: DaemonOutput<'site.opportunities'>): SiteOpportunities {
  const { dataThrough, provenance } = answer;
  const blobSha256 = provenance.payloadBlobSha256;
  // A finding's severity is renamed for the window: high becomes fail, medium becomes warn and
  // info stays.
  return {
    siteUid: answer.siteUid,
    radar: answer.radar,
    quickWins: answer.quickWins.map((win, index): QuickWin => {
      const { low, high, basis, targetPositionBest, targetPositionWorst } = win.estimatedAdditionalClicks;
      // The index keeps ids apart when one query wins on two pages, but it also ties an id to the
      // order of the list. The click rate turns from a fraction into a percentage with at most two
      // decimals: 0.1234 becomes 12.34, and 0.05 becomes 5.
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
  // The main page and its rivals are totalled together, so the position describes the query as a
  // whole and not one page.
  const { position } = searchTotals([primary, ...competing]);
  // One rival reads "another URL" and two read "2 other URLs"; the phrase is used in the
  // recommendation below.
  const others = competing.length === 1 ? 'another URL' : `${competing.length} other URLs`;
  // competingUrl holds just the first rival, or the main page's own URL if there is none;
  // competingUrls holds them all. Impressions are summed before rounding: 10.4 and 10.4 give 21,
  // where rounding each first would give 20. A null position stays null, and 7.46 becomes 7.5.
  return {
    id: pair.id,
    query: pair.query,
    primaryUrl: primary.url,
    competingUrl: competing[0]?.url ?? primary.url,
    competingUrls: competing.map(({ url }) => url),
    primaryImpressions: Math.round(primary.impressions),
    competingImpressions: Math.round(sumOf(competing, ({ impressions }) => impressions)),
    splitSharePct: pair.nonPrimarySharePct,
    avgPosition: position && Number(position.toFixed(1)),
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

function toNextActionDto(
  { rank, kind, title, targetUrl, rationale, estimatedMonthlyClicks, frozen, freezeUntil }: TopAction,
  dataThrough: string | null,
  { payloadBlobSha256: blobSha256 }: LensRunProvenance,
): NextAction {
  // The id stays unique only while no two actions share both rank and kind. The action brings no
  // date of its own, so its provenance takes the date the whole answer's data reaches.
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
