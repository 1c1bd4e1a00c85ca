/*
 * Builds the report on what a single site could gain in search, from a search diagnosis and its
 * stored open findings. The diagnosis supplies the window, quick wins and cannibalisation, while
 * findings are fetched kind by kind, translated and sorted by severity. Both meet in topActions,
 * which makes candidates of them, mixes these by urgency and keeps one for each page. It relies on
 * the severity order, so findings must be sorted before they are handed over.
 */
import { lastFinishedRunAt } from '#engine/storage/workspace/collection-runs.ts';
import type { CrawlFindingRow } from '#engine/storage/workspace/crawl-findings.ts';
import type { LensFinding, TopAction } from '#shared/daemon-registry/outputs/flight-parts.ts';
import type { SiteOpportunities } from '#shared/daemon-registry/outputs/site-lenses.ts';
import { pageKey } from '#shared/page-address.ts';
import { plainDateRange } from '#shared/plain-date-range.ts';
import { formatInt } from '#shared/plain-number.ts';
import { requireSite } from '../../sites/require-site.ts';
import type { TaskStores } from '../../store-work/task-stores.ts';
import { snapshotProvenance } from '../snapshot-provenance.ts';
import { type SearchDiagnosis, searchDiagnosis } from './search-diagnosis.ts';
import { worstFindings } from './worst-findings.ts';

export interface OpportunitiesRequest {
  siteUid: string;
  rangeDays?: number | undefined;
  now: Date;
}

const DEFAULT_DAYS = 28;
/** Nobody's figures go back further than ten years. */
const MOST_DAYS = 3650;
/** So many findings of each kind are told. */
const MOST_FINDINGS = 200;
/**
 * The position is the sort key. A severity missing here would get -1 from indexOf and land before
 * 'high'.
 */
const SEVERITIES: readonly LensFinding['severity'][] = ['high', 'medium', 'info'];
const MOST_ACTIONS = 5;

/** What a site could gain in search without paying for a check, and what to do first. */
export function siteOpportunities(
  stores: TaskStores,
  { siteUid, rangeDays = DEFAULT_DAYS, now }: OpportunitiesRequest,
): SiteOpportunities {
  const { workspace } = stores;
  const site = requireSite(workspace, { siteUid });
  // A request for 5000 days is cut to 3650. The answer then reports the window that the diagnosis
  // returns, not the number asked for.
  const diagnosis = searchDiagnosis(stores, site, Math.min(rangeDays, MOST_DAYS), now);
  // Each kind has its own limit, so a flood of crawl findings can't push out a single psi one.
  const stored = Object.keys(LENS_KINDS).map((findingKind) =>
    worstFindings(workspace, siteUid, findingKind, MOST_FINDINGS),
  );
  // Other problems of the same kind take up room in the list, too.
  const cutShort = new Set(
    stored
      .filter((each) => each.length === MOST_FINDINGS)
      .flat()
      .map(({ id }) => id),
  );
  // The sort is stable: within a severity, findings keep the order of LENS_KINDS and, inside a
  // stored kind, newest first.
  const findings = stored
    .flat()
    .flatMap(lensFinding)
    .sort((a, b) => SEVERITIES.indexOf(a.severity) - SEVERITIES.indexOf(b.severity));
  const { days, startDate, endDate } = diagnosis.window;
  return {
    siteUid,
    windowDays: days,
    startDate,
    endDate,
    dataThrough: diagnosis.dataThrough,
    radar: diagnosis.radar,
    quickWins: diagnosis.quickWins,
    quickWinBasis: diagnosis.basis,
    cannibalisation: diagnosis.cannibalisation,
    findings,
    topActions: topActions(diagnosis, findings, cutShort),
    lastSnapshotAt: lastFinishedRunAt(workspace, siteUid, 'daily_free'),
    provenance: snapshotProvenance(workspace, siteUid),
  };
}

/** What is stored of a crawl, a check or an audit, as far as the owner can mend it on a page. */
function lensFinding(finding: CrawlFindingRow): LensFinding[] {
  const kind = LENS_KINDS[finding.finding_kind];
  if (!kind) return [];
  // A 'low' finding is told as 'info', since SEVERITIES has no place for it, and an empty address
  // becomes null.
  return [
    {
      id: finding.id,
      kind,
      severity: finding.severity === 'low' ? 'info' : finding.severity,
      title: finding.title,
      detail: finding.detail,
      affectedUrl: finding.page_url || null,
      metricValue: null,
      observedAt: finding.detected_at,
    },
  ];
}

/**
 * The keys decide which kinds are fetched, the values what they are told as, so a kind added here
 * is queried too. Findings merged into 'health' count as one fault if their titles are equal.
 */
const LENS_KINDS: Readonly<Record<string, LensFinding['kind'] | undefined>> = {
  crawl: 'health',
  health: 'health',
  url_inspection: 'health',
  link_starvation: 'link_starvation',
  psi: 'psi',
  ai_crawler: 'ai_crawler',
  gsc_coverage: 'gsc_coverage',
};

interface Candidate extends Omit<TopAction, 'rank'> {
  /** The page to work on, or the fault where that is on several. */
  about: string | null;
}

/** Serious faults first, then what brings the most clicks. One action a page, and frozen pages last. */
function topActions(
  { window, quickWins, cannibalisation }: SearchDiagnosis,
  findings: readonly LensFinding[],
  cutShort: ReadonlySet<LensFinding['id']>,
): TopAction[] {
  const days = plainDateRange(window.startDate, window.endDate)!;
  // What is wrong on many pages is one thing to do.
  const faults = [...Map.groupBy(findings, ({ kind, title }) => `${kind} ${title}`).values()]
    .filter(([worst]) => worst!.severity === 'high')
    .map((alike): Candidate => {
      // The first of a group is its worst, because the findings come sorted by severity. Its
      // detail and address speak for all pages.
      const { kind, title, detail, affectedUrl } = alike[0]!;
      // Addresses are counted, not findings: three findings on two pages give "(2 pages)", or "(2
      // or more pages)" if one of them is from a list that reached its limit.
      const pages = new Set(alike.map((finding) => finding.affectedUrl)).size;
      const more = alike.some(({ id }) => cutShort.has(id)) ? ' or more' : '';
      return {
        about: pages === 1 ? affectedUrl && pageKey(affectedUrl) : title,
        kind,
        title: pages === 1 ? title : `${title} (${pages}${more} pages)`,
        rationale: detail,
        targetUrl: affectedUrl,
        estimatedMonthlyClicks: null,
        frozen: false,
        freezeUntil: null,
      };
    });
  // Several queries may lead to the same page and shrink to one action later, so 50 wins are kept
  // to fill five places.
  const wins = quickWins
    .filter(({ segment, estimatedAdditionalClicks: { high } }) => segment !== 'brand' && high > 0)
    .slice(0, 10 * MOST_ACTIONS)
    .map((win): Candidate => {
      const { low, high, basis } = win.estimatedAdditionalClicks;
      return {
        about: pageKey(win.page),
        kind: 'quick_win',
        title: `Improve the page for “${win.query}”`,
        rationale: `${days}: it ranked ${win.position.toFixed(1)} and was shown ${formatInt(win.impressions)} times worldwide.`,
        targetUrl: win.page,
        estimatedMonthlyClicks: { low, high, basis },
        frozen: win.frozen,
        freezeUntil: win.freezeUntil,
      };
    });
  const splits = cannibalisation.slice(0, MOST_ACTIONS).map(
    (pair): Candidate => ({
      about: pageKey(pair.primary.url),
      kind: 'cannibalisation',
      title: `Choose one page for “${pair.query}”`,
      rationale: `${days}: ${pair.nonPrimarySharePct}% of its impressions worldwide landed on other pages.`,
      targetUrl: pair.primary.url,
      estimatedMonthlyClicks: null,
      frozen: pair.frozen,
      freezeUntil: pair.freezeUntil,
    }),
  );
  // The first picks give each sort a share, and the full lists then fill what is left. With four
  // faults, one win and no split, all on different pages and none frozen, the result is two
  // faults, the win, two faults. Repeats do no harm, as grouping keeps the first. The stable sort
  // moves frozen ones back without mixing up the rest.
  const byUrgency = [
    ...faults.slice(0, 2),
    ...wins.slice(0, 3),
    ...splits.slice(0, 2),
    ...wins,
    ...faults,
    ...splits,
  ].sort((a, b) => Number(a.frozen) - Number(b.frozen));
  // Groups come in the order in which their key first appeared, so the ranks follow the urgency
  // above.
  return [...Map.groupBy(byUrgency, ({ about }) => about).values()]
    .slice(0, MOST_ACTIONS)
    .map(([first], index) => {
      const { about: _about, ...action } = first!;
      return { rank: index + 1, ...action };
    });
}
