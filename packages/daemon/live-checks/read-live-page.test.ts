import { expect, test } from 'vitest';
import { readHead } from '../sources/web/read-head.ts';
import { readLivePage } from './read-live-page.ts';

const withData = (data: string) =>
  readLivePage(`<script type="application/ld+json">${data}</script>`, 'https://a.example/');

test('structured data is read however deep it goes', () => {
  const deep = `${'['.repeat(100_000)}{"@type": ["Menu", "Thing"]}${']'.repeat(100_000)}`;
  expect(withData(deep)).toMatchObject({ jsonLdTypes: ['Menu', 'Thing'], isDataSound: true });
  expect(withData('{"@type": "Menu"')).toMatchObject({ jsonLdTypes: [], isDataSound: false });
});

test.each([
  ['//<![CDATA[\n', '\n//]]>\n'],
  ['/* <![CDATA[ */', '/* ]]> */'],
  ['<![CDATA[', ']]>'],
  ['\n<!--', '-->'],
])('structured data is read between %j and %j, and there is none where nothing stands', (start, end) => {
  const read = (data: string) => withData(start + data + end);
  expect(read('{"@type": "Menu"}')).toMatchObject({ jsonLdTypes: ['Menu'], isDataSound: true });
  expect(read('')).toMatchObject({ jsonLdTypes: [], isDataSound: true });
  expect(read('{')).toMatchObject({ isDataSound: false });
});

test('an endless address that all others are relative to counts for nothing', () => {
  const html = `<base href="/${'a'.repeat(100_000)}/"><link rel="icon" href="b"><img src="b">`;
  expect(readLivePage(html, 'https://a.example/').assets).toMatchObject([{ url: 'https://a.example/b' }]);
  expect(readHead(html, 'https://a.example/').icons).toEqual(['https://a.example/b']);
});

const LINKS = '<ul><li><a href="/about/">About</a></li><li><a href="#prices">Prices</a></li></ul>';

test.each([
  ['a landmark', `<nav>${LINKS}</nav>`, true],
  ['a list in a <div>', `<div class="site_mainNav"><div>Menu</div>${LINKS}</div>`, true],
  ['links in a header', '<header id="top-menu"><img src="a.png"><a href="/about/">About</a></header>', true],
  ['a <menu>', `<menu>${LINKS}</menu>`, true],
  ['a logo', `<a class="navbar-brand" href="/">North</a>${LINKS}`, false],
  ['a list that nothing calls a menu', `<div id="unavailable" class="canvas bg-navy">${LINKS}</div>`, false],
  ['dishes', `<div id="menu"><div class="menu-item"><h3>Pizza</h3> $20</div></div>${LINKS}`, false],
  ['choices in a form', `<ul class="dropdown-menu"><li><a href="#">Perth</a></li></ul>${LINKS}`, false],
  ['a menu that a script fills', `<img class="menu-icon"><div id="nav"></div>${LINKS}`, false],
])('%s: whether that is a navigation', (_what, html, hasNav) => {
  expect(readLivePage(html, 'https://a.example/')).toMatchObject({ hasNav });
});

const PAGE = `<title>Fees</title><meta name="description" content="From $75">
<script type="application/ld+json">{"@type": "Dentist"}</script><script src="/menu.js?v=1" nonce="a1"></script>
<p>Check-up: $75 <a href="tel:0893351234">Call</a> <a href="/book?for=clean&key=4f03f8a1468c">Book</a></p>
<img src="/team.jpg?v=1763967036" alt="Our #1 team"><a href="/cdn-cgi/l/email-protection#72bcc609">Write</a>
<input type="hidden" name="csrf" value="624ff5fd17">`;

test.each([
  ['>Fees<', '>All fees<', true],
  ['From $75', 'From $85', true],
  ['Check-up: $75', 'Check-up: $85', true],
  ['"Dentist"', '"Plumber"', true],
  ['tel:0893351234', 'tel:0893354321', true],
  ['for=clean', 'for=check-up', true],
  ['/team.jpg', '/team-2.jpg', true],
  ['#1 team', '#1 dentists', true],
  ['/menu.js?v=1', '/menu.js?v=2', false],
  ['nonce="a1"', 'nonce="b2"', false],
  ['key=4f03f8a1468c', 'key=2594e777bb00', false],
  ['v=1763967036', 'v=1767362400', false],
  ['#72bcc609', '#8cdbf69d', false],
  ['624ff5fd17', '2ecfd70b29', false],
])('whether a page says something else with %s for %s', (was, is, expected) => {
  const read = (html: string) => readLivePage(html, 'https://a.example/').contentSha256;
  expect(PAGE).toContain(was);
  expect(read(PAGE.replace(was, is)) !== read(PAGE)).toBe(expected);
});
