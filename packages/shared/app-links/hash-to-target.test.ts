import { expect, test } from 'vitest';
import { isAppTarget } from '#bridge/app-target.ts';
import type { InboxTarget } from '../daemon-registry/outputs/inbox.ts';
import { inboxFocus } from '../inbox/inbox-focus.ts';
import { hashToTarget } from './hash-to-target.ts';
import { targetToHash } from './target-to-hash.ts';

const site: InboxTarget = { view: 'site', siteUid: 'abc', lens: 'timeline', focus: 'release:12' };

test.each<InboxTarget>([
  site,
  { ...site, focus: null },
  { ...site, focus: inboxFocus.quickWin("hot water * + 50% (24/7) 'now'!", 'https://a.example/é?q=1&b#c') },
  { view: 'settings', tab: 'data_auth', siteUid: 'abc', focus: 'backup' },
  { view: 'settings', tab: 'profile', siteUid: null, focus: null },
  { view: 'inbox', focus: 'digest' },
  { view: 'portfolio', focus: null },
])('a place is read back from its address, which a notification may carry: %o', (target) => {
  const hash = targetToHash(target);
  expect(hashToTarget(hash)).toEqual(target);
  expect(isAppTarget(hash)).toBe(true);
});

test.each([
  '',
  '#',
  '#inbox',
  '#/inbox/extra',
  '#/site/abc',
  '#/site/abc/map',
  '#/site//timeline',
  '#/site/%E9/timeline',
  '#/settings/spend',
  '#/constructor',
])('%s names no place', (hash) => {
  expect(hashToTarget(hash)).toBeNull();
});
