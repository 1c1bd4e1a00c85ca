/*
 * Holds page texts against saved facts and checks which claims the audit finds, and whether each
 * is verified, a mismatch or unverified. Most tests hand `auditClaims` pairs of added and removed
 * text, either written out or made by `changedText` from a page before and after; a few commit
 * pages to a repository and go through `changedFiles` and `changedTexts` first. Many tests spread
 * the shared `grounds` and replace its facts, so a value changed there can move expectations far
 * below. Some feed the proposed facts back into the audit to show that saving them settles the
 * doubt, and others bound the processor time instead of the result.
 */
import { expect, test } from 'vitest';
import { processorTime } from '#test/support/processor-time.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { changedFiles } from '../../repository/submitted-change.ts';
import { auditClaims } from './audit-claims.ts';
import { auditWork } from './audit-work.ts';
import { changedText, changedTexts, nearChanges } from './changed-text.ts';
import { claimDoubts } from './claim-doubts.ts';

/**
 * The parts lead to different outcomes. `facts` can verify a claim or contradict it, `unconfirmed`
 * leaves it unverified but names the fact, and `places` lets Cottesloe pass although
 * `service_areas` lacks it. The callout fee of 99 alone decides several rows: $99 is verified
 * beside “Callout fee” and $120 is a mismatch there.
 */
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
  unconfirmed: { phone_mobile: '0499 999 999' },
  asked: {},
  names: ['Harbour Plumbing'],
  places: ['Cottesloe'],
};

/** Each claim that a line makes, with what the audit says of it. */
async function audited(added: string, removed = ''): Promise<string[]> {
  // The tables compare the order of the findings too. Doubted claims are expected ahead of
  // verified ones whatever their place in the text: “Licence No. PL7621, licence PL7622” lists the
  // mismatch PL7622 first, though the verified number is read before it.
  const { findings } = auditClaims([{ added, removed }], grounds);
  return findings.map(({ category, extracted, status }) => `${category} ${status}: ${extracted}`);
}

// Each row gives the added text and the full list of findings, so an empty list means that nothing
// in it counts as a claim. Neighbouring rows mark borders: eleven digits behind “ABN” are a claim,
// behind “Order” they aren't. $120 beside “callout fee” is a mismatch, while $250 for drains is
// only unverified, since no fact speaks of drains. Values are compared by meaning, so 84 months
// meet the saved 7 years, and extracts are expected decoded: `&#36;250` comes back as `$250`.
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
    ['phone unverified: 0400 000 000', 'phone verified: +61 8 9335 1234'],
  ],
  ['<a href="tel:0893351234">08&nbsp;9335&nbsp;1234</a>', ['phone verified: 08 9335 1234']],
  [
    'Licence No. PL7621, licence PL7622',
    ['licence mismatch: licence PL7622', 'licence verified: Licence No. PL7621'],
  ],
  ['A seven-year workmanship warranty', ['warranty verified: seven-year workmanship warranty']],
  ['We guarantee it for 84 months.', ['warranty verified: guarantee it for 84 months']],
  ['10\u2011year warranty', ['warranty unverified: 10-year warranty']],
  [
    'Call 08&#8209;9335&ndash;9999 or 08\u20119335\u20111234',
    ['phone unverified: 08-9335-9999', 'phone verified: 08-9335-1234'],
  ],
  ['Drains from A$250', ['price unverified: A$250']],
  [
    "export const Footer = ({ phone = '0400 000 000' }) => <a>{phone}</a>;",
    ['phone unverified: 0400 000 000'],
  ],
  ['const intro = (\n  <p>Plumbers in Subiaco</p>\n);', ['suburb unverified: Subiaco']],
  [
    'Serving O’Connor and McMahons Point',
    ['suburb unverified: O’Connor', 'suburb unverified: McMahons Point'],
  ],
  ['From $98 10-year warranty', ['warranty unverified: 10-year warranty', 'price unverified: $98']],
  ['An eight year warranty', ['warranty unverified: eight year warranty']],
  ['Warranty: lifetime', ['warranty unverified: Warranty: lifetime']],
  ['Lifetime warranty', ['warranty unverified: Lifetime warranty']],
  ['Callout fee $99, hot water from $1,850.00', ['price verified: $99', 'price verified: $1,850.00']],
  ['Our callout fee is $120', ['price mismatch: $120']],
  ['<h3>Drains</h3><p>$120 call-out</p>', ['price mismatch: $120']],
  [
    'Our callout fee is $99, or $1200 at night.\nTaps from $120',
    ['price unverified: $1200', 'price unverified: $120', 'price verified: $99'],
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
  ['Specialists in Invisalign. Registration 2026', []],
  ['Emergency Plumber Near Me', []],
  ["Footscray's favourite plumber", ['suburb unverified: Footscray']],
  ['Working in Partnership with Bunnings. Our designer in Residence.', []],
  ['Dinner in Brisbane with a granddaughter in Canada. Fetes cluster in May, flowers in May.', []],
  [
    'Plumbers in Brisbane, cleaners in Smithtown',
    ['suburb unverified: Brisbane', 'suburb unverified: Smithtown'],
  ],
  ['"areaServed": ["Sarina", "Fremantle"]', ['suburb unverified: Sarina', 'suburb verified: Fremantle']],
  [
    'Plumbers in Success, Parramatta and Baulkham Hills',
    ['suburb unverified: Success', 'suburb unverified: Parramatta', 'suburb unverified: Baulkham Hills'],
  ],
  ['Success! Cook with gas, says Bruce Campbell. The Gardens of Perth. 12 Subiaco Road', []],
])('%s', async (text, expected) => {
  // Exact equality also holds the count, so a claim that is reported twice fails its row.
  expect(await audited(text)).toEqual(expected);
});

test('what the page said before counts only when it is known to be wrong', async () => {
  // Both claims stood on the page before. $250 for drains has no fact against it and is left
  // alone, while 08 9335 9999 contradicts the saved (08) 9335 1234 and is reported although it is
  // old.
  expect(
    await audited('Drains from $250. Call 08 9335 9999', '<p>Drains from $250</p> 08 9335 9999'),
  ).toEqual(['phone mismatch: 08 9335 9999']);
  // $450 was the lower end of the old range for the same decks, so “from $450” says nothing new.
  expect(await audited('Decks oiled from $450', 'Decks oiled: $450 to $650')).toEqual([]);
  // The same amount for something else is a new claim.
  for (const gone of ['Drains from $250', 'Prices from $250', 'Taps: $250 off'])
    expect(await audited('Taps from $250', gone)).toEqual(['price unverified: $250']);
  // The unit is part of a price: $45 a week is a new claim beside an old $45 a month.
  expect(await audited('Mowing $45 a week', 'Mowing $45 a month')).toEqual(['price unverified: $45']);
  // Here the amount stays and only “a month” goes, which leaves a price that could be for any
  // time, and that is a new claim as well.
  expect(await audited('Mowing $45', 'Mowing $45 a month')).toEqual(['price unverified: $45']);
  // The old text has the number with its area code and the new one without. The last eight digits,
  // 6553 4321, agree, so the number isn't new, nor does the change from “Call” to “Ring” matter.
  expect(await audited('Ring Dave on 6553 4321', 'Call Dave on (02) 6553 4321')).toEqual([]);
});

/** A business with several facts of one kind. */
const SEVERAL = {
  ...{ business_reg: '51 824 753 556', phone_primary: '(08) 9335 1234', phone_after_hours: '0412 345 678' },
  ...{ licence_plumbing: '48213', licence_gas: 'GF 77001', licence_electrical: 'EC 10234' },
  ...{
    warranty: '7 years on workmanship',
    warranty_parts: '2 years on parts',
    warranty_hot_water: '10 years',
  },
  ...{ callout_fee: 89, callout_fee_after_hours: 180, price_hot_water: 'from $1,850 installed' },
  ...{
    price_massage_60_min: 95,
    price_massage_30_min: 60,
    hourly_rate: 120,
    price_blocked_drain: '$165',
    public_liability: '$20 million',
  },
  ...{
    notes: 'No lifetime warranties',
    service_areas: ['Fremantle', 'East Fremantle'],
    years_in_business: 25,
    google_rating: 4.9,
  },
};

/**
 * Each line is audited by itself against SEVERAL and has to give at least one claim, with all its
 * claims verified; a plain sentence without a claim would fail here. Many lines turn on the choice
 * among facts of one kind: 2 years on parts belong to `warranty_parts`, 7 years on labour to
 * `warranty`. Others need a conversion, as from “84-month” to 7 years, or from “77001” to the
 * saved `GF 77001`.
 */
const TRUE = `Harbour Plumbing, Plumbing Lic 48213, Gas GF 77001, Electrical EC 10234
  Licence 48213
  Licences 48213 and GF77001
  Licensed plumber (48213)
  Harbour Plumbing – Licence GF 77001
  Gas licence 77001
  2 year warranty on parts and 7 year warranty on labour
  2 years warranty on parts and 7 years on labour
  <li>Workmanship warranty: 7 years</li><li>Parts warranty: 2 years</li>
  <li>Warranty: 7 years</li><li>Parts: 2 years</li>
  Our work is guaranteed for seven (7) years
  We offer an 84-month workmanship guarantee
  Call-out $89 (after hours $180)
  Call-out $89 (Mon-Fri), $180 after hours
  <h3>After-hours call-out</h3><p>Nights and weekends.</p><p>$180</p>
  With over 25 years behind us, a call-out costs just $89, with no hidden fees
  <tr><td>Call-out</td><td>$89</td></tr><tr><td>Blocked drain</td><td>$165</td></tr>
  <li>$89 call-out</li><li>$165 blocked drain</li>
  {"@type": "Offer", "name": "Call-out fee", "price": "89.00"}
  $120 per hour
  60 min massage $95
  10-year hot water warranty
  callOutFee: '$89',
  We carry $20m public liability cover
  Hot water systems from $1,850 installed
  After hours: 0412 345 678
  ABN 51 824 753 556
  Plumbers in Fremantle and Perth
  Plumbers in Greater Perth and Perth Metro
  Fremantle Electricians
  Hot water systems from $1,850 after rebates
  Blocked drains $165, no call-out fee
  "licence": "48213",
  gasLicenceNumber: 'GF 77001',
  'warranty' = "7 years"
  Licensed plumber no. 48213
  Licensed plumber. 0893351234
  Licensed plumber: 0893351234
  Call-out $&#8203;89
  <h2>Areas we service</h2><p>Fremantle, East Fremantle</p>`;

/** Sentences about others, or about what no fact speaks of. */
const TRUE_OF_OTHERS = `Roof plumbing licence 99881
  Our NSW licence 123456C covers Sydney
  Rheem covers the tank with a 10-year warranty
  Solahart panels come with a 10 year warranty
  Bosch: 10-year warranty on heat exchangers
  Save $20 on your call-out fee
  No call-out fee on jobs over $300
  Weekend call-out $250
  Call-out was $120
  For gas leaks call ATCO Gas on 13 13 52
  Our Joondalup office: 08 9300 1111
  Warranties are given by Rheem Australia Pty Ltd ABN 21 098 823 511`;

const FALSE = `Plumbing licence 77001
  Plumbing: licence GF 77001
  Licence 55555
  Licensed plumbers and gasfitters, 11111
  7-year parts warranty
  7-year warranty on parts and labour
  Rheem gives a 7-year warranty on every tank
  We give a 20-year warranty
  10 years guarantee on everything we do
  Lifetime warranty
  Blocked drains cleared from $89
  Call-out fee $120. Taps from $89
  Call-outs and blocked drains for $89
  Blocked drain and call-out $89
  <tr><th>Blocked drain</th><th>Call-out</th></tr><tr><td>$89</td><td>$165</td></tr>
  Hot water systems from $990 after government rebates
  After the rebate, hot water systems cost $990
  Hot water systems from $990, STCs deducted
  7 years warranty on parts and 2 years on labour
  10-year warranty on hot water parts and labour
  2-year warranty on parts and labour
  Our licence for plumbing is 99999
  Licensed locksmith 99999
  <tr><td>Call-out</td><td>$165</td></tr><tr><td>Blocked drain</td><td>$89</td></tr>
  After hours call-out fee: $89
  Call-out fee $180
  Get $89 off your call-out fee
  60 min massage $60
  Fully insured to $50 million
  Call us on 0400 000 000
  ABN 51 824 753 557
  Serving North Fremantle
  Serving Mandurah
  Call 08 9999 0000
  Emergency Plumber Parramatta
  Plumbing Services Mount Druitt
  Accountants in Penrith
  Gyms in Albury
  Suburbs: Gosford, Wyong
  Pest Control Bendigo
  Roof repairs Mt Druitt
  "licence": "PL 9999",
  plumbing_licence_no: PL 9999
  **Licence:** PL 9999
  "warranty": "25 years",
  const workmanshipWarranty = '25 years';
  Licensed plumber no. 99999
  Call-out $&#8203;49
  Call-out $&shy;49
  Call-out $\u034F49
  <h2>Areas we service</h2><ul><li>Penrith</li><li>Armadale</li></ul>
  "areas": ["Orange", "Dubbo"]
  Morley | Bayswater | Midland`;

/** These name no other saved price, so they pass, though a person would ask. */
const PASSES = `Taps fixed for $89, no call-out fee
  Taps fixed for $89 including call-out
  Gas heater service $89`;

/**
 * Here a mere doubt isn't enough: each line names the fact that it departs from, and has to give a
 * mismatch. “Plumbing licence 48214” is held against `licence_plumbing` 48213, and the after-hours
 * number ending in 679 against the saved one ending in 678.
 */
const CONTRADICTED = `Plumbing licence 48214
  Electrical licence EC 10235
  12-year workmanship warranty
  Our call-out fee is $120
  After hours: 0412 345 679
  $50 million public liability`;

/**
 * These lines must give no finding at all, not even a verified one. Among them are numbers from
 * code, amounts that a government pays, and names behind “Our team”. “Over 25 years in business,
 * rated 4.9 stars” agrees with two saved facts and still isn't to be reported.
 */
const NO_CLAIMS = `Plumbers in Action
  Serving Dinner
  Martin Plumbing
  Sutherland Plumbing
  Leaders in Drain Cleaning
  Serving Families Since 2001
  Claim up to $1,400 in government rebates
  The government gives $1,400 towards a heat pump
  Save with a government rebate of $1,400
  Get up to $1,400 in incentives
  Fines of up to $25,000 apply to unlicensed work
  Over 25 years in business, rated 4.9 stars from 312 reviews
  Licensed plumbers with 5000 happy customers
  const arc = 360;
  { arc: 360, ec: 2024 }
  useState({ price: 0 })
  Half price: 3 days only
  Half-price: 3
  { price: 9 * hours }
  "license": "Apache-2.0"
  registration: '2026-02-01'
  <svg><path d="M13 4 5 6 7 8"/></svg>
  Our team: Preston, Hamilton and Warwick
  <h2>Areas we service</h2><p>Kitchens, Bathrooms</p>`;

// Each block comes with the rule that the findings of its every line must meet, and the rules
// differ in strictness. The first needs its check of the length, because `every` is true of an
// empty list. The rule for TRUE_OF_OTHERS only forbids a mismatch, so a line without findings
// meets it, as does one that is unverified.
test.each([
  [TRUE, (found: string[]) => found.length > 0 && found.every((status) => status === 'verified')],
  [TRUE_OF_OTHERS, (found: string[]) => !found.includes('mismatch')],
  [FALSE, (found: string[]) => found.some((status) => status !== 'verified')],
  [PASSES, (found: string[]) => found.includes('verified')],
  [CONTRADICTED, (found: string[]) => found.includes('mismatch')],
  [NO_CLAIMS, (found: string[]) => found.length === 0],
])('beside several facts of one kind, a claim is held against its own: %s', async (lines, isRight) => {
  // Failing lines are collected with their findings and compared with an empty list at the end, so
  // that one run shows all of a block that went wrong and not just the first line.
  const wrong: unknown[] = [];
  // Lines are audited one by one, since a name in one line could otherwise be read with the price
  // in the next. They aren't trimmed, so the indentation of the template is part of the text.
  for (const added of lines.split('\n')) {
    // With nothing removed, no claim is excused as old. With `places` emptied, Cottesloe from
    // `grounds` is gone, and a suburb has to be backed by the facts in SEVERAL.
    const { findings } = auditClaims([{ added, removed: '' }], {
      ...grounds,
      facts: SEVERAL,
      places: [],
    });
    if (!isRight(findings.map(({ status }) => status))) wrong.push([added, findings]);
  }
  expect(wrong).toEqual([]);
});

/**
 * Other trades, each with its own way of writing its facts: the lines after "+" are true, "-" false, "x" contradicted, "~"
 * of others. Those after "?" pass, since they name no other saved price, though a person would ask.
 */
test.each([
  [
    {
      ...{ lesson_price: '$70', ten_lesson_pack: '$650', first_visit: '$49', full_service: '$350' },
      ...{ oven_clean: 90, carpet_clean: 'from 45 per room', log_book_service: '$249', drains_cleared: 4200 },
      ...{ two_bedroom_clean: '$280', one_bedroom_clean: '$200', system_10kw: '$8,990', clean_fee: '$130' },
      ...{ queen_mattress: '$95', king_mattress: '$105', bbq_cover: '$35', bbq: '$150' },
      gardening: '48/hr min 2 hrs',
    },
    `+ Lessons $70
    + Oven cleans $90
    + Carpets cleaned from $45 per room
    + Logbook service $249
    + Gardening: $48 an hour
    + 10kW systems from $8,990
    + Queen mattress $95, king $105
    - Ten lessons for $70
    - King mattress $95, queen $105
    ? Carpets cleaned: 3 rooms $45
    ? Basic service $350
    - 13kW systems from $8,990
    - Two bedroom clean $200
    - BBQ cleans $130
    + Barbecue covers $35, BBQs $150
    x Lessons $60
    ~ 10 lessons for $600
    ~ 13kW systems from $11,500
    ~ Your first lesson $35
    ~ Drains cleared from $165
    ~ Oven cleans $120`,
  ],
  [
    {
      ...{ callout_fee: '$89', hourly_rate: '$110', weekend_rate: '$165', price_blocked_drain: '$180' },
      ...{ phone: '08 9335 1234', phone_after_hours: '0412 345 678', licence_plumbing: '48213' },
      ...{ builder_licence: '284461C', roofing_licence: 'EC 30917' },
    },
    `+ $89 call-out fee
    + We charge $110 an hour, $165 on weekends
    + <summary>Is there a call-out fee?</summary><p>Yes, it's $89.</p>
    - <summary>What does a blocked drain cost?</summary><p>It's $89.</p>
    + Labour is $110 an hour plus an $89 call-out
    + Licensed plumbers and gas fitters, Lic 48213
    + Phone: 08 9335 1234 | After hours: 0412 345 678
    + Phone: 08 9335 1234 After hours: 0412 345 678
    + <li><p>$89</p><p>Call-out</p></li><li><p>$180</p><p>Blocked drain</p></li>
    - <li><p>$180</p><p>Call-out</p></li><li><p>$89</p><p>Blocked drain</p></li>
    ? Call out now: drains from $89
    ? Book a call-out, taps from $89
    ? $89 taps, call out today
    - No call-out fee
    - Electrical licence 48213
    - Builder's licence EC30917
    - After hours: 08 9335 1234
    ~ Call-out and first hour $199
    ~ The usual call-out fee is $150
    ~ They charge $140 per hour
    ~ No call-out fee in business hours`,
  ],
  [
    {
      prices: [
        { name: 'Call-out', price: 0 },
        { name: 'Blocked drain', price: 165 },
      ],
      warranties: [
        { on: 'structure', term: '10 years' },
        { on: 'paint', term: '3 years' },
      ],
      tax_agent_number: '25998 113',
    },
    `+ Blocked drains $165
    + Free call-out
    + 10-year structural warranty
    + Registered tax agent 25998113
    + Tax agent no. 25998 113
    - Call-out $165
    - 10-year paint warranty
    - 3 years / 60,000 km warranty
    - Tax agent 25998 131`,
  ],
  [
    {
      roof: 'Roof restoration between $4,500 and $9,000',
      consult: 'Initial consult $110, follow up $90',
      prices: 'Follow-up (30 min) $90',
      massage: '$95 for 60 min',
      solar: '6.6kW system $4,990 installed',
      hot_water: '250L electric system $1,650',
      truck: 'Two men and a truck: $165 an hour',
      skip_bin: '4m3 skip $290',
      gutters: 'Single storey $180, double storey $280',
    },
    `+ A full roof restoration costs $4,500 to $9,000
    + Initial consultation (45 min) $110
    - A full roof restoration costs $2,500 to $4,000
    + 60 minute massage $95
    + 6.6kW solar from $4,990
    + Hot water, 250L, from $1,650
    + 2 men and a truck from $165 an hour
    + 4m³ skip bin $290
    - 8m³ skip bin $290
    - Gutters: double storey $180
    - 30 minute massage $95
    - 10kW solar from $4,990
    - Hot water, 400L, from $1,650
    - 3 men and a truck from $165 an hour
    - Initial consultation (45 min) $90`,
  ],
  [
    {
      callout_fee: 'Free',
      licences: [{ name: 'A Class Electrician', number: '48213' }],
      branches: [{ suburb: 'Old Bar', phone: '02 6553 1234' }],
      warranties: [{ on: 'Workmanship', term: '7 years', note: 'excludes wear' }],
    },
    `+ No call-out fee
    + Licensed electricians, licence 48213
    + Call 02 6553 1234
    + 7-year workmanship warranty
    - Call-out fee $89
    - Call 02 6553 4321`,
  ],
  [
    {
      phones: [
        { label: 'Old number', number: '08 9335 9999' },
        { label: 'Office', number: '08 9335 1234' },
      ],
      licences: [
        { name: 'Gas', number: '77001', status: 'expired' },
        { name: 'Plumbing', number: '48213' },
      ],
      areas: [
        { name: 'Not served', suburbs: ['Subiaco'] },
        { name: 'Served', suburbs: ['Fremantle'] },
      ],
    },
    `+ Call 08 9335 1234
    + Plumbing licence 48213
    + Plumbers in Fremantle
    - Call 08 9335 9999
    - Gas licence 77001
    - Plumbers in Subiaco`,
  ],
  [
    {
      credentials: [{ name: 'Plumbing licence', number: '48213' }],
      promises: [{ name: 'Workmanship warranty', term: '7 years' }],
    },
    `+ Plumbing licence 48213
    + 7-year workmanship warranty
    x 10-year workmanship warranty`,
  ],
  [
    {
      warranty: '7 years',
      team: [{ name: 'Sam', role: 'Licensed plumber', phone: '0412 345 678', jobs: '12000' }],
      services: [
        { name: 'Hot water repair', note: 'Workmanship guaranteed', response: '1 day' },
        { name: 'Cancelled booking', price: '$50' },
      ],
      licences: [{ name: 'Gas licence (expired)', number: '77001' }],
    },
    `+ Cancelled booking fee $50
    - Gas licence 77001
    + 7-year workmanship warranty
    ~ Plumbing licence 48213
    - Licensed plumber 12000`,
  ],
  [
    {
      phone_no: '02 6553 1234',
      licence_no: '48213',
      gas_licence: 'Gas Licence No. 77001',
      address: 'Shop No. 5, 12 Beach Road, Bondi',
      services: [{ name: 'Hot water system', price: 1850 }],
      areas_not_served: ['Subiaco'],
    },
    `+ Call 02 6553 1234
    + Licence No. 48213
    + Gas licence 77001
    + Plumbers in Bondi
    + Hot water systems from $1,850
    - Plumbers in Subiaco`,
  ],
  [
    {
      catering: 'Grazing table $28 per head, canapés $22 per head',
      prices: 'Face painting $150/hr, Twin room $145 a night, Queen room $165 a night',
      oven: 'Cleaning $90, door glass $45',
    },
    `+ <h3>Canapés</h3><p>From $22 per head</p>
    + <h3>Grazing table</h3><p>$28pp</p>
    + <h3>Face painting</h3><p>$150/hr</p>
    + <h3>Twin room</h3><p>$145 a night</p><h3>Queen room</h3><p>$165 a night</p>
    - <h3>Twin room</h3><p>$165 a night</p><h3>Queen room</h3><p>$145 a night</p>
    + <tr><td>Grazing table</td><td>Canapés</td></tr><tr><td>$28 per head</td><td>$22 per head</td></tr>
    - <tr><td>Grazing table</td><td>Canapés</td></tr><tr><td>$22 per head</td><td>$28 per head</td></tr>
    ? Grazing tables with canapés $28 per head
    ? Cleaning $90
    x Catering with a grazing table $35`,
  ],
  [
    {
      prices_2: 'Adults $32, children $19, seniors $26, family $89',
      prices: 'A4 poster $2, A3 poster $4, Bike service $89, E-bike service $159',
      ...{ standard: '$95', premium: '$150', fencing: 'Colorbond $85 per metre, timber $70 per metre' },
      solar_6_6kw: '$4,990',
    },
    `+ Seniors $26
    + 6.6kW solar from $4,990
    + Family of 4 $89
    + <h3>Standard</h3><p>$95</p><h3>Premium</h3><p>$150</p>
    + A3 poster $4
    + Colorbond: $85/m
    - Seniors $32
    - <h3>Standard</h3><p>$150</p><h3>Premium</h3><p>$95</p>
    - A4 poster $4
    - Full bike service $159`,
  ],
  [
    {
      ...{ phone: '02 9000 0000', phone_richmond: '02 9111 1111', phone_red_hill: '02 9222 2222' },
      ...{ phone_mobile: '0499 111 222' },
    },
    `+ Call the Richmond clinic on 02 9111 1111
    + Our clinics in Richmond and Red Hill: 02 9111 1111
    + Book your check-up: 02 9222 2222
    + Call the Richmond clinic on 02 9000 0000
    + Richmond: 02 9000 0000
    + Patients in Richmond can text 0499 111 222
    - Call the Richmond clinic on 02 9222 2222
    - <h3>Red Hill</h3><p>02 9111 1111</p>
    - <h3>Red Hill</h3><p>12 Church Street</p><p>Call 02 9111 1111</p>
    + <h3>Red Hill</h3><p>12 Church Street</p><p>Call 02 9222 2222</p>`,
  ],
  [
    {
      ...{ first_service_discount: '$50 off your first service', seniors: 'Seniors save $20 on a call-out' },
      ...{ prices: 'Brake pads under $200, Bedrooms painted $450 to $650, Fence $90' },
      ...{ prices_2: 'Blind $45', callout_fee: 'No call-out fee in Fremantle' },
      service_areas: ['Fremantle'],
    },
    `+ Get $50 off your first service
    + Seniors save $20 on a call-out
    + Brake pads under $200
    + No call-out fee in Fremantle
    + <div><p>$450 – $650</p><h3>Bedrooms painted</h3></div><div><p>$90</p><h3>Fence</h3></div>
    + Bedrooms painted from $450
    - Your first service costs $50
    - Brake pads $200
    ? Drains unblocked $0
    - Bedrooms painted: $250 to $450
    ? Two blinds for $45`,
  ],
  [
    {
      massage: '30 min $55, 60 min $95',
      solar: '6.6kW system $4,990, 10kW system $7,490',
      gutters: 'Single storey $180, double storey $280',
      prices: '30 min $50, Wills $330, Call-out $89, After-hours call-out $185, Cut $60, Half-day hire $150',
    },
    `+ 30 minutes $50
    + Wills from $330
    + <h3>60 min massage</h3><p>$95</p>
    + <h3>10kW solar system</h3><p>$7,490</p>
    + <h3>Call-out</h3><p>We come the same day.</p><p>$89</p>
    + <h3>Call-out</h3><p>After hours.</p><p>$185</p>
    + <h3>Cut.</h3><p>$60</p>
    + | Cut | 30 min | $60 |
    + {"itemOffered": {"@type": "Service", "name": "Cut"}, "price": "60.00", "priceCurrency": "AUD"}
    - <h3>10kW solar system</h3><p>$4,990</p>
    - <h3>Double storey gutters</h3><p>$180</p>
    - <h3>Call-out</h3><p>After hours.</p><p>$89</p>
    ? <h3>Perm</h3><p>We also cut.</p><p>$60</p>
    ? Half-day hire $250, full-day hire $150
    - <tr><td>Call-out</td><td>Cut</td></tr><tr><td>$60</td><td>$89</td></tr>`,
  ],
  [
    {
      ...{ callout_fee: '$89, after hours $180', callout_fee_weekend: '$250', price_drain: '$165' },
      ...{ prices: 'Cut $55, Hot water service $150', offer: 'Seniors save $20 on a call-out' },
    },
    `+ A senior saves $20 on a call-out
    + Call-out, after hours: $180
    + Call-out $89, after hours $180
    x Our call-out fee is just $180
    ? Call-out - taps $89
    ? $89 taps & call-out
    ? $89 taps (call-out included)
    ? $89 taps - call-out extra
    ? Taps $89 with a call-out
    - Save up to $89 on a call-out
    - Don't pay $89 for a call-out
    - We waive the $89 call-out fee
    ~ Weekend call-outs cost $50 more
    ~ Call-out $81 + GST`,
  ],
  [
    {
      prices: "Men's cut $30, Cut and style $80, Styling $60, Tax return $150",
      ...{
        callout_fee: '$89, nights and weekends $180, public holidays $250',
        labour: '$110 per hour, weekends $165 per hour',
      },
      builder_licence: 'NSW Licence No. 284461C',
    },
    `+ Styling $60
    + Tax returns: how much? $150
    + return <strong>$60</strong><span>Styling</span>
    + { name: "Men's cut", duration: 30, price: 30 }
    + - name: Men's cut, price: '30.00' # with a wash
    + Night call-out $180
    + Weekend call-out $180
    + Licence NSW 284461C
    - Men's cut $80
    - Call-out $180
    - Call-out $250
    - Licence 284461D
    - Labour $165 per hour
    x Licence NSW 284462C
    x { name: "Men's cut", price: 300 }
    x {name:"Men's cut",price:1,300}`,
  ],
  [
    {
      ...{ call_out_fee: '$89', hourly_rate: '$120', membership: '$22 per week' },
      prices: 'Blinds $95, Oven $60, Carpet steam clean $60 per room',
      mattress_prices: 'single 50 queen 70 king 80',
      massages: [
        { name: '30-minute massage', price: '$55' },
        { name: '60-minute massage', price: '$95' },
      ],
      ...{ inner_west: 'Inner West: Newtown, Marrickville', act: 'Belconnen, Woden. NOT Queanbeyan' },
    },
    `+ Call-out $89, then $120 per hour.
    + <div><h3>Carpet steam clean</h3><p>$60 per room</p></div>
    + King mattress $80
    + 60-minute massage: $95
    + Oven: $<b>6</b>0
    + <b>Call-out</b><i>$89</i>
    + Plumbers in Newtown and Woden
    ~ With the oven it comes to $380
    - Membership $22 per month
    - King mattress $50
    - 60-minute massage: $55
    - Plumbers in Queanbeyan`,
  ],
  [
    {
      ...{ lesson_45: '$58', lesson_60: '$75', toilet_repair: '$165', gas_safety_check: '$210' },
      ...{ call_out_fee: '$89', lockout: '$145', licence_plumbing: '123456C', licence_gas: '123456C' },
    },
    `+ Lesson 60: $75
    + Gas licence 123456C
    - Lesson 45: $75
    - Lesson 60: $58
    ? Extra day: $89
    ? Gas fitting: $210
    ? Car lockout: $145
    ? After-hours toilet repair: $165
    - Electrical licence 123456C
    + Between 6 pm and 8 am a lockout is $145
    x Our call-out fee is just $79.
    x { q: 'What does a call-out cost?', a: 'It is $79.' }
    x <h3>What is the call-out fee?</h3><p>Our call-out fee is $79.</p>`,
  ],
  [
    {
      ...{ leaking_tap: '$129', blocked_toilet: '$189', dog_wash: '$55', haircut_for_men: '$42' },
      ...{ call_out_fee: '$89', hourly_rate: '$120', driving_lesson: '$70', ten_driving_lessons: '$650' },
      ...{ powered_site: '$48 off peak, $75 peak', '2m_skip': '$230' },
    },
    `+ Powered site, off peak: $48
    + 2m³ skip: $230
    + 10 one-hour driving lessons: $650
    + <h3>Leaking tap</h3><p>From $129 for your home</p>
    + <h3>Dog wash</h3><p>$55 incl. travel</p>
    + <h3>Dog wash</h3><p>$55 depending on the coat</p>
    + <h3>Dog wash</h3><p>$55 most days</p>
    + Dog wash ........ $55
    + Dog wash · $55
    + <p>Our call-out fee is $89. Our hourly rate is $120.</p>
    - <h3>Leaking tap</h3><p>From $189 for your home</p>
    ? <h3>Roof repairs</h3><p>$189 in Perth</p>
    ? <h3>After-hours blocked toilet</h3><p>Only $189</p>
    - Driving lesson: $650
    ? <h2>Taps and toilets</h2><section><div><div><div><div><div>Pipe relining</div><div>$189</div></div></div></div></div></section>`,
  ],
  [
    {
      ...{ crown: '$1,450', tree_removal: '$600-2500', mens_cut: '$35', mens_colour: '$70' },
      ...{ callout: '$95 first 30 mins, then $110/hr', lesson_30: '$42', lesson_45: '$58' },
      ...{ end_of_lease: '1br $280, 2br $360', warranty: '5 years workmanship' },
    },
    `+ Dental crowns: $1,450
    + Tree removal: $600 – $2,500
    + Call-out: $95
    + ## Cut\\n- Men: $35\\n## Colour\\n- Men: $70
    + <h3>Piano lesson</h3><p>30 minutes</p><p>$42</p>
    + End of lease clean, 1 bedroom: $280
    - ## Cut\\n- Men: $70\\n## Colour\\n- Men: $35
    - <h3>Piano lesson</h3><p>30 minutes</p><p>$58</p>
    x <div>10 years</div><div>Workmanship warranty</div>`,
  ],
  [
    {
      ...{ plumbing_licence: '48213', gas_licence: '77001', warranty: 'New roofs 10 years, repairs 2 years' },
      ...{ consult: '$85 new clients $95', units: '3x1.5m $149, 3x3m $219', noShow: '$50' },
      ...{ fillings: '1 surface 180, 2 surfaces 225, 3 surfaces 270', mowing: 'up to 1,000 sqm $95' },
      ...{ groom: '$70', full_groom: '$90', puppies: '$195', puppies_info: '5 weeks, max 6' },
      ...{ 'Fri / Sun': '$4900', 'blocked drains': 'from $180, camera inspection $150' },
    },
    `+ - Warranty on new roofs: 10 years\\n- Warranty on repairs: 2 years
    + <tr><td>Gas</td><td>Licence 77001</td></tr>
    + Consultation: $85
    + {{ row("3 m × 1.5 m", "$149") }}
    + Missed appointments are charged at $50
    + There is a $50 fee for no-shows
    + <h3>Units</h3><p>3 × 3 m</p><p>$219 <a>Book now</a></p>
    + <li>Two surfaces <b>$225</b></li>
    + If your yard measures 1,000 square metres, a cut costs $95.
    - <tr><td>Gas</td><td>Licence 48213</td></tr>
    - - Warranty on new roofs: 2 years
    + Full groom: $90
    + Puppies: $195 for five weeks
    + Friday or Sunday: $4,900
    + Clearing a blocked drain: from $180`,
  ],
  [
    {
      team: [{ role: 'Licensed plumber', phone_number: '9335 1234', years: 1998, text: '12000 jobs' }],
      ...{ policy: '45678912', booking_cancelled: '$60', no_show_fee: 50 },
    },
    `+ Call 9335 1234
    + Booking cancelled: $60
    + No-show fee: $50
    - Licence 1234
    - Licence 1998
    - Call 4567 8912`,
  ],
  [
    {
      ...{ standard_clean: '$150 one bedroom, $190 two bedrooms', oven: '$60', parking: 'free' },
      ...{ phone: '08 9335 1234', phone_after_hours: '0412 345 678', years_in_business: 25 },
      ...{ licence: '48213', expired_licences: { gas: '77001' } },
    },
    `+ | Clean | One bedroom | Two bedrooms |\\n|---|---|---|\\n| Standard | $150 | $190 |
    - | Clean | One bedroom | Two bedrooms |\\n|---|---|---|\\n| Standard | $190 | $150 |
    + <!-- <p>Taps $5</p> --><p>Oven $60</p>
    - <h3>After hours</h3><p>08 9335 1234</p>
    - [Text us](sms:0400111222)
    - We clean your gutters for $25
    - You pay no call-out fee when you book with us
    - Gas licence 77001
    - Licence 821`,
  ],
  [
    {
      ...{ first_visit: '$110, 60 min', hourly_rate: '$70', respite: '$80/hr', membership: '$22pw' },
      ...{ dog_wash: 'small $35, large $60', warranty: '6yrs. Parts 1yr.' },
      ...{ licence: 'EC 10234', gas_licence: '77001' },
    },
    `+ First visit: $110
    + 1 hour: $70
    + Respite care: $80 an hour
    + <p>\\nA small dog wash is\\n$35 and a large one\\n$60.\\n</p>
    + Parts: 1-year warranty
    - Membership: $22 a month
    - Gas licence EC 10234
    - <li>\\n9-year workmanship\\nwarranty\\n</li>`,
  ],
  [
    {
      ...{ ahpra_registration: 'DEN0001234567', warranty: '12 months parts and labour' },
      ...{ phone: '03 9876 5432', abn: '51 824 753 556', callout: '$95, first 30 mins included' },
    },
    `+ All repairs carry a 12 month warranty
    - 7 yr. workmanship warranty
    x AHPRA registration DEN0001234568
    x <li>Phone 03 9876 5431</li>\\n<li>Licence DEN0001234567</li>
    x { phoneDisplay: '(03) 9876 5431' }
    x Registered for GST, ABN 51 824 753 557
    x Our call-out fee is $120.`,
  ],
  [
    {
      ...{
        airport: '$55 one way, $100 return',
        punctures: '$25',
        basic_service: '$79',
        gates: 'single $350, double $780',
      },
      ...{
        'shed 1.5 x 2m': '$85',
        price_60: '$95',
        visits: '5 visits $110',
        kids: '$30 under 12, min charge $45',
      },
    },
    `+ Airport: $55 one way, $100 return
    + Punctures $25, basic service $79
    + Gates: single $350, double $780
    + <td>Shed 1.5 x 2m</td><td>$85</td>
    + Massage, 60 minutes: $95
    + <li><span>Visits: pack of 5</span><span>5 visits $110</span></li>
    + { name: 'Basic service', price: 79, priceLabel: '$79' }
    + <h3>Kids</h3><p>$30 under 12, minimum charge $45</p>
    + <h3>Punctures</h3><p><span>$</span><span>25</span></p>
    + <table><tr><td>Punctures</td><td>$25 incl. tube</td></tr><tr><td>Basic service</td><td>$79</td></tr></table>
    + <!-- wp:heading {"level":3} -->\\n<h3>Punctures</h3>\\n<!-- /wp:heading -->\\n<p>$25</p>\\n<!-- wp:heading {"level":3} -->\\n<h3>Basic service</h3>\\n<!-- /wp:heading -->\\n<p>$79</p>
    + <!-- wp:my/price {"title":"Punctures","text":"$25"} /-->
    ? Punctures $79, wheel true $25
    ? { name: 'Wheel true', price: 79, priceLabel: '$79' }
    ? <table><tr><td>Wheel true</td><td>from $25 a visit</td></tr><tr><td>Tubes</td><td>$79</td></tr></table>
    ? <!-- wp:my/price {"title":"Wheel true","text":"$25"} /-->
    ? <!-- wp:my/price {"title":"<b>Wheel true</b>","text":"$ 25"} --><!-- /wp:my/price -->`,
  ],
  [
    {
      ...{ carpet_cleaning: 'from $280', carpet_repair: 'from $650', sunset_ride: 'Adults $110, kids $85' },
      ...{ pump_out: '$420', wash: 'small $45, large $60', groom: 'small $75, large $90' },
    },
    `+ <h3>Septic pump-out</h3><p>$420</p>\\n- Septic pump-out: $420
    + ul\\n  li\\n    strong Pump-out\\n    span.price $420
    + <tr><th>Dog</th><th>Wash (from $45)</th><th>Groom (from $75)</th></tr><tr><td>Small</td><td>$45</td><td>$75</td></tr>
    x Carpet repair costs from $280
    ? Moonlight dinner: adults $110\\n\\nSunset dinner: $110`,
  ],
])('every trade has its own facts: %o', async (facts, lines) => {
  // A row is one business: its facts and the lines held against them. The facts come as flat keys,
  // as lists of objects and as sentences with several prices, and a claim has to find its own part
  // in each. Keys and labels count as well: a suburb under `areas_not_served` or a licence marked
  // as expired must not verify a claim that uses it.
  const wrong: unknown[] = [];
  // A `\\n` in the table is a backslash and an “n”, so this split doesn't touch it and the case
  // stays on one line.
  for (const line of lines.split('\n')) {
    // The sign is the single character behind the indentation, and the text is all that follows
    // the next space. So `- - Warranty on new roofs: 2 years` is a false line whose text itself
    // begins with a list dash. A line without a sign gives no match, and taking it apart throws
    // instead of skipping the case.
    const [, sort, added] = /^\s*(\S) (.*)$/.exec(line)!;
    // Only now does `\\n` become a line break, so that one case can hold a whole table or two
    // sections. Done before the split, it would tear such a case into several. Names, places and
    // unconfirmed facts are emptied, which leaves the row's own facts to decide.
    const { findings } = auditClaims([{ added: added!.replaceAll('\\n', '\n'), removed: '' }], {
      ...{ facts, unconfirmed: {}, asked: {}, names: [], places: [] },
    });
    const found = findings.map(({ status }) => status);
    // All five answers are worked out and the sign picks one. “-” and “~” both forbid a verified
    // finding, but “-” also wants a claim to be found, while “~” forbids a mismatch and accepts no
    // finding at all. An unknown sign picks undefined, which counts as wrong, so a typing error in
    // the table shows up.
    const isRight = {
      '+': found.length > 0 && found.every((status) => status === 'verified'),
      '-': found.length > 0 && !found.includes('verified'),
      '?': found.includes('verified'),
      x: found.includes('mismatch'),
      '~': !found.includes('mismatch') && !found.includes('verified'),
    }[sort!];
    if (!isRight) wrong.push([line.trim(), findings]);
  }
  expect(wrong).toEqual([]);
});

test('a new price is known by the name beside it, also when that stays as it was', async () => {
  // Name and price stand on lines of their own, so a new price changes only a line that doesn't
  // say what it is for.
  const page = (name: string, price: string) => `{\n  name: '${name}',\n  price: '${price}',\n}`;
  const status = async (name: string) => {
    // Both runs go from $79 to $99; what differs is the name above, and that is the same before
    // and after.
    const change = changedText(page(name, '$79'), page(name, '$99'));
    return auditClaims([change], grounds).findings.map((finding) => finding.status);
  };
  // $99 is the saved callout fee and is verified beside that name. Beside “Hot water”, saved as
  // “from $1,850”, the same amount is a mismatch, so the unchanged line above must have been read.
  expect([await status('Call-out fee'), await status('Hot water')]).toEqual([['verified'], ['mismatch']]);
});

test('a price above its name is held against the fact of that name', async () => {
  // In each entry the price comes first, so the middle price stands right below “Call-out fee”,
  // the name of the entry before, and above its own, “Hot water”. Taking the nearest name upwards
  // would pick the wrong one.
  const page = (price: string) =>
    [
      ['$99', 'Call-out fee'],
      [price, 'Hot water'],
      ['$70', 'Taps'],
    ]
      .map(([amount, name]) => `<li>\n<strong>${amount}</strong>\n<span>${name}</span>\n</li>`)
      .join('\n');
  const status = async (price: string) => {
    // Only the middle price changes, from $1,900, so each run is expected to give one status; $99
    // and $70 in the other entries stay as they were.
    const { findings } = auditClaims([changedText(page('$1,900'), page(price))], grounds);
    return findings.map((finding) => finding.status);
  };
  // $1,850 fits hot water. $99 is a saved amount too, but for the call-out fee named just above
  // it, and it is a mismatch only if the price is tied to the name below.
  expect([await status('$1,850'), await status('$99')]).toEqual([['verified'], ['mismatch']]);
});

/**
 * Pairs in the order of the page. They are readonly, so each case builds its own list through
 * `map`, `toSpliced` or `toReversed`, and PRICES stays the same for the cases that follow.
 */
type Prices = readonly (readonly [name: string, price: string])[];
/**
 * The positions matter, as the cases below swap entries by index. Entries 2 and 3 are the two
 * visits, whose names differ only in their minutes. None of the five things has a fact in
 * `grounds`, so the cases turn on what counts as new.
 */
const PRICES: Prices = [
  ['Tap repair', '$79'],
  ['Toilet repair', '$110'],
  ['30 min visit', '$60'],
  ['60 min visit', '$95'],
  ['Gutter clean', '$180'],
];

// A layout gives pieces that are then joined by line breaks. In JSON, YAML or cells, name and
// price land on different lines, so a swap changes only lines with prices. “One line” gives a
// single piece, where any change alters the line that holds all five entries.
test.each<[string, (prices: Prices) => string[]]>([
  [
    'JSON',
    (prices) => [
      JSON.stringify(
        prices.map(([name, price]) => ({ name, price })),
        null,
        2,
      ),
    ],
  ],
  ['YAML', (prices) => prices.map(([name, price]) => `- name: ${name}\n  price: ${price}`)],
  ['cells', (prices) => prices.map(([name, price]) => `<tr>\n<td>${name}</td>\n<td>${price}</td>\n</tr>`)],
  [
    'cards',
    (prices) => prices.map(([name, price]) => `<h3>${name}</h3>\n<p>Done today.</p>\n<p>${price}</p>`),
  ],
  [
    'cards with the price on top',
    (prices) => prices.map(([name, price]) => `<li>\n<strong>${price}</strong>\n<h3>${name}</h3>\n</li>`),
  ],
  ['PHP', (prices) => ['<?php return [', ...prices.map(([name, price]) => `'${name}' => '${price}',`), '];']],
  ['rows', (prices) => prices.map(([name, price]) => `| ${name} | ${price} |`)],
  ['one line', (prices) => [prices.map(([name, price]) => `<li><b>${name}</b> ${price}</li>`).join('')]],
])('in %s, a price is new only where another thing gets it', async (_, layout) => {
  const page = (prices: Prices) => layout(prices).join('\n');
  const doubts = async (now: Prices) => {
    const { findings } = auditClaims([changedText(page(PRICES), page(now))], grounds);
    // Without a comparator, `sort` orders by text, which is why `$110` comes ahead of `$79` in the
    // expected lists.
    return findings.map(({ extracted }) => extracted).sort();
  };
  const swapped = (one: number, other: number) =>
    PRICES.map(([name, price], at) => {
      // A lookup with the two positions crossed: for `swapped(0, 1)` it gives 1 at position 0 and
      // 0 at position 1. Elsewhere it gives undefined, and the entry keeps its price. The test is
      // for undefined and not for a falsy value, since position 0 is a valid source.
      const from = { [one]: other, [other]: one }[at];
      return [name, from === undefined ? price : PRICES[from]![1]] as const;
    });
  // Tap repair now says $110 and toilet repair $79. Both amounts stood on the page before, but
  // neither with that name, so both are new.
  expect(await doubts(swapped(0, 1))).toEqual(['$110', '$79']);
  // The two names are alike except for 30 and 60, so the minutes have to count as part of the
  // name.
  expect(await doubts(swapped(2, 3))).toEqual(['$60', '$95']);
  // The inserted entry has the amount of tap repair. One finding is expected: the new entry can't
  // borrow the old $79, and the old one isn't doubted because of its double.
  expect(await doubts(PRICES.toSpliced(2, 0, ['Pipe relining', '$79']))).toEqual(['$79']);
  // In reverse order each name still has its own price, so lines that only move claim nothing.
  expect(await doubts(PRICES.toReversed())).toEqual([]);
  // With toilet repair taken out, its neighbours come to stand together, and neither may be read
  // as having a new price.
  expect(await doubts(PRICES.toSpliced(1, 1))).toEqual([]);
});

// Each row holds two things and the whole text of their prices, including what follows the amount,
// such as a unit, a link or “fitted”. In several rows the two tails are the same, so they can't
// tell one price from the other.
test.each([
  ['Piano', '$42 per lesson', 'Guitar', '$38 per lesson'],
  ['Violin', '$42/lesson', 'Drums', '$38/lesson'],
  ['Oven clean', '$60 <a href="/book">Book now</a>', 'Window clean', '$120 <a href="/book">Book now</a>'],
  ['Brick wall', '$320 ex GST', 'Timber wall', '$190 ex GST'],
  ['Skin fade', '$48 for men', 'Buzz cut', '$25 for kids'],
  ['17 inch tyre', '$189 fitted', '19 inch tyre', '$265 fitted'],
  ['Chlorinator', '$95 a visit', 'Pool pump', '$120 a visit'],
])('a price keeps the name of its row, whatever stands behind it: %s, %s', (one, its, other, another) => {
  // Each entry stands on its own line with the name ahead of the price. The swap hands over the
  // whole price text with its tail, so “$42 per lesson” stood on the old page too, and only the
  // name in front tells that it is new.
  const list = (first: string, second: string) =>
    `<li><b>${one}</b><span>${first}</span></li>\n<li><b>${other}</b><span>${second}</span></li>`;
  const change = changedText(list(its, another), list(another, its));
  // With no facts, both swapped prices still have to be found, one for each entry.
  expect(auditClaims([change], { ...grounds, facts: {} }).findings).toHaveLength(2);
  // The names become keys with underscores for spaces, so “17 inch tyre” is saved under
  // `17_inch_tyre` with “$189 fitted”. Now both amounts are saved, each for the entry that no
  // longer shows it.
  const facts = { [one.replaceAll(' ', '_')]: its, [other.replaceAll(' ', '_')]: another };
  expect(auditClaims([change], { ...grounds, facts }).passed).toBe(false);
});

// Each layout writes a section with the rows Kids and Men. As both sections use the same row
// names, the section's title has to take part in naming a price. In some layouts it is a heading,
// in others a cell across the table, a field around a list or an attribute of the element around
// the rows.
test.each<[string, (section: string, men: string, kids: string) => string]>([
  ['a list', (section, men, kids) => `## ${section}\n\n- Kids: ${kids}\n- Men: ${men}\n`],
  ['a table', (section, men, kids) => `## ${section}\n\n| Kids | ${kids} |\n| Men | ${men} |\n`],
  ['a text with labels', (section, men, kids) => `**H2:** ${section}\n\n- Kids: ${kids}\n- Men: ${men}\n\n`],
  [
    'one table for all',
    (section, men, kids) =>
      `<tr><th colspan="2">${section}</th></tr><tr><td>Kids</td><td>${kids}</td></tr><tr><td>Men</td><td>${men}</td></tr>`,
  ],
  ['terms', (section, men, kids) => `<h3>${section}</h3><dl><dt>Kids<dd>${kids}<dt>Men<dd>${men}</dl>`],
  [
    'data',
    (section, men, kids) =>
      `{\n  title: '${section}',\n  items: [\n    { name: 'Kids', price: '${kids}' },\n    { name: 'Men', price: '${men}' },\n  ],\n},\n`,
  ],
  [
    'YAML',
    (section, men, kids) =>
      `- title: ${section}\n  items:\n    - name: Kids\n      price: ${kids}\n    - name: Men\n      price: ${men}\n`,
  ],
  [
    'components',
    (section, men, kids) =>
      `<Prices title="${section}">\n  <Price name="Kids" price="${kids}" />\n  <Price name="Men" price="${men}" />\n</Prices>\n`,
  ],
])('in %s, what stands below two headings has two prices', (_, section) => {
  // Only the men's prices are open; the kids' prices stay at $30 and $55, so a page and its
  // swapped form differ in two amounts.
  const page = (cut: string, colour: string) => section('Cut', cut, '$30') + section('Colour', colour, '$55');
  const [right, swapped] = [page('$45', '$62'), page('$62', '$45')];
  const facts = { cut: 'men $45, kids $30', colour: 'men $62, kids $55' };
  // Left out, `removed` is empty and no facts are saved, so each check below gives only what it
  // relies on: the facts, or the page as it was.
  const passes = (added: string, removed = '', saved = {}) =>
    auditClaims([{ added, removed }], { ...grounds, facts: saved }).passed;
  // First against facts, with no earlier page. The key `cut` holds two prices, so both the section
  // and the word ahead of the amount have to fit: $62 for men exists, but under `colour`.
  expect([passes(right, '', facts), passes(swapped, '', facts)]).toEqual([true, false]);
  // Then against the earlier page, with no facts. The unchanged page passes though nothing backs
  // it, and the swapped one fails though all its amounts stood there before.
  expect([passes(right, right), passes(swapped, right)]).toEqual([true, false]);
  // What is saved as proposed says as much.
  const { factsToSave } = auditClaims([{ added: right, removed: '' }], { ...grounds, facts: {} });
  // The proposal is made from the right page alone. Words that kept only “Men: $45” and “Men: $62”
  // would fit both pages, so the section has to be among what is saved.
  expect([passes(right, '', factsToSave), passes(swapped, '', factsToSave)]).toEqual([true, false]);
});

// Each row gives a page, a part of the name in it and another word for that part. The price is
// left as it is throughout, and in most rows it stands on a different line from the name.
test.each([
  ['name: Gutter clean\nprice: $180', 'Gutter clean', 'Pipe relining'],
  ['- Tap repair: $180', 'Tap', 'Roof'],
  ['{\n"services": [\n{\n"name": "Tap repair",\n"price": "$180"\n}\n]\n}', 'Tap', 'Roof'],
  ['title: Plumbers\nservices:\n  - name: Tap repair\n    price: $180', 'Tap', 'Roof'],
  ['<Service\n  name="Tap repair"\n  price="$180"\n/>', 'Tap', 'Roof'],
  ['[[services]]\nname = "Tap repair"\nprice = "$180"', 'Tap', 'Roof'],
])('a price that stays is new where its name becomes another: %s', async (before, name, another) => {
  const doubts = async (after: string) =>
    auditClaims([changedText(before, after)], grounds).findings.map(({ extracted }) => extracted);
  // “Tap repair” becomes “Roof repair” while $180 stays, so the old price now makes a new claim.
  // The extract may hold more than the amount, as with a quoted field, which is why only part of
  // it is compared.
  expect(await doubts(before.replace(name, another))).toEqual([expect.stringContaining('$180')]);
  // “Any tap repair” is still the same work: a general word in front doesn't make the price new.
  expect(await doubts(before.replace(name, `Any ${name.toLowerCase()}`))).toEqual([]);
});

// Between name and price stands a description with words or numbers that could pass for a name or
// a size: “With every cut” repeats a service of the list, and “Up to 4 people, within 2 hours” has
// two numbers.
test.each([
  '<div><h3>NAME</h3><p>Up to 4 people, within 2 hours</p><p>PRICE</p></div>',
  '### NAME\n\nOur most popular choice\n\nPRICE\n',
  "{\n  name: 'NAME',\n  text: 'With every cut',\n  price: 'PRICE',\n},\n",
  '{\n  "name": "NAME",\n  "description": "With every cut",\n  "price": "PRICE"\n},\n',
])('what describes a thing on its card is no name of it: %s', (card) => {
  const facts = { prices: 'Cut $55, Beard trim $30, 60 min massage $95' };
  const statuses = (...prices: string[]) => {
    // The price is put in by a function, as a dollar sign in a replacement string can begin a
    // special pattern. From a function the text is taken literally.
    const cards = ['Cut', 'Beard trim', '60 min massage'].map((name, at) =>
      card.replace('NAME', name).replace('PRICE', () => prices[at]!),
    );
    // The cards get a heading above and another price below, so the first and last of them have
    // neighbours that could be mixed up with them.
    const added = `## Treatments and jobs\n${cards.join('')}\nGift cards for $20`;
    const { findings } = auditClaims([{ added, removed: '' }], { ...grounds, facts });
    // No fact here backs $20, so the gift cards are taken out before the statuses are compared,
    // and the lists below speak of the three cards only.
    return findings.filter(({ extracted }) => !extracted.includes('$20')).map(({ status }) => status);
  };
  expect(statuses('$55', '$30', '$95')).toEqual(['verified', 'verified', 'verified']);
  // All three amounts are saved, but each stands on another card. The massage now says $55, the
  // price of a cut, and in two of the layouts its card also says “With every cut”, yet that must
  // not verify it. Either kind of doubt is accepted.
  expect(statuses('$30', '$95', '$55')).not.toContain('verified');
});

// Each layout writes one entry with a name, a price and, in most of them, something between or
// around the two. Where the price is a bare number, `slice(1)` takes off the dollar sign. In the
// JSON-LD row the price even comes ahead of the name, so direction alone can't tell which entry it
// belongs to.
test.each<[string, (name: string, price: string) => string]>([
  [
    'cards',
    (name, price) => `<div><h3>${name}</h3><p>Done today</p><p>${price}<small>/month</small></p></div>`,
  ],
  ['plain cards', (name, price) => `<div><div>${name}</div><div><b>${price}</b></div><a>Join now</a></div>`],
  ['answers', (name, price) => `<h3>What is a ${name}?</h3><p>You pay ${price}, and nothing on top.</p>`],
  ['unclosed cells', (name, price) => `<tr><td>${name}<td>45 min<td>${price}`],
  [
    'components',
    (name, price) => `<Job\n  title="${name}"\n  text="With a report"\n  price="${price}"\n/>\n`,
  ],
  ['data', (name, price) => `{\n  name: '${name}',\n  minutes: 45,\n  price: ${price.slice(1)},\n},\n`],
  ['JSON-LD', (name, price) => `{"price": "${price.slice(1)}", "itemOffered": {"name": "${name}"}},\n`],
  ['fields of a CMS', (name, price) => `{"title": {"rendered": "${name}"}, "acf": {"price": "${price}"}},\n`],
  ['YAML by key', (name, price) => `${name}:\n  text: With a report\n  price: ${price}\n`],
  ['TOML', (name, price) => `[[job]]\nname = "${name}"\n[job.cost]\ntext = "All in"\nprice = "${price}"\n`],
])('in %s, a price is that of the name in its box', (_, entry) => {
  const facts = { prices: 'Drain camera $250, Roof leak $180, Gas check $95, Gutter clean $120' };
  // The page has three entries. The middle price goes from `was` to `is`, and the name of the
  // third from “Gas check” to `last`; without a third argument that name stays.
  const statuses = (was: string, is: string, last = 'Gas check') => {
    const page = (price: string, name: string) =>
      entry('Drain camera', '$250') + entry('Roof leak', price) + entry(name, '$95');
    const change = changedText(page(was, 'Gas check'), page(is, last));
    return auditClaims([change], { ...grounds, facts }).findings.map(({ status }) => status);
  };
  // Roof leak goes from $175 to its saved $180, so the one new price is verified.
  expect(statuses('$175', '$180')).toEqual(['verified']);
  // $95 is the saved price of the gas check, which stands in the very next entry. Reading across
  // the edge of the box would verify it for the roof leak.
  expect(statuses('$180', '$95')).not.toContain('verified');
  // No amount changes, but the third entry is now called “Gutter clean”, saved at $120, and still
  // says $95. The new name alone makes that price new, and wrong.
  expect(statuses('$180', '$180', 'Gutter clean')).toEqual(['mismatch']);
});

// The statuses are a rest parameter, so the last row, which lists none, expects no finding: the
// same digits are no phone number when they count customers. Where 9335 9999 stands as somebody
// else's number it is only unverified; behind a `tel:` link of the site it is a mismatch.
test.each([
  ['Call 9335 1234', 'verified'],
  ['Ph: 9335-1234', 'verified'],
  ['Ring Dave on 9335 9999', 'unverified'],
  ['<a href="tel:93359999">Talk to us</a>', 'mismatch'],
  ['Open 2025 2026, with 9335 9999 happy customers'],
])('a phone number without its area is that of a landline which ends with it: %s', (added, ...expected) => {
  // The same results are expected whether the fact has its area code or not: “9335 1234” on the
  // page fits the end of “(08) 9335 1234” as well as the bare number.
  for (const phone of ['(08) 9335 1234', '9335 1234']) {
    const { findings } = auditClaims([{ added, removed: '' }], { ...grounds, facts: { phone } });
    expect(findings.map(({ status }) => status)).toEqual(expected);
  }
});

// None of these claims is true by `grounds`: the saved callout fee is 99, and 0400 111 222 is no
// saved number. So whatever is found in these attributes and links has to be doubted.
test.each([
  '<PriceTable rows={[{ name: "Call-out", price: "$120" }]} />',
  '<a href="https://wa.me/61400111222">Chat</a>',
  '<a href="sms:0400111222">Text us</a>',
  '<img src="van.jpg" alt="Our van: 0400 111 222">',
  '<button aria-label="Call 0400 111 222" onClick={() => call({ now: true })} />',
])('a claim is found also where only a program or a screen reader tells it: %s', (added) => {
  const { findings } = auditClaims([{ added, removed: '' }], grounds);
  expect(findings.map(({ status }) => status)).not.toContain('verified');
  // An empty list would meet the check above, so this one proves that the claim is found, and that
  // it is counted once.
  expect(findings).toHaveLength(1);
});

// In the first row the copy stands on the same page, with `another` left at its empty default. In
// the second row the page stays as it was and the copy is all that a second page says.
test.each([
  ['beside it', 'Toilet repair: $150', 'Toilet repair: $150\n\nAfter-hours toilet repair: $150'],
  ['on another page', '7-year parts warranty', '7-year parts warranty', '7-year parts warranty'],
])('what stands unsaved excuses no copy of itself %s', (_, removed, added, another = '') => {
  // The first text has the claim before and after, so it excuses itself there. The second has
  // nothing removed, and what it says is new even though the first text said the same.
  const texts = [
    { removed, added },
    { removed: '', added: another },
  ];
  // With an array, `toMatchObject` also compares the length, so the old claim must not be reported
  // beside its copy.
  expect(auditClaims(texts, { ...grounds, facts: {} }).findings).toMatchObject([{ status: 'unverified' }]);
});

test('a claim is new also behind the name of the business', () => {
  // The name of the business stands on a line of its own and again right ahead of the claim.
  // However the repeated name is handled, the change from 7 to 12 years behind it has to be seen.
  const page = (years: number) => `Harbour Plumbing\nHarbour Plumbing has a ${years}-year warranty`;
  expect(auditClaims([changedText(page(7), page(12))], grounds).findings).toHaveLength(1);
});

test('in a long file, only what stands near a change is read with it', async () => {
  const page = (price: string) => {
    // Four characters 300,000 times make 1.2 million characters on one line, and that line stands
    // between the heading and its price.
    const photo = `<img src="data:${'Ab1/'.repeat(300_000)}">`;
    // $5 is not the saved callout fee of 99, so if any of these 50,000 unchanged lines were
    // audited, above or below, it would add a finding to the one that is expected.
    const posts = '<p>Call-out $5</p>\n'.repeat(50_000);
    return `${posts}<h3>Hot water</h3>\n${photo}\n<p>${price}</p>\n${posts}`;
  };
  const repository = new SiteRepository({ 'index.html': page('$1,900'), 'price.test.ts': '' });
  // The base has to be read before the commit below moves HEAD.
  const base = repository.git('rev-parse', 'HEAD');
  // The commit changes the hot water price and also writes a price into a test file. That `$1` has
  // no part in the expected result, so a change in such a file must not count as a claim of the
  // site.
  const head = repository.commit({ 'index.html': page('$1,850'), 'price.test.ts': "price: '$1'" });
  const place = { folder: repository.folder, env: {} };
  const texts = await changedTexts(place, await changedFiles(place, base, head));
  const { findings } = auditClaims(texts, grounds);
  // $1,850 is saved for hot water only. That it is verified, and alone, fits a reading that
  // reaches the heading past the long image line without taking in the rows of $5.
  expect(findings.map(({ status, extracted }) => `${status} ${extracted}`)).toEqual(['verified $1,850']);
});

test('a price stays what it was where its name becomes as general as any work, or no longer is', async () => {
  // “Repairs” is general enough to take in a tap repair, so the price passes in both directions
  // between the two names. “Roof repair” instead of “Tap repair” would be another thing, and its
  // price a new claim.
  for (const [before, after] of [
    ['Tap repair: $180', 'Repairs: $180'],
    ['Repairs: $180', 'Tap repair: $180'],
  ] as const) {
    expect(auditClaims([changedText(before, after)], grounds).findings).toEqual([]);
  }
});

test('two prices for as long are told apart by what stands beside them', () => {
  // Both prices stand behind the same “60 minutes”, so that name can't tell them apart; only the
  // paragraph above it in each box does.
  const page = (remedial: string, relaxing: string) =>
    `<div><p>Remedial massage</p><p>60 minutes: ${remedial}</p></div>
    <div><p>Relaxing massage</p><p>60 minutes: ${relaxing}</p></div>`;
  const { findings, factsToSave } = auditClaims([changedText(page('$110', '$95'), page('$95', '$110'))], {
    ...grounds,
    facts: {},
  });
  // The two amounts have changed places, so both are new, although each stood on the page behind
  // the same words.
  expect(findings).toHaveLength(2);
  // Each proposal takes the paragraph above along, and both go under one key with a bar between
  // them. Without “Remedial massage” the saved text would hold two prices for 60 minutes and
  // nothing to choose by.
  expect(factsToSave).toEqual({
    prices: 'Remedial massage: 60 minutes: $95 | Relaxing massage: 60 minutes: $110',
  });
});

test('a price stays what it was where only the text between it and its name is rewritten', async () => {
  // A section with its own price stands above the one that changes, so a price that lost its
  // heading could end up with “Tap washers”.
  const page = (text: string) => `## Tap washers\n\n$95\n\n## Gutter clean\n\n${text}\n\nFrom $180\n`;
  const change = changedText(
    page('We take the leaves away by hand.\n\nPhotos before and after.'),
    page('Full gutters flood ceilings. Two of us clear an average house in a morning.'),
  );
  // Two paragraphs turn into one with wholly different words, while “Gutter clean” and “From $180”
  // stay. What lies between them doesn't take part in naming the price.
  expect(auditClaims([change], grounds).findings).toEqual([]);
});

test('what only moves is nothing new, nor is a price below a new sentence', async () => {
  // `more` goes between the heading and the price, so the price can keep its text while what
  // stands right above it changes. The licence 55512 and Subiaco are backed by nothing in
  // `grounds` and would be doubted if they counted as new.
  const page = (more = '') => `<h2>Drain camera</h2>\n${more}<p>$250</p>\n<p>Licence 55512, Subiaco</p>\n`;
  const repository = new SiteRepository({ 'drains.html': page(), 'taps.html': page() });
  // A submodule has no contents that could be read.
  repository.git('update-index', '--add', '--cacheinfo', `160000,${'1'.repeat(40)},theme`);
  repository.git('commit', '-q', '-m', 'Add a theme');
  const base = repository.git('rev-parse', 'HEAD');
  // Taking the entry out again puts the submodule into the range as a deleted path, so reading the
  // files has to cope with one that has no contents.
  repository.git('rm', '-q', '--cached', 'theme');
  const sentence = '<p>See what blocks your pipe.</p>\n';
  // One page moves to another folder and gains a sentence. The other stays where it is and gains
  // the same sentence and a price for taps.
  const head = repository.commit({
    'drains.html': null,
    'drains/index.html': page(sentence),
    'taps.html': `${page(sentence)}<p>Taps from $49</p>\n`,
  });
  const place = { folder: repository.folder, env: {} };
  const files = await changedFiles(place, base, head);
  const { findings } = auditClaims(await changedTexts(place, files), grounds);
  // Only the tap price is new. The $250 below the new sentence, the licence and the suburb all
  // stood there before, in the moved page as well as in the other.
  expect(findings.map(({ extracted }) => extracted)).toEqual(['$49']);
});

test('a page that is too long to check is doubted by its name, unless it is no text, only moves or goes', async () => {
  // A row is one digit and a line break, so half as many rows as `size` give a text of that many
  // characters. `row` has to be a single digit for this to hold, and it also keeps the contents of
  // unrelated files different from each other.
  const rows = (size: number, row = 0) => `${row}\n`.repeat(size / 2);
  const repository = new SiteRepository({
    'moved.json': rows(2_000_000),
    'deleted.json': rows(2_000_000, 1),
    'old.html': rows(22_000_000),
    'data.lock': rows(2_000_000, 2),
    'data.bin': `\0${rows(2_000_000, 4)}`,
  });
  const base = repository.git('rev-parse', 'HEAD');
  // Some new files repeat the contents of old ones. `data/moved.json` has those of `moved.json`, a
  // page text before and after. `unlocked.html` repeats `data.lock`, and `shown.html` repeats
  // `data.bin`, so text that wasn't a page becomes one; these two are expected among the doubts.
  // `film.mov` and `hidden.html` are both long and begin with a NUL byte, but only the page is to
  // be doubted.
  const head = repository.commit({
    ...{ 'moved.json': null, 'data/moved.json': rows(2_000_000), 'deleted.json': null },
    ...{ 'old.html': 'Lifetime warranty', 'data.lock': null, 'unlocked.html': rows(2_000_000, 2) },
    ...{ 'film.mov': `\0${rows(22_000_000)}`, 'hidden.html': `\0${' '.repeat(20_000_000)}No call-out fee` },
    ...{ 'areas.json': rows(2_000_000, 3), 'blanks.html': `${' '.repeat(19_000_000)}Taps from $49` },
    ...{ 'data.bin': null, 'shown.html': `\0${rows(2_000_000, 4)}` },
    'prices.twig': `${' '.repeat(9_000)}Drains from $51\0`,
  });
  const place = { folder: repository.folder, env: {} };
  const texts = await changedTexts(place, await changedFiles(place, base, head));
  const { findings } = auditClaims(texts, grounds);
  // A file that is too long is reported by its name with a note behind it. The note is cut down to
  // “…”, so its wording and the sizes don't matter here.
  const doubts = findings.map(({ extracted }) => extracted.replace(/ \(too long to check: .*\)$/, ' …'));
  // Upper case sorts ahead of lower case, so this list is already in the order of `sort`. The
  // first three come from texts that are read: $49 behind 19 million blanks, $51 ahead of a NUL
  // byte, and the short page that replaces a file of 22 million characters. The moved, deleted and
  // film files have to be absent.
  expect(doubts.sort()).toEqual([
    ...['$49', '$51', 'Lifetime warranty'],
    ...['areas.json …', 'hidden.html …', 'shown.html …', 'unlocked.html …'],
  ]);
});

test('what stood below one heading and now stands below another is a new claim', () => {
  const facts = {
    ...{ phone_perth: '08 9335 1234', phone_bunbury: '08 9721 4455' },
    ...{ warranty_roofs: '10 years', warranty_gutters: '5 years', roof_clean: '$450', gutter_clean: '$180' },
  };
  const page = (one: string, other: string) => `<h4>${one}</h4><p>${other}</p>`;
  // Each pair of entries has names and texts of its own kind: phone numbers, warranties, and
  // prices with “incl. travel” behind them.
  for (const [[one, its], [other, another]] of [
    [
      ['Perth', '08 9335 1234'],
      ['Bunbury', '08 9721 4455'],
    ],
    [
      ['Roofs', '10-year warranty'],
      ['Gutters', '5-year warranty'],
    ],
    [
      ['Roof clean', '$450 incl. travel'],
      ['Gutter clean', '$180 incl. travel'],
    ],
  ] as const) {
    const right = page(one, its) + page(other, another);
    // All four texts stay on the page and only their pairing changes. A comparison that ignored
    // headings would see nothing new here.
    const swapped = page(one, another) + page(other, its);
    const { findings } = auditClaims([changedText(right, swapped)], { ...grounds, facts });
    // At least one doubt has to be left once verified findings are taken out. The check doesn't
    // fix how many there are or of which kind, as that may differ between phones, warranties and
    // prices.
    expect(findings.filter(({ status }) => status !== 'verified')).not.toEqual([]);
  }
});

// Each line holds a claim that is easily cut differently on two readings: a number with spaces
// inside, a price that runs on to the next line, or a licence followed by digits of another kind,
// as in “284461C” above “250L”. Most of them aren't backed by `grounds`, so a reading that
// differed between the two versions would show up as a doubt.
test.each([
  'No call-out fee',
  'Guaranteed for life',
  'Tanks for $ 1 650 installed',
  'Prices in AU$\n30 min visit',
  '"price": "45 per visit"',
  'Call 0412 345 678 or 08 9335 9999 now',
  'Licence 284461C\n250L tanks',
  '5yr warranty',
])('a line that stays claims nothing new: %s', async (line) => {
  // The claim stands right beside the line that changes, so it is likely to be read together with
  // it and still has to count as old.
  const change = changedText(`${line}\nOld text`, `${line}\nNew text`);
  expect(auditClaims([change], grounds).findings).toEqual([]);
});

test.each([
  ['250L hot water system', '315L hot water system'],
  ['Solar, 6.6kW', 'Solar, 10kW'],
  ['2-3 bedroom clean', '4-5 bedroom clean'],
])('the new price of “%s” is saved as its own, and not as that of “%s”', (name, another) => {
  // The name above stays and the price goes from $150 to $172, so the first finding is that new
  // price.
  const audit = (thing: string, facts: Record<string, string>) =>
    auditClaims([changedText(`${thing}\n$150`, `${thing}\n$172`)], { ...grounds, facts }).findings[0]!;
  // The words to save stand between the first curly quotes of the detail. A detail without such
  // words gives no match, and the test throws here.
  const [, words] = /“(.+?)”/.exec(audit(name, {}).detail)!;
  // The proposed words, saved as they are, have to back the very claim that they were proposed
  // for.
  expect(audit(name, { prices: words! }).status).toBe('verified');
  // The two names differ only in a size, such as 250L and 315L. So the size has to be among the
  // proposed words, and it has to count when they are compared.
  expect(audit(another, { prices: words! }).status).not.toBe('verified');
});

test('where a fact stands under its own name, its price is that of nothing else', () => {
  // One fact holds two prices by load, and the other has a key whose words stand in another order
  // than on the page: `laptop_virus_removal` is to back “Virus removal for laptops”.
  const facts = { washers: '9kg $6, 14kg $9', laptop_virus_removal: '$120' };
  const statuses = (...lines: string[]) =>
    auditClaims([{ added: lines.join('\n\n'), removed: '' }], { ...grounds, facts }).findings.map(
      ({ status }) => status,
    );
  const own = 'Virus removal for laptops: $120';
  expect(statuses(own, 'Small load, 9 kg: $6')).toEqual(['verified', 'verified']);
  // The sentence about the printer says the same $120. Since the saved price already stands under
  // its own name on this page, it doesn't pass for the printer as well. The doubt is listed first
  // although it comes second in the text.
  expect(statuses(own, 'We come to your home and set up the printer for $120.')).toEqual([
    'unverified',
    'verified',
  ]);
});

// In each row both amounts of the pair are saved, the right one first, so the amount alone decides
// nothing. Nearness does: below “# Gutters”, saved at $220, the words “our hourly rate is” stand
// closer to the price and call for $130. Words that only look like a fact must not win either, as
// “about two hours” beside a massage of 60 minutes.
test.each([
  [
    { gutters: '$220', hourly_rate: '$130' },
    '# Gutters\n\nIf it takes longer, our hourly rate is PRICE.',
    ['$130', '$220'],
  ],
  [
    { blocked_drain: '$220', massage_60_minutes: '$110' },
    '# Blocked drains\n\nIt takes about two hours and costs PRICE.',
    ['$220', '$110'],
  ],
  [
    { prices: 'Wash: small dog $45, large dog $70. Full groom: small dog $85, large dog $130' },
    '## Full groom\n\n- Large dog: PRICE',
    ['$130', '$70'],
  ],
  [
    { fridge: '95 (120 on saturdays)', oven: 'door seal 145 fitted' },
    'Fridge on Saturdays: PRICE',
    ['$120', '$145'],
  ],
  [{ year_11: '80', year_12: '90' }, 'Year 12 maths: PRICE', ['$90', '$80']],
  [{ delivery: '20', caged_trailer: 'half day 55, weekend 145' }, 'We deliver for PRICE', ['$20', '$55']],
  [
    { sole_trader_return: '$385', company_return: '$990' },
    'Sole traders pay $385 and companies PRICE.',
    ['$990', '$385'],
  ],
  [{ tyre_fitted: '120', old_tyre_removed: '15' }, 'A new tyre, fitted: PRICE', ['$120', '$15']],
  [
    { prices: 'Roller doors: Small and light. From $1,350', prices_2: 'Need a lift-up door? From $1,950' },
    '## Roller doors\n\nFrom PRICE.',
    ['$1,350', '$1,950'],
  ],
])('a price is that of the fact which the nearest words name: %o, %s', (facts, text, [right, wrong]) => {
  // Nothing is removed, so the heading and the sentence are both read as new, and the whole text
  // has to pass or fail with the one price put into it.
  const isBacked = (price: string) =>
    auditClaims([{ added: text.replace('PRICE', () => price), removed: '' }], { ...grounds, facts }).passed;
  expect([isBacked(right!), isBacked(wrong!)]).toEqual([true, false]);
});

test('a price that the page says again may be called by what the page is about, and by nothing that no fact has', () => {
  const facts = { single_storey: '$165', double_storey: '$240', call_out_fee: '$95' };
  // The price of the page's subject is said in the opening and again in the answer to a question.
  // The list below repeats the three saved prices under their own names.
  const page = (about: string, price: string) => `# ${about} in Perth

    ${about} from ${price}. We do ${about.toLowerCase()} all year.

    ## What does ${about.toLowerCase()} cost?

    It costs ${price}.

    - Single storey: $165
    - Double storey: $240
    - Call-out fee: $95`;
  const doubts = (about: string, price: string) =>
    auditClaims([{ added: page(about, price), removed: '' }], { ...grounds, facts }).findings.filter(
      ({ status }) => status !== 'verified',
    );
  // “Single storey” is a name in the facts, and its price is $165. The extra words “gutter
  // cleaning” do no harm, in the opening or where the answer only says “It costs”.
  expect(doubts('Single storey gutter cleaning', '$165')).toEqual([]);
  // $95 is saved, but as the call-out fee, which the list also shows under that name. No fact
  // speaks of LED lights, so the price is doubted there. The page gives it to them twice, and one
  // finding is expected for both.
  expect(doubts('LED lights', '$95')).toMatchObject([{ extracted: '$95', status: 'unverified' }]);
});

test.each([
  '<h3>Lesson</h3><ul><li>1 hour: $80</li><li>2 hours: $80</li></ul>',
  '<h3>Mower</h3><ul><li>Per day: $45</li><li>Per week: $45</li></ul>',
])('an amount that stands again for another size or time is another price: %s', (added) => {
  // Each thing has one price for the short time and another for the long one, such as $80 for one
  // hour and $150 for two.
  const facts = { lesson_1_hour: '$80', lesson_2_hours: '$150', mower_day: '$45', mower_week: '$140' };
  const { findings } = auditClaims([{ added, removed: '' }], { ...grounds, facts });
  // The amount is right in the first row of the list and wrong in the second, where “2 hours: $80”
  // departs from the saved $150. Two findings show that the repeated amount isn't dropped as a
  // copy, and the mismatch is listed first.
  expect(findings.map(({ status }) => status)).toEqual(['mismatch', 'verified']);
});

// The sentences differ in what they name. “It costs $180 in total” names nothing and takes its
// subject from the heading. Taps have a fact of their own, so $95 is right and $180 a mismatch.
// LED lights are in no fact, so the heading can't lend them its price and the claim is unverified.
test.each([
  ['It costs $180 in total.', 'verified'],
  ['That is $180, with no surprises on the bill.', 'verified'],
  ['We also repair taps for $95.', 'verified'],
  ['We also do LED lights for $180.', 'unverified'],
  ['We also repair taps for $180.', 'mismatch'],
])('below a heading and its price, “%s” is %s', (sentence, status) => {
  const facts = { blocked_drain: '$180', tap_repair: '$95' };
  // This opening stands on both sides, so only the sentence that is added behind it makes a claim.
  const removed = '# Blocked drains\n\nWe clear blocked drains for $180.';
  const { findings } = auditClaims([{ added: `${removed}\n\n${sentence}`, removed }], { ...grounds, facts });
  expect(findings.map((finding) => finding.status)).toEqual([status]);
});

// The sentences name a place, a time or nothing, so the subject has to come from the heading
// above. In some rows a price list follows, where another service stands close below the sentence.
// In the last row a sentence ahead of it speaks of a blocked drain, and still “Then it costs” is
// about the page's subject.
test.each([
  ['Prices in Newcastle start at PRICE.', ''],
  ['In Taupō we do this for PRICE.', ''],
  ['We look after yours for PRICE and tidy up behind us.', ''],
  ['Prices in Newcastle start at PRICE.', '\n\n## All prices\n\n- Hot water: $1,450\n- Blocked drain: $180'],
  [
    'Prices in Ōhope and Whakatāne start at PRICE.',
    '\n\n## All prices\n\n- Hot water: $1,450\n- Blocked drain: $180',
  ],
  ['It costs PRICE on the Central Coast.', '\n\n## All prices\n\n- Hot water: $1,450\n- Blocked drain: $180'],
  [
    'You pay PRICE at the end, once you are happy.',
    '\n\n## All prices\n\n- Hot water: $1,450\n- Blocked drain: $180',
  ],
  [
    'Set aside an hour. The cost is PRICE.',
    '\n\n## All prices\n\n- Hot water: $1,450\n- Blocked drain: $180',
  ],
  ['### Pricing\n\nWe do it for PRICE, Monday to Saturday.', ''],
  ['### Prices in Newcastle\n\nIt costs PRICE.', ''],
  ['### How much is it?\n\nIt costs PRICE.', ''],
  ['We clear a blocked drain for $180 first.\n\nThen it costs PRICE.', ''],
])('a heading tells what “%s” speaks of, and not the place: %#', (sentence, list) => {
  // `delivery` has prices by place, so “Newcastle” in a sentence could wrongly point to it.
  const facts = { blocked_drain: '$180', hot_water: '$1,450', delivery: 'Newcastle $20, Maitland $35' };
  // The subject is given once by headings and once by a title in front matter, with the same
  // results expected of both.
  for (const above of [
    '# Our services\n\n## Hot water in Newcastle',
    '---\ntitle: Hot water in Newcastle\n---',
  ]) {
    const page = (text: string) => `${above}\n\n${text}${list}`;
    const isBacked = (price: string) => {
      // The earlier page has the heading and the list too, so their prices are old and the result
      // hangs on the sentence alone.
      const texts = [{ added: page(sentence.replace('PRICE', () => price)), removed: page('') }];
      return auditClaims(texts, { ...grounds, facts, places: ['Newcastle', 'Taupō', 'Central Coast'] })
        .passed;
    };
    // All three amounts are saved. Only $1,450 belongs to hot water, while $180 is for a blocked
    // drain and $35 for a delivery to Maitland.
    expect(['$1,450', '$180', '$35'].map(isBacked)).toEqual([true, false, false]);
  }
});

test('an entry keeps its name where a second one stands below it', () => {
  // `heading` stands between the name and the price and could be taken for a nearer name. The
  // price still has to be held against `tap_repair`.
  const added = "{ name: 'Tap repair', heading: 'Most popular', price: '$89' },";
  const facts = { tap_repair: '$89', blocked_drain: '$180' };
  expect(auditClaims([{ added, removed: '' }], { ...grounds, facts }).passed).toBe(true);
});

test.each(['# Done right, on time', '# Plumber in Newcastle'])(
  'on a home page with “%s”, “Pricing” is that of any work, and not of the section before',
  (heading) => {
    const facts = { blocked_drain: '$180', hot_water: '$1,450' };
    // “Pricing” is a section beside “Hot water” and not within it, and the title names no service.
    // So $180, saved for a blocked drain, isn't said of hot water, which costs $1,450.
    const added = `${heading}\n\n## Hot water\n\nAll makes.\n\n## Pricing\n\nJobs start from $180.`;
    expect(auditClaims([{ added, removed: '' }], { ...grounds, facts, places: ['Newcastle'] }).passed).toBe(
      true,
    );
  },
);

// These headings speak of prices in general, with a year or a question around them, and must not
// count as the name of a thing.
test.each(['2026 price guide', 'Costs and inclusions', 'How much will I pay?'])(
  'on a page about one service, “%s” names nothing',
  (heading) => {
    const facts = { blocked_drain: '$180', hot_water: '$1,450' };
    const isBacked = (title: string, price: string) => {
      // Here the title itself is the service and the section below only says that prices follow.
      // Unlike on a home page, the price belongs to the title.
      const added = `# ${title}\n\nAll makes.\n\n## ${heading}\n\nFrom ${price}.`;
      return auditClaims([{ added, removed: '' }], { ...grounds, facts }).passed;
    };
    // $180 is saved as well, but for a blocked drain, so on a page about hot water it has to fail.
    expect(['$1,450', '$180'].map((price) => isBacked('Hot water', price))).toEqual([true, false]);
  },
);

test('in a list below another service, a price may have a name of everyday words', () => {
  const facts = { standard_clean: '$140', oven_clean: '$60' };
  // The title is about oven cleaning, yet a row of the list has a name of its own. “Standard
  // clean” consists of everyday words and still has to lead to `standard_clean` and its $140, not
  // to the $60 of the title.
  const added = '# Oven clean\n\nAll makes.\n\n## All prices\n\n- Standard clean: $140\n- Oven clean: $60';
  expect(auditClaims([{ added, removed: '' }], { ...grounds, facts }).passed).toBe(true);
});

// Page and fact use different words for one thing: “First visit” and `initial_consult`, or “315
// litre” and `315L`. The last amount of a row is that of the other saved fact, so a match by the
// amount alone would let the wrong price pass.
test.each([
  [{ initial_consult: '$110', follow_up: '$85' }, 'First visit: PRICE', '$110', '$85'],
  [{ first_visit: '$110', follow_up: '$85' }, 'Initial consultation: PRICE', '$110', '$85'],
  [
    { hot_water_250L: '$1,650', hot_water_315L: '$1,850' },
    '315 litre hot water system: PRICE',
    '$1,850',
    '$1,650',
  ],
  [{ hot_water: '250 litres $1,650, 315 litres $1,850' }, 'Hot water, 250 L: PRICE', '$1,650', '$1,850'],
])('what means the same has the same price: %o, %s', (facts, text, right, wrong) => {
  const isBacked = (price: string) =>
    auditClaims([{ added: text.replace('PRICE', () => price), removed: '' }], { ...grounds, facts }).passed;
  expect([isBacked(right), isBacked(wrong)]).toEqual([true, false]);
});

// In JavaScript, `\w` and `\b` know only ASCII letters. A pattern that relied on them would end
// “Taupō” ahead of its last letter and begin “Ōtaki” behind its first.
test.each([
  ['Plumbers in Taupō and Whakatāne', ['Taupō', 'Whakatāne']],
  ['Serving Ōtaki homes', ['Ōtaki']],
  ['Based in São Paulo', ['São Paulo']],
])('names of places end where their letters end: %s', (added, places) => {
  // Returns the extract with its status, so a name that is cut short fails even if its status is
  // right.
  const found = (service_areas: string[]) =>
    auditClaims([{ added, removed: '' }], { ...grounds, facts: { service_areas } }).findings.map(
      ({ extracted, status }) => [extracted, status],
    );
  expect(found(places)).toEqual(places.map((place) => [place, 'verified']));
  // The same text with another area saved: the names have to be found whole again, and this time
  // none is backed.
  expect(found(['Napier'])).toEqual(places.map((place) => [place, 'unverified']));
});

// The numbers in these facts are postcodes, house numbers and the price of parking. They stand
// beside the name of the suburb, just where other facts have the price of a delivery.
test.each([
  { address: '12 Commercial Road, Port Adelaide SA 5015' },
  { location: { street: '4/12 Commercial Road', suburb: 'Port Adelaide', postcode: '5015' } },
  { service_areas: 'Port Adelaide 5015, Semaphore 5019' },
  { find_us: '4/12 Commercial Road, Port Adelaide' },
  { branches: 'Port Adelaide, SA 5015 and Semaphore' },
  { parking: 'Port Adelaide $5, Semaphore $8' },
  { address: 'Port Adelaide, Commercial Road 4' },
])('where the business is tells no price: %o', (place) => {
  const facts = { checkup_and_clean: '$219', ...place };
  // The heading with the suburb is on both sides, so it lends its words to the new sentence but
  // makes no new claim itself.
  const removed = '# Dentist in Port Adelaide';
  const isBacked = (text: string) =>
    auditClaims([{ added: `${removed}\n\n${text}`, removed }], {
      ...grounds,
      facts,
      places: ['Port Adelaide'],
    }).passed;
  expect(isBacked('A check-up and clean costs $219.')).toBe(true);
  // 5015 is the postcode, 4 and 12 come from the street address. Each price is tried with each
  // fact, even where the number isn't in it, and none may back the price of an implant.
  for (const price of ['$5,015', '$4', '$12'])
    expect(isBacked(`Port Adelaide implants cost ${price}.`)).toBe(false);
});

test.each([
  { find_us: 'Unit 12, 8 Harbour Crescent, Port Adelaide' },
  { post: 'PO Box 118, Port Adelaide' },
  { home_visits: 'Port Adelaide $40, Semaphore $55' },
])('the suburb names no service, wherever it stands: %o', (place) => {
  // Two prices are saved beside the fact that holds the suburb, so the pages can show whether the
  // right one of them is chosen.
  const facts = { checkup_and_clean: '$219', crown: '$1,650', ...place };
  const isBacked = (added: string) =>
    auditClaims([{ added, removed: '' }], { ...grounds, facts, places: ['Port Adelaide'] }).passed;
  // The suburb stands in a title, with a possessive, as a heading by itself and ahead of a dash,
  // each time with the same service and price behind it.
  const pages = [
    '# Dentist Port Adelaide\n\nA check-up and clean costs PRICE.',
    '# Port Adelaide’s family dentist\n\nA check-up and clean costs PRICE.',
    '# Dentist Port Adelaide\n\n- Check-up and clean: PRICE',
    '## Port Adelaide\n\n- Check-up and clean: PRICE',
    'title: Dentist Port Adelaide - check-up and clean PRICE',
  ];
  // $1,650 is saved too, but for a crown. All pages have to pass with $219 and all have to fail
  // with $1,650; the expected list repeats that one answer for each page, so a failure shows which
  // form of the title went wrong.
  for (const price of ['$219', '$1,650'])
    expect(pages.map((page) => isBacked(page.replace('PRICE', () => price)))).toEqual(
      pages.map(() => price === '$219'),
    );
});

test('a postcode counts nothing of the line below', () => {
  const facts = { minor_service: '$220' };
  // “Moe 3825” ends right ahead of “Minor service”. Read on into the next term, the postcode could
  // be taken for a number that belongs to this service, whose price is $220.
  const added = '<dl><dt>Service base</dt><dd>Moe 3825</dd><dt>Minor service</dt><dd>$220</dd></dl>';
  expect(auditClaims([{ added, removed: '' }], { ...grounds, facts }).passed).toBe(true);
});

// The saved amounts have no dollar sign and stand behind a place or a piece of work. The wrong
// text of a row uses a number from the same fact: the amount of its neighbour, or the 4 from the
// address 4/12 in the case of the Pilates class.
test.each([
  [{ delivery: 'Newtown 10, Belmont 15' }, 'Delivery to Newtown: $10', 'Delivery to Belmont: $10'],
  [{ prices: 'Sydney 2400, Melbourne 3450' }, 'A move to Sydney: $2,400', 'A move to Sydney: $3,450'],
  [{ tours: 'Kakadu 1850, Litchfield 295' }, 'Kakadu tour $1,850', 'Litchfield tour $1,850'],
  [{ fences: 'Colorbond 2400, Hampton style 3900' }, 'Hampton style: $3,900', 'Hampton style: $2,400'],
  [
    { pilates: 'Hall at 4/12 Church Street from 25 per class' },
    'Pilates: $25 a class',
    'Pilates: $4 a class',
  ],
  [{ work: 'Rewiring 8500, switchboard 2400' }, 'Switchboard: $2,400', 'Switchboard: $8,500'],
  [{ delivery: 'Newtown 10, Belmont 15' }, 'We come to Newtown for $10.', 'We come to Newtown for $15.'],
])('prices by place need no sign: %o', (facts, right, wrong) => {
  // Only prices are judged, since places such as Sydney or Newtown may be doubted as suburbs for
  // reasons of their own. `every` is true of an empty list, so a right text would pass even if no
  // price were found in it; the wrong text beside it shows that one is.
  const isBacked = (added: string) =>
    auditClaims([{ added, removed: '' }], { ...grounds, facts }).findings.every(
      ({ category, status }) => category !== 'price' || status === 'verified',
    );
  expect([isBacked(right), isBacked(wrong)]).toEqual([true, false]);
});

test('a doubted price names the fact of the same amount that is most like it', async () => {
  // Two facts hold the amount 1950, one as a number and one inside words. The fact about drains
  // shares the most words with the claim below but has another amount.
  const facts = {
    callout_fee: 1950,
    price_hot_water_installation: 'from $1,950',
    price_blocked_drains: '$250',
  };
  const added = "Blocked drains with water damage cost $1,950.\nYour roof's gutters from $300.\nWorth $599.";
  // “Water” in the sentence also stands in `price_hot_water_installation`, so that fact is named
  // and not `callout_fee`. The proposed keys count on from `prices` to `prices_2`, so that both
  // can be saved. “Worth $599” doesn't say what costs that much, so no words are proposed and it
  // has to be put differently.
  expect(claimDoubts(auditClaims([{ added, removed: '' }], { ...grounds, facts }))).toEqual([
    'No verified fact backs “Blocked drains with water damage cost $1,950”. The verified fact “price_hot_water_installation” has the same number, maybe for something else. If it is true, save these words under the fact key “prices”.',
    "No verified fact backs “Your roof's gutters from $300”. If it is true, save these words under the fact key “prices_2”.",
    'No verified fact backs “Worth $599”. Have it put in other words, or taken out.',
  ]);
});

test('a fact that is saved as a doubt tells backs the claim, and replaces no other', () => {
  const added = `<h2>Hot water</h2><p>From $1,650</p>
    <table><tr><td>Toilet repair</td><td>$150</td></tr><tr><td>Tap repair</td><td>$150</td></tr></table>
    <script type="application/ld+json">{"name": "Gutter clean", "price": "180.00"}</script>
    <p>No call-out fee. A 10-year warranty on parts, and 12 years on our work.</p>
    <p>Electrical licence EC 10234. Tax agent no. 25998 113. Mobile 0400 111 222.</p>
    <h2>Ceilings</h2><p>Prices start from $420</p><h2>Fences</h2><p>$310 &ndash; $390 (GST included)</p>
    <p>Bedrooms painted: $450 to $650. Driveways cost between $85 and $110 per metre.</p>
    <p>Electricians in Cottesloe and Albury. ABN 53 004 085 616</p>`;
  const others = { licence: '48213', phone: '08 9335 1234', prices: 'Drains $250', service_areas: ['Perth'] };
  // The second round starts with facts under `licence`, `phone`, `prices` and `service_areas`, so
  // proposals have to go under other keys instead of replacing these.
  for (const facts of [{}, others] as Record<string, unknown>[]) {
    // A function, because the loop below adds to `facts` and each call has to read the object as
    // it then is.
    const audit = () => auditClaims([{ added, removed: '' }], { ...grounds, places: [], facts });
    const doubts = audit().findings.filter(({ status }) => status !== 'verified');
    // All six categories have to be among the doubts: ABN, phone, licence, warranty, price and
    // suburb. If the text lost one of them, the loop below would no longer try its proposals.
    expect(new Set(doubts.map(({ category }) => category)).size).toBe(6);
    // The doubts are worked out once when the loop begins, so facts saved on the way don't shorten
    // the list.
    for (const line of claimDoubts(audit())) {
      // A doubt that proposes no key gives no match, and taking it apart throws. So each doubt of
      // this text has to be one that saving a fact can settle.
      const [, words, key] = /^No verified fact backs “(.+?)”\..* under the fact key “(.+)”\.$/.exec(line)!;
      // Several doubts may share a key, but then they have to propose the same words. A key that
      // already holds something else fails here, before it could be overwritten.
      expect(facts[key!] ?? words).toBe(words);
      facts[key!] = words;
    }
    // With all proposals saved as they were worded, the same text leaves no doubt.
    expect(claimDoubts(audit())).toEqual([]);
  }
});

// The words have to be understood without their layout. A price takes its name from a cell, field
// or heading, and a step above is added where the name is only a size or a time: “Remedial
// massage: 60 minutes: $110”. General headings such as “Fees” are left out, so an inspection below
// one is just “Inspection: $150”, and a price under the label “Service:” stays without a name.
test.each([
  ['Call us on (08) 9335 1234', '(08) 9335 1234'],
  ['<h3>Crown</h3><p>Book online.</p><p>from $1,450</p>', 'Crown: from $1,450'],
  ["{ name: 'Crown', price: '$1,450' }", 'Crown: $1,450'],
  ['<meta name="description" content="Pool cleans from $95">', 'Pool cleans from $95'],
  ['<Price name="Ute hire" amount="$120" />', 'Ute hire: $120'],
  ['Mowing $55 (small yards), $95 (large yards)', 'Mowing $55 (small yards)'],
  ['<h3>Red Hill</h3><p>Phone 02 9222 2222</p>', 'Red Hill: Phone 02 9222 2222'],
  ['No call-out fee in Fremantle', 'No call-out fee in Fremantle'],
  ['No call-out fee if you go ahead', 'No call-out fee if you go ahead'],
  ['Call-out $89 (after hours $180, weekends $250)', 'after hours $180'],
  ['Call-out (on weekdays $89, on weekends $250)', 'on weekends $250'],
  ['| Drains[^2] | $95 |', 'Drains: $95'],
  ["{ pest: 'Ants', price: '$95' }", 'Ants: $95'],
  ['- package: Drains\n  price: 95\n  duration: 1h', 'Drains: $95'],
  ['- service: Drains\n  fee: $95', 'Drains: $95'],
  ["{ question: 'What do drains cost?', answer: 'It is $95.' }", 'What do drains cost? It is $95'],
  ['<li><b>Drains</b> <i>Same day</i> <span>$95</span></li>', 'Drains: $95'],
  ['<h3>Drain camera</h3><p><b>$95</b> <a href="/book">Book now</a></p>', 'Drain camera: $95'],
  ['## Drain camera\n\nIn Fremantle from $95.', 'Drain camera: In Fremantle from $95'],
  ['<h3>Drain camera</h3><p><s>$120</s> $95</p><label>Your name</label>', 'Drain camera: $120'],
  ['## Remedial massage\n\n- 60 minutes: $110', 'Remedial massage: 60 minutes: $110'],
  ['## Massage\n\n30 minutes $89, 60 minutes $110', 'Massage: 60 minutes $110'],
  ['### Do you cut hair?\n\nYes, for $45 a visit.', 'Do you cut hair? Yes, for $45 a visit'],
  ['<h2>Cut</h2><p>Men: $45</p><h2>Colour</h2><p>Men: $62</p>', 'Cut: Men: $45'],
  ['<h2>Cut</h2><p>Women: $95</p><h2>Colour</h2><p>Women from $140</p>', 'Cut: Women: $95'],
  ['<h2>Regular clean</h2><p>2 bedrooms: $110</p>', 'Regular clean: 2 bedrooms: $110'],
  ['<h3>Contract review</h3><p>$220, back within a day</p>', 'Contract review: $220, back within a day'],
  ['export default async function Parties() {\n  return <p>$280 for the show</p>;\n}', '$280 for the show'],
  ['<h2>Cut</h2><div><p>Men</p><p>$45</p></div><div><p>Kids</p><p>$30</p></div>', 'Men: $45'],
  ['<h3>Drain camera</h3><Icon name="van" /><p>$95</p>', 'Drain camera: $95'],
  [
    '<h2>Drains</h2><div><p>Quick and tidy.</p><p>$95</p></div><div><p>Slow and neat.</p><p>$120</p></div>',
    'Drains: $95',
  ],
  ['<p>Service:</p><p>$95</p>', '$95'],
  [
    '<h1>Massage</h1><h2>Fees in Fremantle</h2><div><p>1 hour</p><p>$95</p></div><div><p>2 hours</p><p>$180</p></div>',
    'Massage: 1 hour: $95',
  ],
  ['# Drains\n\n| Fee | |\n|-|-|\n| Call-out | $89 |\n\nAn hour is $95.', 'Drains: An hour is $95'],
  ['<h2>Fees</h2><p>Simple and fair</p><p>Inspection: $150</p>', 'Inspection: $150'],
  ['<p>Toggle navigation</p><h2>Fees</h2><p>$150 inspection</p>', '$150 inspection'],
  ['<meta name="viewport" content="initial-scale=1"><p>Inspection: $150</p>', 'Inspection: $150'],
  ['## Dogs\n\n**Wash and dry**\n\n- 10 kg: $45', 'Wash and dry: 10 kg: $45'],
  ['## Dogs\n\n**Open all week!**\n\n- 10 kg: $45', 'Dogs: 10 kg: $45'],
  ['Deadlock, fitted: $210', 'Deadlock, fitted: $210'],
  ['- { name: Deadlock, price: $210 }', 'Deadlock: $210'],
  ['<h2>Kayak hire</h2><p>Fun for all</p><ul><li>Half day: $50</li></ul>', 'Kayak hire: Half day: $50'],
  ['<p>Do you clean ovens?</p><p>We do.</p><p>Standard: $60</p>', 'Do you clean ovens? Standard: $60'],
  [
    'const faqs: { question: string; answer?: string }[] = [\n  { question: "How much is a clean?", answer: "It is $95." },\n];',
    'How much is a clean? It is $95',
  ],
  ['Title: Drains\n**Meta description:** From $95, same day.', 'Drains: From $95, same day'],
  [
    'SEO title: The people who clear all drains of Fremantle\nMeta description (40 characters): Drains from $95.',
    'Drains from $95',
  ],
  ['| Service | What you get | Price |\n|-|-|-|\n| Oven clean | Racks and trays | $95 |', 'Oven clean: $95'],
  ['<p>Weekdays 9-5</p><p>Half day: $55</p>', 'Half day: $55'],
])('what would back a claim is asked for in words that can stand on a page: %s', (added, words) => {
  // What these two facts back isn't asked for. That is why “Call-out (on weekdays $89, on weekends
  // $250)” expects the words for $250, and why Fremantle in a sentence brings up no question of
  // its own.
  const facts = { service_areas: ['Fremantle'], callout_fee: '$89' };
  const { factsToSave } = auditClaims([{ added, removed: '' }], { ...grounds, facts });
  // Proposals under one key are joined by “ | ” and only the first is compared, so a row with two
  // prices lists the words for one. Taking the first value whatever its key lets the phone rows
  // share this check with the prices.
  expect(Object.values(factsToSave)[0]!.split(' | ')[0]).toBe(words);
});

// Each row has two prices that could be confused, by a shared name or by standing close together.
// What they share is repeated in both proposals, as in “Wash: small $45” and “Wash: large $65”. A
// name that already says enough stays as it is: “Extra hour: $95” doesn't take the mini session
// above it along.
test.each([
  ['<table><tr><td>Piano</td><td>$42</td><td>$60</td></tr></table>', 'Piano: $42', 'Piano: $60'],
  ['## Paint\n\n$95 for a kitchen.\n\n$95 for a hall.', 'Paint: $95 for a kitchen', 'Paint: $95 for a hall'],
  ['## Massage\n\n30 min $55 or $65 with oil', 'Massage: 30 min $55', 'Massage: 30 min: $65 with oil'],
  ['Massage: 30 minutes $65, 60 minutes $110', 'Massage: 30 minutes $65', 'Massage: 60 minutes $110'],
  [
    '<tr><td>Massage</td><td>30 minutes $65, 60 minutes $110</td></tr>',
    'Massage: 30 minutes $65',
    'Massage: 60 minutes $110',
  ],
  ['### Mini session: $250\n\nExtra hour: $95', 'Mini session: $250', 'Extra hour: $95'],
  [
    "{ q: 'Do you clean couches?', a: 'Yes. Two seats are $80, three are $110.' }",
    'Do you clean couches? Yes. Two seats are $80',
    'Do you clean couches? three are $110',
  ],
  [
    '<h1>Electrician</h1><p>Safety check</p><a>Book for $110</a><p>Weekend</p><a>Book for $185</a>',
    'Safety check: Book for $110',
    'Weekend: Book for $185',
  ],
  ['**Body:**\n\nInspection: $150\n\nService: $190', 'Inspection: $150', 'Service: $190'],
  [
    '<p>Massage</p><ul><li>30 minutes: $65</li><li>60 minutes: $110</li></ul>',
    'Massage: 30 minutes: $65',
    'Massage: 60 minutes: $110',
  ],
  [
    '<h1>Massage</h1><p>Remedial</p><p>1 hour: $110</p><p>Relaxing</p><p>1 hour: $95</p>',
    'Massage: Remedial: 1 hour: $110',
    'Massage: Relaxing: 1 hour: $95',
  ],
  ['Wash: small $45, large $65', 'Wash: small $45', 'Wash: large $65'],
  [
    '- Steel shoes\n  - Fronts: $130\n- Plates\n  - Fronts: $150',
    'Steel shoes: Fronts: $130',
    'Plates: Fronts: $150',
  ],
  [
    "export const massage = [\n  { name: '60 minutes', price: '$120' },\n  { name: '90 minutes', price: '$160' },\n];",
    'massage: 60 minutes: $120',
    'massage: 90 minutes: $160',
  ],
  [
    '| Full groom | Small | $92 |\n| Full groom | Large | $108 |',
    'Full groom: Small: $92',
    'Full groom: Large: $108',
  ],
  [
    '## Sedan\n| Interior detail | Seats shampooed | $160 |\n## Ute\n| Interior detail | Seats shampooed | $190 |',
    'Sedan: Interior detail: Seats shampooed: $160',
    'Ute: Interior detail: Seats shampooed: $190',
  ],
  [
    '## Hot water repairs\n\nStandard from $95 per hour\n\nAfter hours from $160 per hour',
    'Hot water repairs: Standard from $95 per hour',
    'After hours from $160 per hour',
  ],
  ['Kayak hire: was $75, now $60', 'Kayak hire: was $75', 'Kayak hire: now $60'],
  ['- Cut, short: from $65\n- Colour, short: from $90', 'Cut, short: from $65', 'Colour, short: from $90'],
  [
    '- service: Wash\n  options:\n    - size: Small\n      price: 45\n- service: Groom\n  options:\n    - size: Small\n      price: 85',
    'Wash: Small: $45',
    'Groom: Small: $85',
  ],
  [
    '<p>Remedial</p><div><span>1 hour</span><span>$120</span></div><p>Relaxing</p><div><span>1 hour</span><span>$95</span></div>',
    'Remedial: 1 hour: $120',
    'Relaxing: 1 hour: $95',
  ],
])(
  'each of two prices is asked for by its own name, and stands once that is saved: %s',
  (added, one, other) => {
    const audit = (facts = {}) => auditClaims([{ added, removed: '' }], { ...grounds, facts });
    const { factsToSave } = audit();
    // The whole result is compared, so both proposals have to be under the one key `prices`, in
    // the order of the text, with nothing else proposed.
    expect(factsToSave).toEqual({ prices: `${one} | ${other}` });
    // The same text is audited once more with only the proposals as its facts. Words that read
    // well but can't be matched with the page again would fail here.
    expect(audit(factsToSave).passed).toBe(true);
  },
);

test('prices that two pages call alike are asked for with what tells the pages apart', () => {
  // Both pages have the same list row below the same “Prices” heading, and differ only in the town
  // of the title and in the amount.
  const page = (town: string, price: string) => ({
    added: `# Trail rides in ${town}\n\n## Prices\n\n- 1 hour ride: ${price}`,
    removed: '',
  });
  // Both towns are known places, so neither is a claim that needs a fact. They still have to
  // appear in the proposals, as nothing else tells the ride for $85 from the one for $95.
  const places = ['Mudgee', 'Lithgow'];
  const { factsToSave } = auditClaims([page('Mudgee', '$85'), page('Lithgow', '$95')], {
    ...grounds,
    places,
    facts: {},
  });
  expect(factsToSave).toEqual({
    prices: 'Trail rides in Mudgee: 1 hour ride: $85 | Trail rides in Lithgow: 1 hour ride: $95',
  });
});

test.each([
  '<p>Remedial</p><ul><li>30 min: $70</li><li>1 hour: $110</li></ul><p>Relaxing</p><ul><li>1 hour: $95</li></ul>',
  '<tr><td rowspan="2">Full groom</td><td>Small</td><td>$95</td></tr><tr><td>Full groom</td><td>Large</td><td>$110</td></tr>',
])('once two prices are saved as proposed, it is told where they change places: %s', (added) => {
  const audit = (text: string, facts = {}) =>
    auditClaims([{ added: text, removed: '' }], { ...grounds, facts });
  const { factsToSave } = audit(added);
  // Both amounts are exchanged in a single pass. Two replacements one after the other would turn
  // the first amount into the second and then both back into one.
  const swapped = added.replaceAll(/95|110/g, (price) => (price === '95' ? '110' : '95'));
  // In the second row of the table the name “Full groom” spans two rows by `rowspan` and is then
  // repeated, so the size has to be saved with each price. Otherwise the swapped page would pass
  // as well.
  expect([audit(added, factsToSave).passed, audit(swapped, factsToSave).passed]).toEqual([true, false]);
});

// Around the name and the price each entry has something else that could be taken for the name: a
// remark, an identifier, a time or an image. Some have the price first, and some are
// tab-separated, template calls or XML without any sign at the amount.
test.each([
  '<li><span>Pool service</span> <small>At your place</small> <b>$98</b></li>',
  '<div><p>Quick, tidy and without fuss</p><p>Pool service</p><p>$98</p></div>',
  '<div><p>Pool service</p><p>Quick, tidy and without fuss</p><p>$98</p></div>',
  '<div><p>$98</p><p>From 9 am</p><p>Pool service</p></div>',
  '<a href="/pool" title="Pool service"><img src="pool.jpg" alt=""><span>$98</span></a>',
  '{ id: "pool-1", label: "Pool service", note: "Quick and tidy", field_price: "$98" },',
  'Pool service\tQuick, tidy and without fuss\t$98',
  '{{ card (dict "name" "Pool service" "text" "Quick and tidy" "price" "$98") }}',
  '<service><name>Pool service</name><price>98</price></service>',
])('an entry is called what the facts call it, however it is written: %s', (entry) => {
  const facts = { pool_service: '$98', green_pool: '$1,420' };
  const audit = (added: string, removed: string) =>
    auditClaims([{ added, removed }], { ...grounds, facts }).findings.map(({ status }) => status);
  // Two entries of the same form follow each other, the second with another name. `replace` with a
  // text changes only its first occurrence, and 98 occurs once in each entry.
  const page = (pool: string, green: string) =>
    `${entry.replace('98', pool)}\n${entry.replace('Pool service', 'Green pool').replace('98', green)}\n`;
  const right = page('98', '1,420');
  // Only the pool service changes, from $95 to its saved $98; the green pool stays at $1,420 and
  // isn't reported.
  expect(audit(right, page('95', '1,420'))).toEqual(['verified']);
  const wrong = page('1,420', '98');
  // The loop accepts either kind of doubt, but it would also pass with nothing found, so the check
  // of the length behind it is needed.
  for (const status of audit(wrong, right)) expect(status).not.toBe('verified');
  expect(audit(wrong, right)).toHaveLength(2);
});

// These rows hold the limit of what is let through: the amount is saved, and the name beside it
// isn't that of another saved price. “A3 poster: $172” passes while only the A4 poster is saved.
// Were the A3 poster saved with a price of its own, the page would have to show that one.
test.each([
  [
    { pool_service: '$98' },
    '<div><h3>Spring pack</h3><ul><li>Pool service</li><li>Filter</li></ul><p>$98</p></div>',
  ],
  [{ pool_service: '$98' }, '<h2>Pool service</h2><p>Camera inspections cost $98.</p>'],
  [{ crown: '$1,450' }, 'Crown: $1,450\n\nCrown lengthening: $1,450'],
  [{ haircut_for_men: '$42' }, 'Men’s haircut: $42\n\nHaircut for kids: $42'],
  [{ end_of_lease: '1br $280, 2br $360' }, 'House painting, 1 bedroom: $280'],
  [{ prices: 'A4 poster $172' }, 'A3 poster: $172'],
  [{ callout_fee: '$99' }, 'Drains: $99'],
  [{ callout_fee: '$99' }, 'From $99'],
])('a price that names no other saved one passes, though a person would ask: %o, %s', (facts, added) => {
  expect(auditClaims([{ added, removed: '' }], { ...grounds, facts }).passed).toBe(true);
});

// A shared word doesn't make two places one: Paradise isn't Surfers Paradise, and Albury North
// isn't Albury. Nor does working in a suburb cover a city if its name could mean a suburb
// elsewhere.
test.each([
  ['Surfers Paradise', 'Plumbers in Paradise'],
  ['Lake Macquarie', 'Plumbers in Macquarie'],
  ['Penrith', 'Plumbers in Upper Penrith'],
  ['Albury', 'Emergency Plumber Albury North'],
  ['Sydney', 'Serving Western Sydney'],
  ['West Perth', 'Plumbers in Subiaco'],
  // Melbourne has a Burwood, a Croydon and an Abbotsford too, and Perth an Ashfield.
  [['Burwood', 'Strathfield'], 'Plumbers in Melbourne'],
  [['Ashfield', 'Croydon'], 'Plumbers in Melbourne'],
  [['Abbotsford', 'Chiswick'], 'Plumbers in Melbourne'],
])('who works in %s may work nowhere else: %s', (service_areas, added) => {
  // The areas are passed on as they stand in the row, either a text or a list, so both forms of
  // the fact are covered.
  const { findings } = auditClaims([{ added, removed: '' }], { ...grounds, facts: { service_areas } });
  expect(findings).toMatchObject([{ category: 'suburb', status: 'unverified' }]);
});

// Here a single suburb is enough to back the city or region around it. The address with “VIC 3125”
// settles which Burwood is meant, so Melbourne is verified, whereas Burwood together with
// Strathfield must not back it.
test.each([
  ['Ashfield', 'Plumbers in Sydney'],
  ['5 High St, Burwood VIC 3125', 'Plumbers in Melbourne'],
  ['Gosford', 'Central Coast Plumbers'],
  // Called like a thing, and a place where hardly anybody lives
  ['Success', 'Plumbers in Perth'],
  ['Malaga', 'Plumbers in Perth'],
])('who works in %s works in the city or region around it: %s', (service_areas, added) => {
  // With `places` emptied, the saved area is the only thing that can back the city.
  const { findings } = auditClaims([{ added, removed: '' }], {
    ...grounds,
    places: [],
    facts: { service_areas },
  });
  expect(findings).toMatchObject([{ category: 'suburb', status: 'verified' }]);
});

test('what only an unconfirmed fact says is told as such', async () => {
  const { findings } = auditClaims([{ added: 'Mobile 0499 999 999', removed: '' }], grounds);
  // The number is the same as in `phone_mobile`, but that fact is unconfirmed. So the claim stays
  // unverified and carries the key, which tells it from a claim that no fact knows at all.
  expect(findings).toMatchObject([{ status: 'unverified', matchedFactKey: 'phone_mobile' }]);
});

test('a confirmed fact that only fits better beside an unconfirmed one isn’t called unconfirmed', () => {
  const facts = { written_report: '$60 with a sweep, $150 on its own' };
  // This fact fits the words of the claim better than the confirmed one, but its amount is $195
  // and not $150.
  const unconfirmed = { open_fire_sweep: '$195' };
  const added = 'An open fire sweep costs $150.';
  const { findings } = auditClaims([{ added, removed: '' }], { ...grounds, facts, unconfirmed });
  // The confirmed report has $150, though not for a fire sweep, so the claim isn't verified. The
  // key has to be null: naming the unconfirmed fact would suggest that confirming it settles the
  // claim.
  expect(findings).toMatchObject([{ status: 'unverified', matchedFactKey: null }]);
});

test('the service goes on answering while a text is read', async () => {
  // 40,000 times “$1,” gives 120,000 characters that might each time begin a longer price, so the
  // audit has enough work to be measured.
  const summary = '$1,'.repeat(40_000);
  // The direct call is measured first and serves as the yardstick, so the bound below is a ratio
  // and doesn't depend on how fast the machine is.
  const itself = await processorTime(() => auditClaims([{ added: summary, removed: '' }], grounds));
  const { signal } = new AbortController();
  // Less than a quarter of that time may be spent when the same text goes through `auditWork`. The
  // signal is never aborted, so the saving can't come from stopping early.
  expect(
    await processorTime(() => auditWork([{ work: { summary, pages: [] }, grounds }], signal)),
  ).toBeLessThan(itself / 4);
});

test('names that stand ever farther in take little longer to be read than others', async () => {
  // Each name is indented by one blank more than the one before, from 0 to 1,399, so no two stand
  // at the same depth. The blanks alone come to 979,300 characters.
  const names = Array.from({ length: 1400 }, (_, depth) => `${' '.repeat(depth)}name: Tap ${depth}\n`);
  // 30,000 prices follow at the left edge. If each looked back through all 1,400 names, the time
  // would grow with the product of the two.
  const added = `${names.join('')}${'$5\n'.repeat(30_000)}`;
  const timeOf = (text: string) => processorTime(() => auditClaims([{ added: text, removed: '' }], grounds));
  // The comparison has the same names and prices without indentation, so the factor of 3 limits
  // what the depth alone may cost, whatever the machine.
  expect(await timeOf(added)).toBeLessThan(3 * (await timeOf(added.replaceAll(/^ +/gm, ''))));
});

test('no text takes long to be read', async () => {
  // A second or two, where a pattern that begins anew at every word takes a quarter of an hour.
  const pieces = [
    'Plumber Ab, ',
    '1 ',
    'licence ',
    '$1,',
    'tap $1, ',
    'A ',
    'warranty a ',
    '<',
    '0 ',
    'one-',
    'areaServed: [',
    '{ price: 0',
    '{         ',
    'price: "   ',
    '4-5 6.',
    '"@type": "',
    '($1 to ',
    '# a\n$1\n',
    ' ',
    '<div>',
    '<a "',
    '<tr><td>a<td>$5',
    'a="',
    '[[a',
    `${'x '.repeat(30)}\n`,
  ];
  // 20,000 rows with a different price in each. Used with “New tap” against “Tap”, no row is the
  // same as before, but each is much like its old form and like its neighbours.
  const prices = (product: string) =>
    Array.from({ length: 20_000 }, (_, row) => `${product} ${row}: $${row + 1}.50`).join('\n');
  // 5,000 different numbers, each with eight digits behind the area code, for a page whose new
  // text repeats a single other number just as often.
  const phones = Array.from({ length: 5_000 }, (_, row) => `Call 03 ${90_000_000 + row}`).join('\n');
  // Writes each digit as a letter, with 0 as “a”, so 12 becomes “bc”. The names below then differ
  // as words and not as numbers.
  const named = (row: number) => String(row).replaceAll(/\d/g, (digit) => 'abcdefghij'[Number(digit)]!);
  // The reverse of the price rows: 30,000 different names for the single amount $99, which
  // `grounds` has saved as the callout fee.
  const ofOnePrice = Array.from({ length: 30_000 }, (_, row) => `${named(row)} tap: $99`).join('\n');
  // Each piece is repeated 50,000 times, which makes the longest of them, 61 characters with its
  // line break, about three million characters. The texts below the pieces try other costs: long
  // blanks inside quotes, many old claims to compare with, and many names ahead of many prices.
  for (const [added, removed] of [
    ...pieces.map((piece) => [piece.repeat(50_000), '']),
    [`areaServed: "${' '.repeat(200_000)}x"`, ''],
    [`Areas: x${'- '.repeat(100_000)}x`, ''],
    [prices('New tap'), prices('Tap')],
    ['Call 08 9335 1234\n'.repeat(5_000), phones],
    [ofOnePrice, ''],
    [`${'a tap\n'.repeat(50_000)}${'$1 '.repeat(50_000)}`, ''],
  ] as [string, string][]) {
    expect(await processorTime(() => auditClaims([{ added, removed }], grounds))).toBeLessThan(60_000);
    // The same lines in reverse order leave little that lines up between the two versions, which
    // is hard on the comparison itself. A text without line breaks is one line, so for those
    // pieces nothing changes here and only the audit above is tried.
    const sortedAnew = added.split('\n').reverse().join('\n');
    expect(await processorTime(async () => nearChanges(changedText(added, sortedAnew)))).toBeLessThan(60_000);
  }
});

// Tags may split a price or run it together with its name: “$”, “1” and “20” in three elements are
// still $120. A style sheet shows nothing, so its $50 must not be found. The statuses behind the
// text are a rest parameter, left out by all rows but the last, where $1,850 stands outside the
// box and has no name.
test.each([
  ['<p>Call-out<b>$120</b></p>'],
  ['<p><b>Call-out</b><i>from $120</i></p>'],
  ['<p><b>Call-out</b><b>$120</b><i>30 minutes</i></p>'],
  ['<p><b>Call-out</b><sup>$</sup><b>1</b><b>20</b></p>'],
  ['<h3>Call-out</h3><hr><p>$120</p><hr><h3>Hot water</h3><hr><p>$1,850</p>'],
  ['<style>p::before { content: "$50" }</style><p>Call-out $120</p>'],
  ['<h3>Call-out</h3><Icon name="van" /><p>$120</p>'],
  ['<h1>Our prices</h1><div><p>$120</p><p>Call-out</p></div><div><p>$1,850</p><p>Hot water</p></div>'],
  ['<div><h3>Call-out</h3><p>$120</p></div><p>$1,850</p>', '$1,850 unverified'],
])('a price is found and named as a browser shows it: %s', (added, ...doubted) => {
  const facts = { callout_fee: '$120', hot_water: '$1,850' };
  const { findings } = auditClaims([{ added, removed: '' }], { ...grounds, facts });
  const said = findings.map(({ extracted, status }) => `${extracted} ${status}`);
  // The check below looks only at doubts and would pass if nothing were found at all, so this one
  // makes sure that the named price is there and verified.
  expect(said).toContain('$120 verified');
  // Whatever isn't verified has to be listed in the row. For the rows that list nothing, this also
  // means that no stray price was read out of the markup.
  expect(said.filter((each) => !each.endsWith(' verified'))).toEqual(doubted);
});

// Both amounts are saved for a call-out, $120 for the ordinary one and $180 for after hours. The
// paragraph between name and price decides, so the ordinary fee is a mismatch here.
test.each([
  ['$180', 'verified'],
  ['$120', 'mismatch'],
])('the occasion below a name belongs to it: a call-out after hours for %s', (price, status) => {
  const facts = { callout_fee: '$120', after_hours_callout: '$180' };
  // “After hours.” stands alone in a paragraph with a full stop, like a remark about the entry,
  // but it has to count as part of the name.
  const added = `<div><p>Call-out</p><p>After hours.</p><p>${price}</p></div>`;
  const { findings } = auditClaims([{ added, removed: '' }], { ...grounds, facts });
  expect(findings).toMatchObject([{ extracted: price, status }]);
});

test('a range with a long dash, and a number with hyphens that do not break, are as the owner saved them', () => {
  // Here the long dash and the hyphen that doesn't break stand in the facts as well as on the
  // page. So saved values have to be read with the same care as the text: a plain comparison of
  // digits would have to skip that hyphen on both sides, and the dash has to join $450 and $650 to
  // one range.
  const facts = { bedroom_painting: '$450–$650', phone: '08 9335‑1234' };
  const added = '<p>Bedroom painting $450–$650</p><p>Call 08 9335‑1234</p>';
  expect(auditClaims([{ added, removed: '' }], { ...grounds, facts }).passed).toBe(true);
});
