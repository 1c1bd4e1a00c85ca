import { expect, test } from 'vitest';
import { type AppLink, appLinkArguments, appLinkTarget, linkTo, parseAppLink } from './app-link.ts';
import { targetToHash } from './target-to-hash.ts';

const SITE = '01981f3a-7c1e-7a44-9d0b-52f0c6a1b2c3';
const alert = (key: string) => `drumel://site/${SITE}/alert/${encodeURIComponent(key)}`;
const deadPage = `dead_url:${SITE}:${encodeURIComponent('https://a.example/é?q=1')}`;

test.each([
  ['drumel://inbox', '#/inbox'],
  ['DruMEL://inbox/', '#/inbox'],
  ['drumel://inbox/digest', '#/inbox?focus=digest'],
  [`drumel://site/${SITE}`, `#/site/${SITE}/timeline`],
  [`drumel://site/${SITE}/check/ga4/`, `#/site/${SITE}/timeline?focus=check%3Aga4`],
  [alert(`site_down:${SITE}`), `#/site/${SITE}/timeline?focus=alert%3Asite_down%3A${SITE}`],
  [alert(deadPage), `#/site/${SITE}/timeline?focus=${encodeURIComponent(`alert:${deadPage}`)}`],
])('%s opens %s', (link, hash) => {
  expect(targetToHash(appLinkTarget(parseAppLink(link)!))).toBe(hash);
});

test.each([
  null,
  '',
  'drumel://',
  'drumel:///',
  'drumel:inbox',
  ' drumel://inbox',
  'drumel://Inbox',
  'drumel://inbox//',
  'drumel://inbox//digest',
  'drumel://./inbox',
  'drumel://inbox/digest/x',
  'drumel://inbox?focus=digest',
  'drumel://inbox#x',
  'drumel://inbox\n',
  'drumel://settings',
  'drumel://site',
  `drumel://site/${SITE.toUpperCase()}`,
  `drumel://site/${SITE.replace('-7a', '-4a')}`,
  `drumel://site/${SITE}/..`,
  `drumel://site/${SITE}/check`,
  `drumel://site/${SITE}/check/constructor`,
  `drumel://site/${SITE}/check/ga4/x`,
  `drumel://site/${SITE}/run/ga4`,
  `drumel://site/${SITE}/alert/site_down:${SITE}`,
  `drumel://site/${SITE}/alert/%E9`,
  `drumel://site/${SITE}/alert/site_down%3A${SITE}%3`,
  alert('site_down'),
  alert(`site_up:${SITE}`),
  alert(`site_down:${SITE.replace('c3', 'c4')}`),
  alert(`dead_url:${SITE}:`),
  alert(`dead_url:${SITE}:/contact`),
  alert(`dead_url:${SITE}:50%`),
  alert(`dead_url:${SITE}:%FF`),
])('%s is refused', (link) => {
  expect(parseAppLink(link)).toBeNull();
});

test.each<AppLink>([
  { kind: 'inbox' },
  { kind: 'digest' },
  { kind: 'site', siteUid: SITE },
  { kind: 'check', siteUid: SITE, check: 'ga4' },
  { kind: 'alert', siteUid: SITE, alertKey: deadPage },
])('a written link is read back: %o', (link) => {
  expect(parseAppLink(linkTo(link))).toEqual(link);
});

test('a link has at most 2,048 characters', () => {
  const link = (length: number) => {
    const start = alert(`dead_url:${SITE}:`);
    return start + 'x'.repeat(length - start.length);
  };
  expect(parseAppLink(link(2048))).toMatchObject({ kind: 'alert' });
  expect(parseAppLink(link(2049))).toBeNull();
});

test('only an argument that begins with the scheme claims to be a link', () => {
  const claims = ['drumel://inbox', 'DRUMEL:anything'];
  expect(appLinkArguments(['--open=drumel://inbox', ...claims, '"drumel://inbox"', ' drumel:', 7])).toEqual(
    claims,
  );
});

test('a place in the settings names its site and focus in the query', () => {
  const target = { view: 'settings', tab: 'data_auth', siteUid: 'uid', focus: 'backup' } as const;
  expect(targetToHash(target)).toBe('#/settings/data_auth?site=uid&focus=backup');
  expect(targetToHash({ ...target, siteUid: null, focus: 'quick-win:hot water@home' })).toBe(
    '#/settings/data_auth?focus=quick-win%3Ahot%20water%40home',
  );
});
