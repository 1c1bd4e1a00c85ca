import { expect, test } from 'vitest';
import { normalizePageUrl, parsePageUrl } from './page-url.ts';

test.each([
  [
    'HTTPS://Example.COM.au/Services/Roofing/?utm_source=x&id=5#top',
    'https://example.com.au/Services/Roofing?id=5',
  ],
  ['https://example.com.au', 'https://example.com.au/'],
  ['https://example.com.au/?gclid=1', 'https://example.com.au/'],
  ['http://example.com.au:80/a', 'http://example.com.au/a'],
  ['http://example.com.au:8080/a', 'http://example.com.au:8080/a'],
  ['https://example.com.au//a///b//', 'https://example.com.au/a/b'],
  ['/a/b/?x=1#part', '/a/b?x=1'],
  ['contact', '/contact'],
  ['//', '/'],
  ['?x=1', '/?x=1'],
  ['#top', '/'],
  ['/a?&&b=%20+&a=1&a=1&', '/a?b=%20+&a=1&a=1'],
  ['/a?UTM%5FSource=x&GCLID=2&utm=3&%zz=4', '/a?utm=3&%zz=4'],
  ['mailto:owner@example.com.au', '/mailto:owner@example.com.au'],
  ['https://exa mple.com/a/', '/https:/exa mple.com/a'],
  ['  ', ''],
  [null, ''],
])('%s is the page %s', (address, key) => {
  expect(normalizePageUrl(address)).toBe(key);
  expect(normalizePageUrl(key)).toBe(key);
});

test('blank input is no page', () => {
  expect(parsePageUrl(' ')).toBeNull();
  expect(parsePageUrl(undefined)).toBeNull();
});
