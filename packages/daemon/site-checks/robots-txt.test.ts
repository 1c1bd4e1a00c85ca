/*
 * Checks the parsing of robots.txt and the verdict on a path together, since the cases hand the
 * parsed result of a text straight to the verdict. One sample file carries the awkward spellings,
 * and short texts cover patterns that are easier to see alone. Sitemaps and running time have
 * tests of their own.
 */
import { expect, test } from 'vitest';
import { parseRobotsTxt, robotsVerdict } from './robots-txt.ts';

const SHOP = `\uFEFF# A shop
User-agent: Googlebot
User-agent: bingbot/2.0
Crawl-delay: 5
Disallow: /cart
Sitemap: https://shop.example/sitemap.xml # all of it

user-agent : *
Disallow: /
Allow: /$

User-Agent: GOOGLEBOT
Disallow:/account   # joins the first group
Allow: /cart/help
`;

// A null rule means that nothing matched, which allows the path. For GPTBot at "/", "/$" has two
// characters and outweighs "/" with one. "/a*a$" spares "/a", because its one "a" can't serve as
// both start and end.
test.each<[robots: string, agent: string, path: string, isAllowed: boolean, rule: string | null]>([
  [SHOP, 'Googlebot', '/', true, null],
  [SHOP, 'Googlebot', '/cart/1', false, 'Disallow: /cart'],
  [SHOP, 'Googlebot', '/cart/help', true, 'Allow: /cart/help'],
  [SHOP, 'Googlebot', '/account', false, 'Disallow: /account'],
  [SHOP, 'Bingbot', '/account', true, null],
  [SHOP, 'GPTBot', '/', true, 'Allow: /$'],
  [SHOP, 'GPTBot', '/x', false, 'Disallow: /'],
  ['Disallow: /\nUser-agent: *\nDisallow:', 'Googlebot', '/', true, null],
  ['User-agent: *\nDisallow: /a\nAllow: /a', 'Googlebot', '/a', true, 'Allow: /a'],
  ['User-agent: *\nDisallow: /*.pdf$', 'Googlebot', '/x.pdf', false, 'Disallow: /*.pdf$'],
  ['User-agent: *\nDisallow: /*.pdf$', 'Googlebot', '/x.pdf?page=2', true, null],
  ['User-agent: *\nDisallow: /*a*b$', 'Googlebot', '/ab/a', true, null],
  ['User-agent: *\nDisallow: /a*a$', 'Googlebot', '/a', true, null],
  ['User-agent: *\nDisallow: /café/%7ejo', 'Googlebot', '/caf%c3%a9/~jo', false, 'Disallow: /café/%7ejo'],
  ['<!doctype html><p>User-agent: *</p>', 'Googlebot', '/', true, null],
])('%j lets %s fetch %s: %s', (robots, agent, path, isAllowed, rule) => {
  expect(robotsVerdict(parseRobotsTxt(robots), agent, path)).toEqual({ isAllowed, rule });
});

test('sitemaps stand outside of all groups', () => {
  expect(parseRobotsTxt(SHOP).sitemaps).toEqual(['https://shop.example/sitemap.xml']);
});

test('a rule made to take long takes no time', () => {
  // All 2,000 pieces are found, then the missing "b" at the end fails. A backtracking matcher
  // would try the pieces in countless other places first.
  const robots = parseRobotsTxt(`User-agent: *\nDisallow: /${'*a'.repeat(2000)}*b$`);
  const began = performance.now();
  expect(robotsVerdict(robots, 'Googlebot', `/${'a'.repeat(8000)}`).isAllowed).toBe(true);
  expect(performance.now() - began).toBeLessThan(200);
});
