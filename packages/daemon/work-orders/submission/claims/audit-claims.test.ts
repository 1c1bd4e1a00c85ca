import { expect, test } from 'vitest';
import { processorTime } from '#test/support/processor-time.ts';
import { auditClaims } from './audit-claims.ts';

const grounds = {
  facts: {
    business_reg: '51 824 753 556',
    phone_primary: '(08) 9335 1234',
    trade_licence: 'PL 7621',
    warranty_terms: '7 years on workmanship',
    callout_fee: 99,
    price_hot_water: 'from $1,850',
    service_areas: ['Fremantle', 'East Fremantle'],
  },
  places: ['Cottesloe'],
};

/** Each claim that a line makes, with what the audit says of it. */
async function audited(added: string, removed = ''): Promise<string[]> {
  const { findings } = await auditClaims([{ added, removed }], grounds);
  return findings.map(({ category, extracted, status }) => `${category} ${status}: ${extracted}`);
}

test.each([
  ['ABN 51824753556', ['abn verified: 51824753556']],
  ['ABN: 51 824 753 557', ['abn mismatch: 51 824 753 557']],
  ['Our ABN is 51 824 753 557. Call us.', ['abn mismatch: 51 824 753 557']],
  ['Order 51 824 753 557. Our ABN is 51 824 753 557.', ['abn mismatch: 51 824 753 557']],
  ['{"@type": "Offer", "price": "250.00"}', ['price unverified: "price": "250.00"']],
  ['Drains from &#36;250&#x21;', ['price unverified: $250']],
  ['Order 12345678901 of 2026-12-08, version 1.22.333', []],
  [
    'Call +61 8 9335 1234 or <b>0400</b> 000 000',
    ['phone mismatch: 0400 000 000', 'phone verified: +61 8 9335 1234'],
  ],
  ['<a href="tel:0893351234">08&nbsp;9335&nbsp;1234</a>', ['phone verified: 0893351234']],
  [
    'Licence No. PL7621, licence PL7622',
    ['licence mismatch: licence PL7622', 'licence verified: Licence No. PL7621'],
  ],
  ['A seven-year workmanship warranty', ['warranty verified: seven-year workmanship warranty']],
  ['We guarantee it for 84 months.', ['warranty verified: guarantee it for 84 months']],
  ['10\u2011year warranty', ['warranty mismatch: 10-year warranty']],
  [
    'Call 08&#8209;9335&ndash;9999 or 08\u20119335\u20111234',
    ['phone mismatch: 08-9335-9999', 'phone verified: 08-9335-1234'],
  ],
  ['Drains from A$250', ['price unverified: A$250']],
  [
    'Serving O’Connor and McMahons Point',
    ['suburb unverified: O’Connor', 'suburb unverified: McMahons Point'],
  ],
  ['From $99 10-year warranty', ['warranty mismatch: 10-year warranty', 'price verified: $99']],
  ['An eight year warranty', ['warranty mismatch: eight year warranty']],
  ['Warranty: lifetime', ['warranty mismatch: Warranty: lifetime']],
  ['Lifetime warranty', ['warranty mismatch: Lifetime warranty']],
  ['Callout fee $99, hot water from $1,850.00', ['price verified: $99', 'price verified: $1,850.00']],
  ['Our callout fee is $120', ['price mismatch: $120']],
  [
    'Our callout fee is $99, or $1200 at night.\nTaps from $120',
    ['price mismatch: $1200', 'price unverified: $120', 'price verified: $99'],
  ],
  ['Drains from $250', ['price unverified: $250']],
  ["text.replace(/a(.)/, '$1')", []],
  [
    'Plumbers in Fremantle, Cottesloe and Subiaco',
    ['suburb unverified: Subiaco', 'suburb verified: Fremantle', 'suburb verified: Cottesloe'],
  ],
  ['Serving homes in January. Based in Australia.', []],
  [
    '<h1>Emergency Plumber Subiaco</h1> COTTESLOE hot water, Surry Hills too',
    ['suburb unverified: Subiaco', 'suburb unverified: Surry Hills', 'suburb verified: COTTESLOE'],
  ],
  ['Serving Fremantle Homes', ['suburb verified: Fremantle']],
  ['Specialists in Blocked Drains. Covering Roofs and Gutters. Jobs in Progress', []],
  [
    'Plumbers in Success, Parramatta and Baulkham Hills',
    ['suburb unverified: Success', 'suburb unverified: Parramatta', 'suburb unverified: Baulkham Hills'],
  ],
  ['Success! Cook with gas, says Bruce Campbell. The Gardens of Perth. 12 Subiaco Road', []],
])('%s', async (text, expected) => {
  expect(await audited(text)).toEqual(expected);
});

test('what the page said before counts only when it is known to be wrong', async () => {
  expect(
    await audited('Drains from $250, call 0400 000 000', '<p>Drains from $250</p> 0400 000 000'),
  ).toEqual(['phone mismatch: 0400 000 000']);
});

test('no text takes long to be read', async () => {
  const pieces = ['1 ', 'licence ', '$1,', 'A ', 'warranty a ', '<', '0 ', 'one-', 'areaServed: ['];
  const prices = (product: string) =>
    Array.from({ length: 20_000 }, (_, row) => `${product} ${row}: $${row + 1}.50`).join('\n');
  for (const [added, removed] of [
    ...pieces.map((piece) => [piece.repeat(50_000), '']),
    [`areaServed: "${' '.repeat(200_000)}x"`, ''],
    [prices('New tap'), prices('Tap')],
  ] as [string, string][]) {
    expect(await processorTime(() => auditClaims([{ added, removed }], grounds))).toBeLessThan(5_000);
  }
});
