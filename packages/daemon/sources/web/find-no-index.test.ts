import { expect, test } from 'vitest';
import { findNoIndex } from './find-no-index.ts';
import { readHead } from './read-head.ts';

const NOW = new Date('2026-12-08T00:00:00Z');

test.each([
  ['unavailable_after: 2026-12-07', true],
  ['unavailable_after: 2026-12-09', false],
  ['nofollow, unavailable_after: 25-Jun-2026 15:00:00 AEST', true],
  ['unavailable_after: Thu, 25 Jun 2026 15:00:00 GMT, nofollow', true],
  ['unavailable_after: Friday, 25-Jun-27 15:00:00 EST', false],
  ['unavailable_after: soon', false],
])('"%s" leaves the page out: %s', (says, isLeftOut) => {
  const head = readHead(`<meta name="robots" content="${says}">`, 'https://shop.example/');
  const header = new Headers({ 'x-robots-tag': `googlebot: ${says}` });
  const found = [findNoIndex(head, new Headers(), NOW), findNoIndex(readHead('', ''), header, NOW)];
  expect(found).toEqual(isLeftOut ? [{ where: 'page', says }, expect.anything()] : [null, null]);
});
