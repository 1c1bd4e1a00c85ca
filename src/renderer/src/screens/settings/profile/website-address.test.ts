import { expect, test } from 'vitest';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import { addressChange, addressHint } from './website-address.ts';

test.each([
  ['https://acme.example/', ' acme.example/prices ', {}],
  ['http://acme.example', 'https://www.acme.example/', { url: 'https://www.acme.example' }],
  ['https://acme.example', 'NEW.example.', { url: 'https://new.example', domain: 'new.example' }],
  [
    'https://acme.example',
    'bücher.example',
    { url: 'https://xn--bcher-kva.example', domain: 'xn--bcher-kva.example' },
  ],
  // What nobody touched stays as it is.
  ['https://acme.example/?lang=en', 'https://acme.example/?lang=en', {}],
  // A site in a folder stays in one.
  ['https://host.example/acme', 'https://host.example/new', { url: 'https://host.example/new' }],
  ['https://acme.example', 'example', { url: 'example', domain: 'example' }],
])('for a site at %s, typing "%s" changes %j', (url, typed, change) => {
  expect(addressChange({ url } as SiteRecord, typed)).toEqual(change);
});

test.each([
  ['http://acme.example/', 'https://acme.example', true],
  ['https://acme.example/', 'https://www.acme.example', true],
  ['sc-domain:acme.example', 'https://www.acme.example', false],
])('whether %s has to be changed as well for %s: %s', (gsc_property, url, isApart) => {
  expect(addressHint({ gsc_property } as SiteRecord, { url })?.includes('counts it apart')).toBe(isApart);
});
