import { expect, test } from 'vitest';
import { appTargetToHash, hashToAppTarget } from '../navigation/place.ts';
import { atDestination, atTarget, currentTarget, START } from './whereabouts.ts';

test('a screen comes back with its site and lens, but without the record that was asked for', () => {
  const addressOf = (at: typeof START, firstSite: string | null = 'first') => {
    const current = currentTarget(at, firstSite);
    return current && appTargetToHash(current);
  };
  const opened = atTarget(START, hashToAppTarget('#/site/abc/ai?focus=release%3A12')!);
  expect(addressOf(opened)).toBe('#/site/abc/ai?focus=release%3A12');
  const settings = atTarget(opened, { view: 'settings', tab: 'profile', siteUid: null, focus: null });
  expect(addressOf(settings)).toBe('#/settings/profile?site=abc');
  expect(addressOf(atDestination(settings, 'site'))).toBe('#/site/abc/ai');

  expect(addressOf(atDestination(START, 'site'))).toBe('#/site/first/timeline');
  expect(addressOf(atDestination(START, 'site'), null)).toBeNull();
});
