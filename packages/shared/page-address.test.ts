import { expect, test } from 'vitest';
import { pageMeant } from './page-address.ts';

const site = { url: 'https://www.tidewell.example' };

test.each([
  ['/', '/'],
  ['Home Page', '/'],
  ['homepage', '/'],
  ['The home page.', '/'],
  ['tidewell.example', '/'],
  ['http://TideWell.example/#contact', '/'],
  ['/home', '/home'],
  ['services/', '/services/'],
  ['“/services”', '/services'],
  ['/contact.', '/contact'],
  ['\\services\\*', '/services/'],
  ['//tidewell.example/services', '/services'],
  ['/tidewell.example/services', '/tidewell.example/services'],
  ['prices?a=1#top', '/prices?a=1'],
  ['www.other.example/services', 'https://www.other.example/services'],
  ['shop.tidewell.example/mugs', 'https://shop.tidewell.example/mugs'],
  ['index.php/services', '/index.php/services'],
  ['/services /contact', null],
  ['/services;/contact', null],
  ['services page', null],
  ['mailto:info@other.example', null],
  ['.', null],
])('who types %j means %j', (typed, page) => {
  expect(pageMeant(site, typed)).toBe(page);
});

test('what is longer than an address can be is no page, which nobody waits for', () => {
  for (const typed of [`${'.'.repeat(200_000)}x`, 'a.'.repeat(100_000)]) {
    expect(pageMeant(site, typed)).toBeNull();
  }
});
