/*
 * Pins down the wording of the time between two visits and the way an edited text is cut in three.
 * The visits are built from a fixed start plus a number of minutes, so the results don't depend on
 * the clock.
 */
import { expect, test } from 'vitest';
import type { CompetitorSnapshot } from '#shared/competitors/competitor-history.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { editedSpan, interval } from './page-rules.ts';

const START = Date.parse('2026-12-01T00:00:00Z');
const visit = (minutes: number): CompetitorSnapshot => ({
  ...{ title: null, h1: null, canonical: null, wordCount: null },
  observedAt: new Date(START + minutes * MINUTE_MS).toISOString(),
});

test.each([
  [0.5, 'Less than a minute apart'],
  [59.5, 'About 60 minutes apart'],
  [60, '1 hour apart'],
  [90, 'About 2 hours apart'],
  [1440, '1 day apart'],
  [1500, 'About 1 day apart'],
  [-1, null],
])('two visits %d minutes apart', (minutes, text) => {
  expect(interval(visit(0), visit(minutes))).toBe(text);
});

// The repeated word is the delicate case: "a a" is used up by the shared start, so no shared end
// may be counted over the same words, and " a" is the edit. A pure deletion leaves the edited
// piece empty.
test.each([
  ['Emergency plumber', 'Emergency plumber Geelong', ['Emergency plumber', ' Geelong', '']],
  ['Old pipes mended', 'New pipes mended', ['', 'New', ' pipes mended']],
  ['a a', 'a a a', ['a a', ' a', '']],
  ['Pipes and taps', 'Pipes', ['Pipes', '', '']],
])('what was edited from "%s" to "%s"', (before, after, pieces) => {
  expect(editedSpan(before, after)).toEqual(pieces);
});
