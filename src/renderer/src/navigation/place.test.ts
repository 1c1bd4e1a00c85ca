/*
 * Checks how addresses are read and written, and when two places count as one. Each good address
 * is read, written and read again, so an older spelling and its present one must lead to equal
 * places.
 */
import { expect, test } from 'vitest';
import { type AnyTarget, appTargetToHash, hashToAppTarget, sameTarget } from './place.ts';

// With a focus on job:42 the tab daemon_mcp becomes the group jobs, and without one it becomes
// agents. An empty `site=` is dropped, and a plus sign is read as a space and written as %20.
test.each([
  ['#/settings/daemon_mcp?focus=job%3A42', '#/settings/jobs?focus=job%3A42'],
  ['#/settings/daemon_mcp', '#/settings/agents'],
  ['#/settings/data_auth?focus=backup', '#/settings/data?focus=backup'],
  ['#/settings/connections?site=&focus=keyring', '#/settings/connections?focus=keyring'],
  ['#settings/spend', '#/settings/spend'],
  ['#/settings/facts?site=abc&focus=fact%3Aabn', '#/settings/facts?site=abc&focus=fact%3Aabn'],
  ['#/site/abc/ai?focus=quick-win%3Ahot+water', '#/site/abc/ai?focus=quick-win%3Ahot%20water'],
])('%s opens the place that is written %s', (hash, written) => {
  const place = hashToAppTarget(hash)!;
  expect(appTargetToHash(place)).toBe(written);
  expect(hashToAppTarget(written)).toEqual(place);
});

// One part too many, a name that plain objects inherit, and an escape that is not valid UTF-8 must
// each give null rather than a wrong place or an exception.
test.each(['#inbox', '#/settings/spend/more', '#/settings/constructor', '#/site/%E9/ai'])(
  '%s opens nothing',
  (hash) => {
    expect(hashToAppTarget(hash)).toBeNull();
  },
);

const profileOf = (siteUid: string | null): AnyTarget => ({
  view: 'settings',
  group: 'profile',
  siteUid,
  focus: null,
});
const signInsOf = (siteUid: string): AnyTarget => ({
  view: 'settings',
  tab: 'data_auth',
  siteUid,
  focus: null,
});
const siteWith = (focus: string): AnyTarget => ({ view: 'site', siteUid: 'a', lens: 'ai', focus });

// A profile without a site matches that of any site, while a and b differ. The focus does not
// count: release:1 and release:2 are one place.
test.each<[AnyTarget | null, AnyTarget | null, boolean]>([
  [profileOf('a'), profileOf(null), true],
  [profileOf('a'), profileOf('b'), false],
  [signInsOf('a'), signInsOf('b'), true],
  [siteWith('release:1'), siteWith('release:2'), true],
  [siteWith('release:1'), profileOf('a'), false],
  [null, null, true],
  [null, profileOf('a'), false],
])('%o and %o are the same place: %s', (a, b, isSame) => {
  expect(sameTarget(a, b)).toBe(isSame);
});
