/*
 * Checks how byUrgency orders conditions of equal severity, by sorting a list that is written in
 * exactly the reverse order.
 */
import { expect, test } from 'vitest';
import type { TriageKind } from '#shared/triage-kinds.ts';
import { condition } from '../conditions/condition.ts';
import { byUrgency } from './urgency.ts';

test('of one priority, lost visitors come first, then stopped data, what is due, and what could be won', () => {
  const of = (kind: TriageKind, due_date: string | null = null) =>
    condition(null, { id: kind, kind, severity: 'high', title: '', detail: '', due_date });
  const found = [
    of('quick_win'),
    { ...of('quick_win'), clicksToGain: 30 },
    of('crawl_issue'),
    of('verdict_ready', '2026-12-01'),
    of('site_settings'),
    of('robots_disallow_all'),
    of('site_down'),
  ];
  // The two quick wins differ in clicksToGain alone: 30 ranks as -30, ahead of the default 0.
  expect(found.toSorted(byUrgency)).toEqual(found.toReversed());
});
