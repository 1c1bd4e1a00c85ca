/*
 * Checks how sitesInInbox groups, counts and orders five entries, two of which belong to no site.
 */
import { expect, test } from 'vitest';
import { sitesInInbox } from './sites-in-inbox.ts';

test('the busiest site comes first, then the one with more that is urgent, then by name', () => {
  const entry = (site: string | null, severity: 'high' | 'medium' | 'info') => ({
    site_uid: site,
    site_name: site && `Site ${site}`,
    severity,
  });
  const sites = sitesInInbox([
    entry('b', 'info'),
    entry('a', 'medium'),
    entry(null, 'medium'),
    entry('c', 'high'),
    entry(null, 'info'),
  ]);
  // Sites a and b tie on total and on high, so the name decides; that a's entry is medium plays no
  // part.
  expect(sites.map(({ uid, name, total }) => [uid, name, total])).toEqual([
    ['', 'Workspace', 2],
    ['c', 'Site c', 1],
    ['a', 'Site a', 1],
    ['b', 'Site b', 1],
  ]);
  expect(sites[0]).toMatchObject({ high: 0, medium: 1, info: 1 });
});
