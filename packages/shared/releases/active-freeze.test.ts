/*
 * Checks what several freezes come to on one fixed day: a freeze ending that day holds, one that
 * ended the day before does not, and one without an end leaves the result undated.
 */
import { expect, test } from 'vitest';
import { activeFreeze } from './active-freeze.ts';

const on = (end: string | null) => ({ freeze_active: 1 as const, post_crawl_read_date: end });

test.each([
  [[], false, null],
  [[on('2026-12-08'), on('2026-12-07')], true, '2026-12-08'],
  [[on('2026-12-07')], false, null],
  [[on('2026-12-20'), on(null)], true, null],
  [[{ ...on('2026-12-20'), freeze_active: 0 as const }], false, null],
])('on 8 December %j hold: %s, until %s', (releases, active, until) => {
  expect(activeFreeze(releases, '2026-12-08')).toEqual({ active, until });
});
