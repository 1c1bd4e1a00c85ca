import { expect, test } from 'vitest';
import {
  bareHost,
  ga4PropertyMatchesSite,
  gscPropertiesForSite,
  gscPropertyCounts,
  gscPropertyMatchesDomain,
  normaliseGa4PropertyId,
  normaliseGscProperty,
} from './google-properties.ts';

test.each([
  ['https://WWW.Example.com.au:8443/shop?x=1', 'example.com.au'],
  [' sc-domain:Example.com.au ', 'example.com.au'],
  ['example.com.au#top', 'example.com.au'],
  ['', ''],
])('%j is about the host %j', (value, host) => {
  expect(bareHost(value)).toBe(host);
});

test.each([
  ['sc-domain:example.com.au', true],
  ['https://www.example.com.au/', true],
  ['https://shop.example.com.au/', true],
  ['sc-domain:com.au', true],
  ['sc-domain:anexample.com.au', false],
  ['', false],
])('whether %j belongs to example.com.au: %s', (property, matches) => {
  expect(gscPropertyMatchesDomain(property, 'https://example.com.au/')).toBe(matches);
});

test.each([
  ['sc-domain:example.com.au', true],
  ['sc-domain:www.example.com.au', true],
  ['sc-domain:ample.com.au', false],
  ['https://www.example.com.au/', true],
  ['https://www.example.com.au/menu/', false],
  ['http://www.example.com.au/', false],
  ['https://example.com.au/', false],
])('whether %j counts https://www.example.com.au: %s', (property, counts) => {
  expect(gscPropertyCounts(property, 'https://www.example.com.au')).toBe(counts);
});

test.each([
  ['Tidewell Plumbing', null, { domain: 'tidewell-plumbing.com.au', name: '' }, true],
  ['All sites', 'abc.com.au', { domain: 'abc.com.au', name: '' }, true],
  ['ABC Tiles', null, { domain: 'abc.com.au', name: '' }, false],
  ['ABC Tiles', null, { domain: 'abc.com.au', name: 'abc-tiles' }, true],
  ['ABC Tiles', null, { domain: '', name: 'ABC' }, false],
  ['Anything', null, { domain: '----.example', name: '' }, false],
])('whether %j of %j belongs to %o: %s', (displayName, accountName, site, matches) => {
  expect(ga4PropertyMatchesSite({ displayName, accountName }, site)).toBe(matches);
});

test('a site’s own properties come first, and spellings of one property compare as equal', () => {
  const list = ['https://a.example/', 'sc-domain:b.example', 'https://c.example/', 'https://www.b.example/'];
  const sorted = gscPropertiesForSite(
    list.map((siteUrl) => ({ siteUrl })),
    'b.example',
  );
  expect(sorted.map(({ siteUrl, matchesSite }) => [list.indexOf(siteUrl), matchesSite])).toEqual([
    [1, true],
    [3, true],
    [0, false],
    [2, false],
  ]);
  expect(normaliseGscProperty(' HTTPS://A.example')).toBe(normaliseGscProperty('https://a.example/'));
  expect(normaliseGscProperty('SC-Domain:B.example')).toBe('sc-domain:b.example');
  expect(normaliseGa4PropertyId(' Properties/123')).toBe('123');
});
