import type { WeeklySite } from '#shared/briefing/weekly-intelligence.ts';
import { SEARCH_GAPS, STEADY_STEP } from '#shared/history/diagnose-history.ts';
import type { HistoryDiagnosis, HistoryFinding } from '#shared/history/history-diagnosis.ts';
import { isCount } from './usual-findings.ts';

/** What a week is judged by. The rest explains it: an average position worsens when a site shows for more searches. */
const MAIN_METRICS: readonly HistoryFinding['metric'][] = ['homeStatus', 'indexable', 'clicks', 'sessions'];

/** How a site stands this week, with the finding that says so. What is usual says nothing about the site. */
export function weeklyStanding(
  { state, coverage: { search }, headline, next, findings: all }: HistoryDiagnosis,
  isUsual: (finding: HistoryFinding) => boolean,
): Pick<WeeklySite, 'state' | 'headline' | 'next'> {
  const findings = all.filter((finding) => !isUsual(finding));
  const isMain = ({ metric }: HistoryFinding) => MAIN_METRICS.includes(metric);
  const isGain = ({ direction }: HistoryFinding) => direction === 'gain';
  const gap = search === 'missing' || search === 'partial' ? SEARCH_GAPS[search] : null;
  const lead =
    findings.find((finding) => isMain(finding) && !isGain(finding)) ??
    findings.find(isMain) ??
    // Neither steady visits nor a faster page make up for searches that nobody knows.
    findings.find((finding) => gap === null || !isGain(finding));
  if (lead) {
    return { state: isGain(lead) ? 'improved' : 'attention', headline: lead.title, next: lead.next };
  }
  if (gap) return { state: 'waiting', ...gap };
  const [usual] = all;
  if (usual) {
    const but = isCount(usual.metric)
      ? 'by no more than chance and the season bring'
      : 'the clicks are as usual';
    return { state: 'steady', headline: `${headline}, but ${but}`, next: STEADY_STEP };
  }
  return { state: state === 'insufficient' ? 'waiting' : 'steady', headline, next };
}
