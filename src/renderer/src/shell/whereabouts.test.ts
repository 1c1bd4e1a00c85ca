import { expect, test } from 'vitest';
import { appTargetToHash, hashToAppTarget } from '../navigation/place.ts';
import { atDestination, atSite, atTarget, currentTarget, leaving, START } from './whereabouts.ts';

const addressOf = (at: typeof START, firstSite: string | null = 'first') => {
  const current = currentTarget(at, firstSite);
  return current && appTargetToHash(current);
};

test('a screen comes back with its site and lens, but without the record that was asked for', () => {
  const opened = atTarget(START, hashToAppTarget('#/site/abc/ai?focus=release%3A12')!, 'first');
  expect(addressOf(opened)).toBe('#/site/abc/ai?focus=release%3A12');
  const settings = atTarget(
    opened,
    { view: 'settings', tab: 'profile', siteUid: null, focus: null },
    'first',
  );
  expect(addressOf(settings)).toBe('#/settings/profile?site=abc');
  expect(addressOf(atDestination(settings, 'site'))).toBe('#/site/abc/ai');

  expect(addressOf(atDestination(START, 'site'))).toBe('#/site/first/timeline');
  expect(addressOf(atDestination(START, 'site'), null)).toBeNull();
});

test('the setup guide gives way to another place, not to the one behind it', () => {
  const guided = { ...atSite(START, 'abc', 'timeline'), setupOpen: true };
  const place = { view: 'site', siteUid: 'abc', lens: 'timeline', focus: 'run:1' } as const;
  expect(atTarget(guided, place, null)).toMatchObject({ setupOpen: true, focusRequest: { target: place } });
  expect(atTarget(guided, { ...place, lens: 'ai' }, null).setupOpen).toBe(false);
  expect(atDestination(guided, 'site').setupOpen).toBe(false);
  // Nor does it then open by itself.
  expect(atTarget(START, place, null).setupOpen).toBe(false);
  expect(atTarget(START, { view: 'inbox', focus: null }, null).setupOpen).toBeNull();
});

test('a removed site stays for as long as its screen is open, and a link still finds it gone', () => {
  const removed = atSite(START, 'gone', 'ai');
  const siteIds = new Set(['first']);
  const from = (at: typeof START, to: 'site' | 'settings') => leaving(at, to, siteIds);
  expect(addressOf(from(removed, 'site'))).toBe('#/site/gone/ai');
  expect(addressOf(atDestination(from(atDestination(removed, 'inbox'), 'site'), 'site'))).toBe(
    '#/site/first/ai',
  );
  expect(from({ ...removed, setupOpen: true }, 'site').siteUid).toBeNull();
  expect(leaving(removed, 'settings', undefined)).toBe(removed);

  const link = { view: 'settings', group: 'facts', siteUid: 'gone', focus: null } as const;
  expect(addressOf(atTarget(from(removed, 'settings'), link, 'first'))).toBe('#/settings/facts?site=gone');
});
