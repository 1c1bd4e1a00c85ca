/*
 * Interns addresses in a temporary warehouse and asks for each page by every one of its spellings.
 * Any address of a group must bring back exactly that group, in whatever order, so neighbours such
 * as `/drains-2` or `/drains/hot-water` stay out.
 */
import { expect, test } from 'vitest';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { internPages } from './interned-texts.ts';
import { shownAddresses } from './shown-addresses.ts';

test('a page is found at all addresses at which Google has shown it, and without its neighbours', () => {
  const store = temporaryWarehouse();
  const pages = {
    home: ['https://acme.example/', 'http://www.acme.example/', 'https://acme.example/?utm_source=gbp'],
    drains: [
      'https://acme.example/drains',
      'https://www.acme.example/drains/',
      'https://acme.example/drains?srsltid=AfmB&utm_medium=x',
      'https://acme.example/drains/?GCLID=1',
      'https://acme.example/drains#prices',
      'https://acme.example//drains/',
    ],
    secondOfList: ['https://acme.example/drains?p=2', 'https://acme.example/drains/?srsltid=AfmB&p=2'],
    below: ['https://acme.example/drains/hot-water'],
    longer: ['https://acme.example/drains-2'],
    otherCase: ['https://acme.example/Drains'],
    otherHost: ['https://shop.acme.example/drains'],
    typedOddly: ['https://acme.example/café', 'https://acme.example/café?fbclid=1'],
  };
  internPages(store, Object.values(pages).flat());
  for (const own of Object.values(pages)) {
    for (const address of own) {
      expect(shownAddresses(store, [address]).map((found) => found.toSorted())).toEqual([own.toSorted()]);
    }
  }
  // Answers keep the order of the question: nothing is stored for `/gas`, while `/drains-2/?_gl=1`
  // was never stored itself but shares its key with `/drains-2`.
  expect(shownAddresses(store, ['https://acme.example/gas', 'https://acme.example/drains-2/?_gl=1'])).toEqual(
    [[], pages.longer],
  );
  // The call above kept an empty answer for `/gas`. Writing a page has to drop it, or the next
  // line would still get `[]`.
  internPages(store, ['https://acme.example/gas/']);
  expect(shownAddresses(store, ['https://acme.example/gas'])).toEqual([['https://acme.example/gas/']]);
});
