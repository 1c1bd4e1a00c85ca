/*
 * Runs tables of names and texts through the four ways of finding a business name: in searches, in
 * sentences, as a listed brand term and as a whole title. Rows that must match stand beside near
 * misses, so a looser pattern fails here as surely as a stricter one. The last test bounds the
 * time that such patterns may take.
 */
import { expect, test } from 'vitest';
import { processorTime } from '#test/support/processor-time.ts';
import { namedIn, nameFinder, termIn, titleTest } from './business-names.ts';

// Each row has a name, texts that must hold it and texts that must not, the texts parted by "|".
// "Wattle St Vets" finds "wattle st vet", since nameFinder drops the last "s" and lets one follow
// again.
test.each([
  [
    'Harbour City Plumbing Pty Ltd',
    'harbourcity plumbing balmain|HarbourCityPlumbing',
    'harbour side plumbing',
  ],
  ['Harbourcityplumbing', 'harbour city plumbing', 'harbour city plumb'],
  [
    'Salt & Vine',
    'salt and vine menu|saltandvine|salt + vine|salt n vine|salt vine',
    'salt and olive|saltand vinegar',
  ],
  ['Nguyenpartners', 'nguyen & partners', 'nguyen or partners'],
  ["O'Brien's Tiling P/L", 'obriens tiling|o’brien’s tiling', "o'brien tiler"],
  ['Acme Holdings Pty Ltd T/A Salt Hair', 'salt hair', 'acme holdings'],
  ['The Pool Guys', 'pool guys townsville', 'the guys'],
  ['The Rocks', 'the rocks', 'rocks'],
  ['Café Séraphine', 'cafe seraphine', 'cafe'],
  ['Wattle St Vets', 'wattle street vets|wattle st vet|wattlestvets', 'wattle vets'],
  ['Mount Barker Signs', 'mt barker signs|mount barker sign', 'barker signs'],
  // Short names stand alone, unless a trade follows.
  ['ABC', "abc|abc's van|abcplumbing", 'abcess|xabc'],
  ['Stu', 'studental', 'student'],
  ['J & N Motors', 'j&n motors|jn motors', 'j motors'],
])('%s is found in %s, and not in %s', (name, own, others) => {
  // The second name makes the pattern a choice of two, so the tested one is a branch of it.
  const isNamed = nameFinder(['Somebody Else', name]);
  // Collecting the texts that came out wrong shows them when this fails.
  expect(own.split('|').filter((text) => text !== '' && !isNamed(text))).toEqual([]);
  expect(others.split('|').filter(isNamed)).toEqual([]);
});

// Here capitals decide: "Perth plumbers" ends small and fails, unless the name itself was given in
// small letters. For "Café 63" the number is passed over and "Café" counts.
test.each([
  ['Perth Plumbers', 'Try **Perth Plumbers**, or Tap Co.', true],
  ['Perth Plumbers', 'Try Perth Plumbers™ or Tap Co.¹', true],
  ['Perth Plumbers', 'Most Perth plumbers charge a call-out fee.', false],
  ['Perth Plumbers', 'There are many in Perth. Plumbers charge $90.', false],
  ['Go Glass', 'Where does it go? Glass is recycled.', false],
  ['Sewing What? Repairs', 'Ask Sewing What? Repairs.', true],
  ['Dr. Chen', 'Ask Dr. Chen.', true],
  ['Café 63', 'The café 63 metres on is closed, unlike Cafe 63.', true],
  ['Café 63', 'The café 63 metres on is closed.', false],
  ['perth plumbers', 'most perth plumbers', true],
])('%s, in "%s": %s', (name, text, isNamed) => {
  expect(namedIn(text)(name)).toBe(isNamed);
});

// "24/7" becomes two words and so gets past the check for single ones, but it has no capital to
// mark it as a name.
test.each([
  ['wattlebank physio', '1. **Wattlebank Physio** – Pilates', true],
  ['wattle bank', 'Try Wattle Bank, or Tap Co.', true],
  ['wattlebank', 'Try Wattlebank.', false],
  ['family dental', 'Kids: Family Dental on Main Road.', true],
  ['family dental', 'Our family dental clinic is open.', false],
  ['family dental', 'Smith Family Dental is open.', false],
  ['perth dentist', 'A Perth dentist charges $90.', false],
  ['plumber wagga', 'Tap Co – plumber, Wagga Wagga', false],
  ['24/7', 'Open 24/7.', false],
])('of the brand term %s, "%s" has the name: %s', (term, text, isNamed) => {
  expect(termIn(text)(term)).toBe(isNamed);
});

test('only a whole title is a name', () => {
  const titles = ['SALT AND VINE PTY LTD', 'Saltandvine', 'Salt & Vine Mornington', 'Salt', ''];
  expect(titles.filter(titleTest('Salt & Vine'))).toEqual(titles.slice(0, 2));
  expect(titleTest('')('')).toBe(false);
});

// These names are made of the letters of "and", which could be read as part of the name or as the
// word between two, on texts of 20,000 to 60,000 characters.
test('no name takes for ever on any text', async () => {
  const names = ['nn & '.repeat(24), 'and'.repeat(40), 'n'.repeat(119)];
  const texts = ['n ', 'and ', 'n and '].map((piece) => piece.repeat(10_000));
  const read = () => texts.flatMap((text) => [...names.filter(namedIn(text)), ...names.filter(termIn(text))]);
  expect(await processorTime(read)).toBeLessThan(2000);
});
