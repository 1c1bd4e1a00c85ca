/*
 * Checks the form in which a day's breakdown is stored: items merged by name, figures kept within
 * bounds, and names cut to their greatest length.
 */
import { expect, test } from 'vitest';
import { breakdownItems } from './breakdown-items.ts';

const item = (key: string, sessions = 1, engagedSessions = 0) => ({ key, sessions, engagedSessions });
/**
 * With its slash this has 239 characters, so just one more fits. An emoji takes two, and its
 * remaining half becomes U+FFFD.
 */
const long = `/${'a'.repeat(238)}`;

test.each([
  ['the same item twice', [item('google', 3, 2), item('google', 1, 1)], [item('google', 4, 3)]],
  ['none without sessions', [item('google', 0, 0)], []],
  ['no more engaged sessions than sessions', [item('google', 2, 5)], [item('google', 2, 2)]],
  ['a name for what has none', [item(''), item(' \0'), item('(not set)')], [item('(not set)', 3)]],
  ['names that are the same once cut', [item(`${long}/x`), item(`${long}/y`)], [item(`${long}/`, 2)]],
  ['no half characters', [item(`${long}😀`), item(`${long}😁`)], [item(`${long}\uFFFD`, 2)]],
])('a breakdown has %s', (_what, items, kept) => {
  expect(breakdownItems(items)).toEqual(kept);
});
