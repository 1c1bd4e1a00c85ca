import { expect, test } from 'vitest';
import type { HistoryDiagnosis, HistoryFinding } from '#shared/history/history-diagnosis.ts';
import { weeklyStanding } from './weekly-standing.ts';

const finding = (
  metric: HistoryFinding['metric'],
  direction: HistoryFinding['direction'],
): HistoryFinding => ({
  ...{ metric, direction, previous: 1, current: 2 },
  ...{ title: `${metric} ${direction}`, detail: '', next: '' },
});
const FASTER = finding('mobileLcpMs', 'gain');
const SLOWER = finding('mobileLcpMs', 'loss');

test.each<[HistoryDiagnosis['coverage']['search'], HistoryFinding[], state: string, headline: string]>([
  ['partial', [FASTER], 'waiting', 'Search coverage is incomplete'],
  ['missing', [FASTER], 'waiting', 'No search figures for these dates'],
  ['complete', [FASTER], 'improved', FASTER.title],
  ['partial', [SLOWER, FASTER], 'attention', SLOWER.title],
  ['partial', [finding('homeStatus', 'check'), FASTER], 'attention', 'homeStatus check'],
])('with %s searches, %j is %s', (search, findings, state, headline) => {
  const coverage = { search, organic: 'complete', aiTraffic: 'complete' } as const;
  const said = { headline: findings[0]!.title, next: '', context: [], caveats: [] };
  expect(weeklyStanding({ state: 'changed', coverage, findings, ...said }, () => false)).toMatchObject({
    state,
    headline,
  });
});

test('a week in which only the usual moved is steady, and no longer than its searches are known', () => {
  const standing = (search: 'complete' | 'partial', metric: HistoryFinding['metric'] = 'clicks') => {
    const coverage = { search, organic: 'complete', aiTraffic: 'complete' } as const;
    const findings = [finding(metric, 'loss')];
    const said = { headline: `${metric} loss`, next: '', context: [], caveats: [] };
    return weeklyStanding({ state: 'changed', coverage, findings, ...said }, () => true);
  };
  // It begins as the site's history is headed, to which it leads.
  expect(standing('complete')).toMatchObject({
    state: 'steady',
    headline: 'clicks loss, but by no more than chance and the season bring',
  });
  expect(standing('complete', 'position').headline).toBe('position loss, but the clicks are as usual');
  expect(standing('partial')).toMatchObject({ state: 'waiting' });
});
