import { expect, test } from 'vitest';
import { type ClientGroup, siteGroupChange } from './site-groups.ts';

test.each<[ClientGroup | undefined, ClientGroup, boolean]>([
  ['local_client', 'own_agency', true],
  ['custom', 'own_app', true],
  ['own_app', 'own_app', false],
  ['own_app', 'custom', false],
  ['local_client', 'prospect', false],
  ['prospect', 'local_client', false],
  [undefined, 'own_app', false],
])('a profile may move a site from %s to %s: %s', (saved, next, isSent) => {
  expect(siteGroupChange(saved, next)).toEqual(isSent ? { client_group: next } : {});
});
