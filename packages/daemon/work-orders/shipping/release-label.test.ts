import { expect, test } from 'vitest';
import { isCalledByMerge, releaseLabelOf } from './release-label.ts';

const LONG = 'x'.repeat(150);

test.each([
  [['Menu'], 'Menu'],
  [['Menu', 'About', 'Menu', 'Prices'], 'Menu, About, Prices'],
  [['Menu', LONG, 'About'], 'Menu and 2 more'],
  [['Menu', 'About', LONG], 'Menu, About and 1 more'],
  [[`${LONG} and so on and on`, 'About'], `${LONG.slice(2)}… and 1 more`],
])('%j are shipped as "%s"', (titles, label) => {
  expect(releaseLabelOf(titles.map((title) => ({ kind: 'page_refresh', title })))).toBe(label);
});

test.each([
  ['The page has no title', 'Repair: The page has no title'],
  ['Fixes for the menu', 'Fixes for the menu'],
  ['fix the title', 'fix the title'],
  ['Repair: the title', 'Repair: the title'],
  [`${LONG} and so on`, `Repair: ${LONG} …`],
  ['New call-out price: $109', 'New call-out price: $109'],
  ['put prices up', 'put prices up'],
  ['Newtown page has no title', 'Repair: Newtown page has no title'],
  ['New contact form doesn’t send emails', 'Repair: New contact form doesn’t send emails'],
  ['New booking page, shows old prices', 'Repair: New booking page, shows old prices'],
  ['New site slow on phones', 'Repair: New site slow on phones'],
  ['New site: images don’t load', 'Repair: New site: images don’t load'],
  ['New drop-down menu on the 404 page', 'New drop-down menu on the 404 page'],
  ['New alt texts where they were missing', 'New alt texts where they were missing'],
])('the repair "%s" is shipped as "%s"', (title, label) => {
  expect(releaseLabelOf([{ kind: 'technical_repair', title }])).toBe(label);
});

test.each([
  ["Merge branch 'menu'", true],
  ["Merge branches 'menu' and 'about'", true],
  ['Merged in seo/release-2026-12-07 (pull request #12)', true],
  ['Menu (#12)', true],
  ['Seo/release 2026 12 07 (#12)', true],
  ['seo/release-2026-12-07', true],
  ['Release of 7 Dec 2026: Menu, About (#12)', true],
  ['Release of 3 new pages', false],
  ['Release of December', false],
  ['Menu and more', false],
])('an order’s release called "%s" takes the order’s name: %s', (label, isTaken) => {
  expect(isCalledByMerge(label, { kind: 'page_refresh', title: 'Menu' })).toBe(isTaken);
});
