/*
 * Turns two periods of Google search figures into findings, each with advice on what to check
 * next. Clicks and impressions are compared first; click rate and average position follow only if
 * both periods have enough impressions. Each look hands its result to the add callback, null
 * included, so the callback has to cope with nothing found.
 */
import { plainNumber } from '../plain-number.ts';
import { countChange } from './count-change.ts';
import type { AddFinding, HistoryFinding } from './history-diagnosis.ts';
import { formatRate } from './history-metrics.ts';
import type { HistoryComparison, HistoryPeriod } from './site-history.ts';
import { floors } from './source-coverage.ts';

const RANK_STEP =
  'Compare the same queries and countries. Changes in the mix of searches can shift the average.';
const RATE_STEP =
  'Check the queries with stable impressions, then compare positions, titles and competing results.';
const REACH_STEP =
  'Compare impressions for the same queries. Separate changes in position from changes in search demand.';
const NO_REACH_STEP = 'Check access and indexing first, then confirm the search property and filters.';
const GAIN_STEP = 'Check which pages gained clicks and whether their click rates also improved.';

const LEAST_RATE_CHANGE = 0.5;
const LEAST_POSITION_CHANGE = 2;

type Maybe = HistoryFinding | null;

/** What moved in Google's search results. Asks for whole periods. */
export function searchFindings(report: HistoryComparison, add: AddFinding): void {
  const { previous, current } = report;
  const reachStep = current.impressions === 0 ? NO_REACH_STEP : REACH_STEP;
  // The impressions are read as present here and below, which holds only for the whole periods the
  // caller must pass.
  const areComparable = [previous, current].every((period) => period.impressions! >= floors.impressions);
  add(clicksFinding(report, reachStep, areComparable));
  add(countChange(report, 'impressions', 'Search impressions', reachStep));
  // Rate and position are averages over impressions, and with few of those they swing by chance.
  if (!areComparable) return;
  add(rateFinding(previous, current));
  add(positionFinding(previous, current));
}

function clicksFinding(report: HistoryComparison, reachStep: string, areComparable: boolean): Maybe {
  const reach = report.current.impressions! - report.previous.impressions!;
  // If impressions fell, the advice is about reach; otherwise the place to look is the click rate.
  const finding = countChange(report, 'clicks', 'Google clicks', reach < 0 ? reachStep : RATE_STEP);
  // Fewer clicks from no fewer impressions means a lower rate, as in 50 of 1,000 against 40 of
  // 1,000. With too few impressions the sentence is left out.
  if (finding?.direction === 'loss' && reach >= 0 && areComparable) {
    return { ...finding, detail: `${finding.detail} Click rate fell despite steady or rising impressions.` };
  }
  if (finding?.direction === 'gain' && reach > 0) {
    return { ...finding, detail: `${finding.detail} Impressions also increased.`, next: GAIN_STEP };
  }
  return finding;
}

/** Only a change of the rate that is worth a few clicks. */
function rateFinding(a: HistoryPeriod, b: HistoryPeriod): Maybe {
  if (a.ctrPercent === null || b.ctrPercent === null) return null;
  const change = Math.abs(b.ctrPercent - a.ctrPercent);
  // The change in percent times the mean impressions of the two periods: 2% to 3% with 1,000 and
  // 1,400 impressions is 1 × 2,400 / 200 = 12 clicks. That keeps out a big change of rate on
  // little traffic.
  const clicks = (change * (a.impressions! + b.impressions!)) / 200;
  if (change < LEAST_RATE_CHANGE || clicks < floors.clicks) return null;
  const isLoss = b.ctrPercent < a.ctrPercent;
  return {
    metric: 'ctrPercent',
    direction: isLoss ? 'loss' : 'gain',
    previous: a.ctrPercent,
    current: b.ctrPercent,
    title: `Click rate ${isLoss ? 'fell' : 'rose'}`,
    detail: `${formatRate(a.ctrPercent)} → ${formatRate(b.ctrPercent)} across all reported impressions.`,
    next: RATE_STEP,
  };
}

function positionFinding(a: HistoryPeriod, b: HistoryPeriod): Maybe {
  // A position that is null or 0 gives no finding. A move of exactly 2 counts, so 12 to 10 is a
  // gain.
  if (!a.position || !b.position || Math.abs(b.position - a.position) < LEAST_POSITION_CHANGE) return null;
  const isGain = b.position < a.position;
  return {
    metric: 'position',
    direction: isGain ? 'gain' : 'loss',
    previous: a.position,
    current: b.position,
    title: `Average position ${isGain ? 'improved' : 'worsened'}`,
    detail: `${plainNumber(a.position)} → ${plainNumber(b.position)}. Lower positions are better.`,
    next: RANK_STEP,
  };
}
