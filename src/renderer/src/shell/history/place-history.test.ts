/*
 * Checks the history's pure functions on short made-up visits: what a new place drops, when an
 * entry is replaced, and which entries a step passes over.
 */
import { expect, test } from 'vitest';
import { type AppTarget, appTargetToHash } from '../../navigation/place.ts';
import { findStep, NO_HISTORY, type PlaceHistory, withPlace } from './place-history.ts';

const site = (siteUid: string, focus: string | null = null): AppTarget => ({
  view: 'site',
  siteUid,
  lens: 'timeline',
  focus,
});
/**
 * Replays the visits from an empty history, so the index ends on the last place.
 */
const visited = (...places: AppTarget[]) => places.reduce(withPlace, NO_HISTORY);
const inOrder = ({ entries }: PlaceHistory) => entries.map((entry) => 'siteUid' in entry && entry.siteUid);

test('a new place drops those that were gone back from, and the oldest of more than 50', () => {
  // Index 0 stands for having gone back twice, from c to a.
  const back = { ...visited(site('a'), site('b'), site('c')), index: 0 };
  expect(inOrder(withPlace(back, site('d')))).toEqual(['a', 'd']);

  // The places are numbered 0 to 50; dropping "0" leaves "1" in front and the index at 49.
  const many = visited(...Array.from({ length: 51 }, (_, number) => site(`${number}`)));
  expect([many.entries.length, many.index, inOrder(many)[0]]).toEqual([50, 49, '1']);
});

test('another record of the same place takes the place of the first', () => {
  const history = visited(site('a'), site('a', 'run:1'));
  expect(history.entries.map(appTargetToHash)).toEqual(['#/site/a/timeline?focus=run%3A1']);
  // The same object, not an equal one, so that setting it as state changes nothing.
  expect(withPlace(history, site('a', 'run:1'))).toBe(history);
});

test('going back passes over removed sites and the place on screen', () => {
  const history = visited(site('a'), site('gone'), site('b'), site('a'));
  const uids = new Set(['a', 'b']);
  // The entries are a, gone, b, a. From 3 the step lands on b at 2; from 2 it skips "gone" and
  // reaches 0. With no known sites nothing counts as removed, so it stops at 1.
  expect(findStep(history, -1, site('a'), uids)).toBe(2);
  expect(findStep({ ...history, index: 2 }, -1, site('b'), uids)).toBe(0);
  expect(findStep({ ...history, index: 2 }, -1, site('b'), null)).toBe(1);
  expect(findStep({ ...history, index: 1 }, -1, site('a'), null)).toBeNull();
  expect(findStep(history, -1, null, uids)).toBeNull();
});
