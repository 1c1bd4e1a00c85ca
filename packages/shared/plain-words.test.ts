/*
 * Pins the wording of the helpers that turn stored dates, actors, job kinds and keys into words.
 * Date ranges run from a table of inputs and expected texts; the other tests mostly pass a list
 * through one helper and compare the whole result.
 */
import { expect, test } from 'vitest';
import { actorLabel } from './actor-label.ts';
import { jobKindLabel } from './job-kind-label.ts';
import { keyToWords } from './key-to-words.ts';
import { plainDateRange } from './plain-date-range.ts';

// `year: false` hides the year of a single day, but a range across New Year keeps both. In Sydney,
// 14:00 UTC on 7 December is already the 8th.
test.each([
  ['2026-11-01', '2026-11-14', {}, '1 to 14 Nov 2026'],
  ['2026-11-28', '2026-12-04', {}, '28 Nov to 4 Dec 2026'],
  ['2026-12-28', '2027-01-03', { year: false }, '28 Dec 2026 to 3 Jan 2027'],
  ['2026-11-04', '2027-11-04', {}, '4 Nov 2026 to 4 Nov 2027'],
  ['2026-12-08', '2026-12-08', { year: false }, '8 Dec'],
  ['2026-12-07T14:00:00Z', '2026-12-09', { timeZone: 'Australia/Sydney' }, '8 to 9 Dec 2026'],
  [null, '2026-12-08', {}, null],
  ['2026-12-08', 'soon', {}, null],
])('%s and %s with %o read "%s"', (start, end, options, words) => {
  expect(plainDateRange(start, end, options)).toBe(words);
});

test('an actor is named by the best name there is for it', () => {
  // The empty name counts as none, so this actor falls back to words made from its key.
  const names = { 'claude-code': '', 'agent:9': 'Build server' };
  const uuid = 'token:0199a1b2-77aa-7def-8000-1234567890ab';
  expect(
    ['owner', null, 'profile:claude-code', 'agent:9', uuid].map((who) => actorLabel(who, names)),
  ).toEqual(['You', 'Unknown', 'Claude Code', 'Build server', 'An agent token']);
  expect(actorLabel(uuid, { '0199a1b2-77aa-7def-8000-1234567890ab': 'Kim’s laptop' })).toBe('Kim’s laptop');
  expect(actorLabel('general_service_guide')).toBe('General service guide');
  // Plain objects inherit a member called "constructor", so a bare lookup by this name could find
  // a function instead of falling back to words.
  expect(actorLabel('constructor')).toBe('Constructor');
});

test('keys without a label of their own become words', () => {
  expect(keyToWords('v_quick__wins-v_2 ')).toBe('quick wins v 2');
  expect(['geo_grid', 'moon_survey', 'toString', ''].map(jobKindLabel)).toEqual([
    'Maps grid',
    'moon survey',
    'toString',
    null,
  ]);
});
