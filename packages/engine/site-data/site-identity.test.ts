import { expect, test } from 'vitest';
import { type SiteIdentity, siteNamer } from './site-identity.ts';

const ACME: SiteIdentity = { siteUid: 'uid-1', slug: 'acme', name: 'Acme', domain: 'acme.com' };
const ACME_WEST: SiteIdentity = {
  siteUid: 'uid-2',
  slug: 'acme-west',
  name: 'Acme "West"',
  domain: 'acme.com.au',
};

test.each([
  ['Saved https://www.ACME.com/prices.', true],
  ['Acme, and Acme "West"', true],
  ['/exports/acme-export-2026-12-08.zip', true],
  ['/exports/acme-west-export-2026-12-08.zip', false],
  [JSON.stringify({ name: 'Acme "West"', url: 'https://acme.com.au' }), false],
  ['Acmeville', false],
  [null, false],
])('%j names the site and not the one whose names hold its own: %j', (text, isNamed) => {
  expect(siteNamer(ACME, [ACME_WEST])(text)).toBe(isNamed);
});
