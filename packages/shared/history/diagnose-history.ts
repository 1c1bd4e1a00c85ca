import { countChange } from './count-change.ts';
import { healthFindings, observedWithin } from './health-findings.ts';
import type { AddFinding, HistoryDiagnosis, HistoryFinding, SourceCoverage } from './history-diagnosis.ts';
import { searchFindings } from './search-findings.ts';
import type { HistoryComparison, HistoryPeriod } from './site-history.ts';
import { coverageFor } from './source-coverage.ts';

type Coverage = HistoryDiagnosis['coverage'];
type Context = HistoryDiagnosis['context'];

const MOST_FINDINGS = 6;

const VISITS_STEP =
  'Compare landing pages and organic sources in Analytics. Check tracking changes before assuming search traffic moved.';
const AI_VISITS_STEP =
  'Review referring sources in Analytics. AI mentions and citations measure different activity.';
export const STEADY_STEP = 'Check individual pages and queries for changes hidden by the totals.';

/** What there is to say where searches can't be compared. */
export const SEARCH_GAPS: Readonly<
  Record<Exclude<SourceCoverage, 'complete'>, { headline: string; next: string }>
> = {
  unlinked: {
    headline: 'Search Console is not linked',
    next: 'Link Search Console to compare Google clicks and impressions.',
  },
  missing: {
    headline: 'No search figures for these dates',
    next: 'Check the linked property and final dates. A successful collection can return no figures.',
  },
  partial: {
    headline: 'Search coverage is incomplete',
    next: 'Check the daily gaps and the property, then choose two periods with complete final figures.',
  },
  sparse: {
    headline: 'Too few impressions to assess a change',
    next: 'Try a longer period with at least 20 impressions in one window.',
  },
};

/** What moved between a site's two periods, worst first. Each source counts only where it covers both whole. */
export function diagnoseHistory(report: HistoryComparison): HistoryDiagnosis {
  const coverage = {
    search: coverageFor(report, 'search'),
    organic: coverageFor(report, 'organic'),
    aiTraffic: coverageFor(report, 'aiTraffic'),
  };
  const context = datedContext(report.current);
  const findings: HistoryFinding[] = [];
  const add: AddFinding = (finding) => finding && findings.push(finding);
  healthFindings(report, add);
  if (coverage.search === 'complete') searchFindings(report, add);
  if (coverage.organic === 'complete') {
    add(countChange(report, 'sessions', 'Organic visits', VISITS_STEP));
  }
  if (coverage.aiTraffic === 'complete') {
    add(countChange(report, 'aiSessions', 'AI assistant visits', AI_VISITS_STEP));
  }
  findings.sort((a, b) => priority(a) - priority(b));
  const [first, ...others] = findings;
  const lead = first && withEditHint(first, context);
  const isComparable = Object.values(coverage).includes('complete');
  const { title: headline, next } = lead ?? withoutFindings(coverage.search, isComparable);
  return {
    state: findings.some(({ direction }) => direction !== 'check')
      ? 'changed'
      : isComparable
        ? 'steady'
        : 'insufficient',
    coverage,
    headline,
    next,
    findings: lead ? [lead, ...others].slice(0, MOST_FINDINGS) : [],
    context,
    caveats: caveatsOf(report, coverage, context),
  };
}

/** The latest event of each kind that may have to do with a change, newest first. */
export function datedContext(period: HistoryPeriod): Context {
  const latest = new Map<Context[number]['kind'], string>();
  for (const event of period.signals.events) {
    if (event.kind === 'ai' || event.kind === 'rank' || !observedWithin(period, event)) continue;
    const { kind, date } = event;
    latest.set(kind, [latest.get(kind) ?? date, date].sort()[1]!);
  }
  return [...latest]
    .map(([kind, date]) => ({ date, kind }))
    .sort((a, b) => (a.date === b.date ? 0 : a.date < b.date ? 1 : -1));
}

/** A page that search engines can't have comes before what follows from that, and good news last. */
function priority({ metric, direction }: HistoryFinding): number {
  if (direction === 'gain') return 3;
  if (metric === 'homeStatus' || metric === 'indexable') return 0;
  return metric === 'clicks' || metric === 'impressions' || metric === 'sessions' ? 1 : 2;
}

function withEditHint(finding: HistoryFinding, context: Context): HistoryFinding {
  const edit = context.find(({ kind }) => kind === 'release' || kind === 'page_change');
  const isAboutTraffic = !['homeStatus', 'indexable', 'mobileLcpMs', 'bingIndexed'].includes(finding.metric);
  if (!edit || !isAboutTraffic) return finding;
  return { ...finding, next: `${finding.next} Compare changed and unchanged pages around ${edit.date}.` };
}

function withoutFindings(search: SourceCoverage, isComparable: boolean): { title: string; next: string } {
  const gap = search === 'complete' ? null : SEARCH_GAPS[search];
  if (gap && !isComparable) return { title: gap.headline, next: gap.next };
  return { title: 'No large movements in comparable figures', next: gap?.next ?? STEADY_STEP };
}

function caveatsOf(
  report: HistoryComparison,
  { search, organic, aiTraffic }: Coverage,
  context: Context,
): string[] {
  const { previous, current } = report;
  const wasCut = current.signals.truncated;
  return [
    search !== 'complete' && searchCaveat(report, search),
    organic === 'unlinked' && 'Analytics is not linked. Organic and AI visits are unknown.',
    organic !== 'unlinked' &&
      (organic !== 'complete' || aiTraffic !== 'complete') &&
      'Traffic comparisons require every day and at least five visits in one period for each source.',
    (context.length > 0 || wasCut) &&
      'Dates may use different time zones. A check or logged change near a shift cannot establish cause.',
    (wasCut || previous.signals.truncated) && 'Some saved observations were omitted.',
  ].filter((caveat) => caveat !== false);
}

function searchCaveat(
  { days, previous, current }: HistoryComparison,
  search: Exclude<SourceCoverage, 'complete'>,
): string {
  if (search === 'unlinked') {
    return 'Google clicks and impressions are unavailable without a linked search property.';
  }
  if (search === 'sparse') return 'Both periods had fewer than 20 impressions.';
  if (search === 'partial' && previous.searchDays === days && current.searchDays === days) {
    return 'Search dates or rows do not match the saved property coverage. Refresh the report before comparing.';
  }
  return (
    `Search days with figures · ${previous.searchDays}/${days} previously, ` +
    `${current.searchDays}/${days} now. Missing days stay unknown.`
  );
}
