/*
 * Checks the rules behind the list of page changes: what each filter keeps, what makes two changes
 * distinct, and which paths a release can be started from.
 */
import { expect, test } from 'vitest';
import type { PageChange } from '#shared/history/page-changes.ts';
import { type ChangeFilter, canSeedRelease, filterChanges, identity } from './change-lists.ts';

/**
 * Both sides of a change can share this, as the filters go by the listed fields and don't compare
 * the observations.
 */
const observation = { title: null, h1: null, canonical: null, wordCount: null, textHash: null };
const period = { startDate: '', endDate: '', knownDays: 0, clicks: null, impressions: null };

/**
 * more is spread last, so a test names only what matters to it and overrides the defaults.
 */
function change(path: string, day: string, more: Partial<PageChange> = {}): PageChange {
  return {
    url: `https://acme.example${path}`,
    path,
    day,
    previousDay: day,
    observedAt: `${day}T03:00:00Z`,
    previousObservedAt: `${day}T01:00:00Z`,
    fields: ['title'],
    before: observation,
    after: observation,
    links: null,
    release: null,
    performance: { state: 'unlinked', before: period, after: period },
    ...more,
  };
}

test('a list holds what was asked for, and of a requested day only what no release accounts for', () => {
  const release = { id: '4', title: 'New prices', date: '2026-12-02' };
  const changes = [
    change('/a', '2026-12-03'),
    change('/b', '2026-12-03', { release }),
    change('/c', '2026-12-01', { fields: ['text', 'links'] }),
  ];
  const paths = (filter: ChangeFilter, day: string | null = null) =>
    filterChanges(changes, filter, day).map(({ path }) => path);
  expect(paths('all')).toEqual(['/a', '/b', '/c']);
  expect(paths('unlogged')).toEqual(['/a', '/c']);
  expect(paths('links')).toEqual(['/c']);
  // /b changed on the same day but has a release, so only /a is left.
  expect(paths('day', '2026-12-03')).toEqual(['/a']);
  // The release is dated the 2nd, but the day is matched against the change, and none was found
  // then.
  expect(paths('day', '2026-12-02')).toEqual([]);
});

test('pages that differ only in hidden parameters are told apart', () => {
  // Address and time are the same for both, which leaves the variant alone to part them.
  const [one, other] = ['1f', '2e'].map((variant) => identity(change('/a', '2026-12-03', { variant })));
  expect(one).not.toBe(other);
});

test.each([
  ['/', true],
  ['/services/gas', true],
  ['services', false],
  ['//other.example/', false],
  ['/a,b', false],
  ['/a\u00a0b', false],
])('a release can be made of %j: %s', (path, can) => {
  expect(canSeedRelease(path)).toBe(can);
});
