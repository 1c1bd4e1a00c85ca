/*
 * Checks on which side of its pin a release name is put, and when it is left out.
 */
import { expect, test } from 'vitest';
import { releaseNames } from './release-names.ts';

test('releases are named where the names have room, and never over each other', () => {
  const daily = Array.from({ length: 20 }, (_, day) => ({ date: `day ${day}`, clicks: 1 }));
  const release = (day: number) => ({ title: `on ${day}`, date: `day ${day}` });
  const named = (...days: number[]) =>
    releaseNames(daily, days.map(release) as never).map(({ side, room }) => (room > 0 ? side : null));
  expect(named(4)).toEqual(['after']);
  expect(named(18)).toEqual(['before']);
  // Day 1 has too little room on both sides; the name of day 2 runs up to day 18 and leaves none
  // there.
  expect(named(1, 2, 18)).toEqual([null, 'after', null]);
  expect(named(25)).toEqual([]);
});
