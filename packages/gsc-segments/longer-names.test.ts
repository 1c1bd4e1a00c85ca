/*
 * Tries longerNames through nameFinder, which joins its pattern to the spellings of the name
 * itself.
 */
import { expect, test } from 'vitest';
import { nameFinder } from './business-names.ts';
import { longerNames } from './longer-names.ts';

// "Chiro", "Arbor" and "Penny" have just the five letters from which nameFinder lets a word go on;
// a shorter one would find no longer name.
test.each([
  ['Electric', 'electric bros|electricbros|electric', 'electricians newtown|electrical contractor'],
  ['chiro', 'chirohub geelong', 'chiropractor geelong|chiropractic clinic'],
  ['Arbor', 'arborfix', 'arborist|arborists near me'],
  ['Convey', 'conveyright', 'conveyancer newtown|conveyancing'],
  ['Pennyfern', 'pennyfern|pennyferns|pennyferntaps', 'penny'],
  ['Penny', 'pennyfern', 'pennyweight'],
])('%s can be how %s begins, but not %s', (name, own, others) => {
  const isNamed = nameFinder([name], longerNames);
  expect(own.split('|').filter((text) => !isNamed(text))).toEqual([]);
  expect(others.split('|').filter(isNamed)).toEqual([]);
});
