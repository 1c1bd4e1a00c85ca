/*
 * Tries the phone and street matchers on short texts first, then runs `compareListing` on small
 * HTML pages, where name, numbers and streets are weighed together. The page tests share one
 * business and one address, and build their HTML with the string helpers that stand between them.
 * An outcome is true, false or null, and null means that the page shows too little to tell. Two
 * tests also limit the processor time that hostile-looking input may take.
 */
import { expect, test } from 'vitest';
import { processorTime } from '#test/support/processor-time.ts';
import { compareListing } from './compare-listing.ts';
import { hasPhoneNumber, phoneNumbersIn } from './phone-numbers.ts';
import { hasAddress } from './street-addresses.ts';

// A row holds the number as it is known, then its spellings with "|" between them. "1300 PLUMBER"
// is read by phone keys: PLUMBE gives 758623, and the R is dropped because only six digits follow
// a 1300.
test.each([
  ['03 5550 0142', '(03) 5550 0142|03-5550-0142|03.5550.0142|0355500142|+61 3 5550 0142|+61 (0)3 5550 0142'],
  ['+61355500142', '03 5550 0142|0011 61 3 5550 0142|61355500142|5550 0142|(03)\u00a05550\u20110142'],
  ['0412 345 678', '0412345678|0412-345-678|04 1234 5678|+61 412 345 678|+61412345678'],
  ['1300 758 623', '1300758623|1300 75 86 23|1300 PLUMBER|1300-PLUMBER'],
  ['13 22 33', '132233|13 2233'],
])('%s is found in every usual spelling', (number, spellings) => {
  for (const spelling of spellings.split('|')) {
    expect.soft(hasPhoneNumber(`Call ${spelling}, any time`, number), spelling).toBe(true);
  }
  // Near misses for the whole table. "9 5550 01421" contains the landline without its area code,
  // but a digit stands before it and another behind, and either one rules it out.
  for (const other of [
    '03 5550 0143',
    '0412 345 679',
    '9 5550 01421',
    '1300 758 624',
    'ABN 51 824 753 556',
  ]) {
    expect.soft(hasPhoneNumber(`Call ${other}.`, number), other).toBe(false);
  }
});

test('the area code tells landlines apart, and an ABN is no phone number', () => {
  // Both share their last eight digits. The spelling without an area code must not match here, as
  // the 7 stands within a gap of the 5550.
  expect(hasPhoneNumber('(07) 5550 0142', '03 5550 0142')).toBe(false);
  // Read by phone keys, "13 HIGH" would be 13 4444, a valid length. The result keeps the page's
  // own spelling, since it ends up in the notes.
  expect(phoneNumbersIn('13 HIGH ST, ABN 51 824 753 556, +61 (0)3 5550 0142 or 0412.345.678')).toEqual([
    '+61 (0)3 5550 0142',
    '0412.345.678',
  ]);
  // A 13 before a capital letter can also be the end of a number, so it has to stay in the text.
  expect(phoneNumbersIn('13 22 13 Today, 1300 55 12 13 Later')).toEqual(['13 22 13', '1300 55 12 13']);
});

/**
 * Compared as "12 high st" with postcode 3216; the shop number plays no part.
 */
const ADDRESS = 'Shop 3/12 High Street, Belmont VIC 3216';
// A missing postcode is no conflict, but 3220 behind the same street is. Broadway has no street
// type, so its line is found by the commas instead. A PO box has no name behind its number, so it
// isn't found even in its own text.
test.each<[address: string, text: string, is: boolean]>([
  [ADDRESS, '12 High St, Belmont, Victoria, 3216', true],
  [ADDRESS, 'Unit 3, 12-14 HIGH ST. BELMONT', true],
  [ADDRESS, '12 High Street, Geelong VIC 3220', false],
  [ADDRESS, '112 High St Belmont', false],
  [ADDRESS, '12 High Road, Belmont', false],
  ['7 St Kilda Rd, Melbourne VIC 3004', '7 Saint Kilda Road Melbourne', true],
  ['40 Mt Alexander Road', '40 Mount Alexander Rd', true],
  ['1 North Terrace Adelaide SA 5000', '1 Nth Tce, Adelaide', true],
  ['Level 2, 85 Broadway, Ultimo NSW 2007', 'L2/85 Broadway Ultimo', true],
  ['PO Box 12, Belmont', 'PO Box 12, Belmont', false],
])('%s, compared with %s', (address, text, is) => {
  expect(hasAddress(text, address)).toBe(is);
});

test('a page with an endless number holds nobody up', async () => {
  // The pattern for house number ranges may start only where no digit precedes. Starting at each
  // of the 100,000 digits would take time that grows with their square.
  const compare = () => expect(hasAddress('1'.repeat(100_000), ADDRESS)).toBe(false);
  expect(await processorTime(compare)).toBeLessThan(2000);
});

const BUSINESS = {
  names: ["O'Brien & Sons Plumbing Pty Ltd"],
  phones: ['03 5550 0142'],
  addresses: [ADDRESS],
};
/**
 * Differs from the known name in the apostrophe, the "&" and the "Pty Ltd", so the pages below
 * also rely on names being matched loosely.
 */
const NAME = 'OBrien and Sons Plumbing';
/**
 * The fields need a telephone or an address, or the thing is passed over when the data is read.
 */
const data = (fields: object) =>
  `<script type="application/ld+json">${JSON.stringify({ '@graph': [{ name: NAME, ...fields }] })}</script>`;
/**
 * The filler is about 1,250 characters long, more than the 1,000 that are taken from a place near
 * the name, so the rival's number stays out of reach.
 */
const OTHERS = `<p>${'Other plumbers near you. '.repeat(50)}</p><p>Rival 03 5550 9999, 1 Low St</p>`;
/** As who works at his customers' homes is listed, with others below. */
const SUBURB = `<p>Belmont VIC 3216, 03 5550 0142</p><p>Near you: Constructor Bros, 1 Low St, Corio</p>`;
/**
 * The inner `itemscope` has an `itemprop` of "address", so it adds to the same business rather
 * than starting another. Fields keep their order: a postcode counts only when it follows the
 * state.
 */
const marked = (name: string, fields: Record<string, string>) =>
  `<li itemscope><b itemprop="name">${name}</b><p itemprop="address" itemscope>${Object.entries(fields)
    .map(([field, text]) => `<i itemprop="${field}">${text}</i>`)
    .join(' ')}</p></li>`;

test('data whose things hold each other holds nobody up', async () => {
  // Makes 500 things, one inside the other, and the page has 20 such stacks. If the text of a
  // thing included what it holds, it would grow with the depth.
  const nested = `${'{"name":"a","telephone":'.repeat(500)}1${'}'.repeat(500)}`;
  const html = `<script type="application/ld+json">[${Array(20).fill(nested).join()}]</script>`;
  const compare = () => compareListing(html + data({ telephone: ['03 5550 7777'] }), ADDRESS, BUSINESS);
  expect(await processorTime(() => expect(compare().matches).toBe(false))).toBeLessThan(1000);
});

test.each([
  'More about OBrien and Sons Plumbing in Belmont',
  'Other ways to get in touch',
  'Find us near you',
  'More contact details in Belmont',
  'Contact details',
  'Also at',
])('an old address below "%s" is the business’s own', (heading) => {
  const listing = (street: string) =>
    `<h1>${NAME}</h1>03 5550 0142<h2>${heading}</h2>${street}, Belmont VIC 3216`;
  const matches = (street: string) =>
    compareListing(listing(street), 'https://directory.example/a', BUSINESS).matches;
  // The phone number is right in both, so false for the old street proves that the text below the
  // heading was read, and true shows that the heading itself does no harm.
  expect([matches('9 Low Rd'), matches('12 High St')]).toEqual([false, true]);
});

test.each([
  'Find your local electrician near you',
  'Can’t reach us? Other plumbers near you',
  'Our top plumbers nearby',
  'More plumbers in Belmont',
  'More than 20 Pest Control businesses',
  'Similar businesses',
  'People who viewed OBrien and Sons Plumbing also viewed',
])('an address below "%s" is a neighbour’s', (heading) => {
  // The rival's `h3` is deeper than the `h2`, so it is cut along with it. If it stayed, 9 Low Rd
  // would count as another address of the business and turn the result to false.
  const html = `<h1>${NAME}</h1>Belmont VIC 3216, 03 5550 0142<h2>${heading}</h2><h3>Rival</h3>9 Low Rd, Corio VIC 3214`;
  expect(compareListing(html, 'https://directory.example/a', BUSINESS).matches).toBe(true);
});

// One contradiction outweighs a match: with the right street but an old phone number, the answer
// is false. A right number under another name is false too, while a page without the name, number
// or street gives null.
test.each<[what: string, html: string, matches: boolean | null]>([
  ['phone and address are right', `<h1>${NAME}</h1><p>(03) 5550 0142, 12 High St</p>`, true],
  ['the number is behind a button', `<h1>${NAME}</h1><a href="tel:+61355500142">Call</a>${OTHERS}`, true],
  ['the phone number is an old one', `<h1>${NAME}</h1><p>03 5550 7777, 12 High St Belmont</p>`, false],
  ['the address is an old one', `${data({ address: { streetAddress: '9 Low Rd' } })}<p>03 5550 0142`, false],
  ['only data tells the number', data({ telephone: '+61 3 5550 0142' }) + OTHERS, true],
  [
    'a review has a number and "way"',
    `<h1>${NAME}</h1>03 5550 0142 12 Reviews St Kilda 5 STARS ALL THE WAY, 1 happy place, 3 guys on the road`,
    true,
  ],
  ['only the suburb is told', data({ address: { addressLocality: 'Belmont' } }) + SUBURB, true],
  [
    'only the suburb is marked',
    marked(NAME, { addressLocality: 'Belmont' }) + marked('Rival', { streetAddress: '1 Low St' }) + SUBURB,
    true,
  ],
  ['a marked address is an old one', `${marked(NAME, { streetAddress: '9 low rd' })}03 5550 0142`, false],
  [
    'the same street is marked in another town',
    marked(NAME, { streetAddress: '12 High St', addressRegion: 'VIC', postalCode: '3220' }),
    false,
  ],
  ['an old address stands without its state', `<h1>${NAME}</h1>03 5550 0142, 14 Isle of Wight road`, false],
  ['an old address is in small letters', `<h1>${NAME}</h1>03 5550 0142, 9 low rd, geelong`, false],
  ['so is an old drive', `<h1>${NAME}</h1>03 5550 0142, 9 low drive, geelong vic 3220`, false],
  [
    'others stand below a heading, and no data tells them apart',
    `<h1>${NAME}</h1>Belmont 03 5550 0142<h2>Other plumbers in Belmont</h2><h3>Rival</h3>1 Low St`,
    true,
  ],
  [
    'an old number follows others',
    `<h1>${NAME}</h1><h2>Nearby</h2><h3>Rival</h3>03 5550 9999<h2>Contact</h2>03 5550 7777`,
    false,
  ],
  [
    'an old street is missing in the data alone',
    `${data({ address: { addressLocality: 'Belmont' } })}<h1>${NAME}</h1>9 Low Rd, 03 5550 0142`,
    false,
  ],
  [
    'the data leaves the address out',
    `${data({ telephone: '03 5550 0142' })}<h1>${NAME}</h1>9 Low Rd`,
    false,
  ],
  ['the name is another', '<h1>Geelong Gas</h1><p>03 5550 0142</p>', false],
  ['only others have numbers', `<h1>${NAME}</h1>${OTHERS}`, null],
  ['scripts have yet to fill the page', '<title>Loading</title><script src="/app.js"></script>', null],
])('of a listing can be told that %s', (_what, html, matches) => {
  expect(compareListing(html, 'https://directory.example/a', BUSINESS).matches).toBe(matches);
});
