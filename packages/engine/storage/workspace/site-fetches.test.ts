/*
 * Checks which stored fetches survive a clean-up by date.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { all, run } from '../query.ts';
import { addSiteFetch, deleteSiteFetches } from './site-fetches.ts';

test('old fetches are forgotten, but for the latest of each file and what later ones are compared with', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const fetched = (url: string, day: string) =>
    addSiteFetch(store, { siteUid, target: 'sitemap', url, fetchedAt: `2026-08-${day}T06:00:00Z` }).id;
  const baseline = fetched('/a.xml', '01');
  fetched('/a.xml', '02');
  const kept = [baseline, fetched('/b.xml', '02'), fetched('/a.xml', '04')];
  run(store.db, 'UPDATE site_fetches SET is_baseline = 1 WHERE id = :baseline', { baseline });
  // Of the three fetches before the cutoff, the baseline is exempt and /b.xml is the latest of its
  // file. That leaves the second /a.xml, since the one of the 4th is newer.
  expect(deleteSiteFetches(store, '2026-08-03')).toBe(1);
  expect(
    all<{ id: number }>(store.db, 'SELECT id FROM site_fetches ORDER BY id').map(({ id }) => id),
  ).toEqual(kept);
});
