/*
 * Checks the rules that decide what an experiment shows and when its hypothesis may be saved.
 * Tables cover the wording of click changes and of scopes, and a last test covers who may edit and
 * when a draft is out of date.
 */
import { expect, test } from 'vitest';
import type { ExperimentCheckpoint } from '#shared/history/site-experiments.ts';
import { changeInWords, changeOf, hasChangedUnder, isEditable, scopeOf } from './experiment-rules.ts';

/**
 * Builds only the fields that changeOf and isEditable read; the cast hides the rest, so a rule
 * that starts to read another field needs it added here.
 */
const checkpoint = (state: string, before: number | null, after: number | null) =>
  ({ state, before: { clicks: before }, after: { clicks: after } }) as ExperimentCheckpoint;

// Null stands for a change that isn't known, as opposed to 0, which has words of its own. The last
// row has both counts and is still null, because its state isn't ready.
test.each([
  ['ready', 8, 8, 'No change'],
  ['ready', 8, 7, '−1 click'],
  ['ready', 0, 1200, '+1,200 clicks'],
  ['ready', 8, null, null],
  ['incomplete', 8, 9, null],
])('%s with %j and then %j clicks: %s', (state, before, after, words) => {
  const change = changeOf(checkpoint(state, before, after));
  expect(change === null ? null : changeInWords(change)).toBe(words);
});

// The first two rows fix the precedence: an invalid scope wins over prefixes, and prefixes win
// over a country.
test.each([
  ['invalid', ['/prices'], 'Page scope unavailable'],
  ['country:aus', ['/prices', '/menu'], 'Worldwide page clicks · /prices, /menu'],
  ['country:aus', [], 'Property clicks · AUS'],
  ['unfiltered', [], 'Worldwide property clicks'],
])('%s with %j measures %s', (scope, prefixes, words) => {
  expect(scopeOf({ scope, prefixes })).toBe(words);
});

test('only a release that can be measured takes a hypothesis, and only from who saw the latest one', () => {
  expect(isEditable({ checkpoints: [checkpoint('waiting', null, null)] })).toBe(true);
  expect(isEditable({ checkpoints: [checkpoint('unlinked', null, null)] })).toBe(false);
  // Without checkpoints there is no first state to judge by.
  expect(isEditable({ checkpoints: [] })).toBe(false);
  const draft = { releaseId: 3, revision: 'a', text: '' };
  expect(hasChangedUnder(draft, draft)).toBe(false);
  expect(hasChangedUnder(draft, { releaseId: 3, revision: 'b' })).toBe(true);
  // An item that is gone counts as changed, so a draft can't be saved onto nothing.
  expect(hasChangedUnder(draft, null)).toBe(true);
});
