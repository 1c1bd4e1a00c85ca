/*
 * Checks with tables of examples how a job's text loses what tells whose it was, and how a suburb
 * is read from a place. Each row pairs an input with the exact answer. The first table hands over
 * the customer's name beside the text, since names are looked for by it, while the other two
 * expect null where nothing may pass for a suburb.
 */
import { expect, test } from 'vitest';
import { suburbIn, suburbOf, withoutPersonalDetails } from './personal-details.ts';

// The rows that keep their numbers matter as much as the others. In "05.11.2026 12", the digits
// from 05 to 12 would make a landline of ten digits if a date weren't ruled out first. "6
// downlights in place" is no street, because "in" can't be part of a street's name.
test.each([
  ['SMITH - hot water', 'John Smith', '[removed] - hot water'],
  ['smith - hot water, john home after 3', 'SMITH, John', '[removed] - hot water, [removed] home after 3'],
  ["At the Smiths', new tap", 'Mr & Mrs Smith', "At the [removed]', new tap"],
  ['Ng: 2 lights. li let us in', 'Li Ng', '[removed]: 2 lights. [removed] let us in'],
  ['To replace the tap, as quoted to Kim', 'Kim To', '[removed] replace the tap, as quoted to [removed]'],
  ['Zoe Obrien, door bell', 'Zoë O’Brien', '[removed] [removed], door bell'],
  ['JSmith tap, VanDerBerg oven', 'John Smith / Van der Berg', '[removed] tap, [removed] oven'],
  ['Ms Jones has a new oven', 'Amy Smith-Jones', 'Ms [removed] has a new oven'],
  ['John and mary out', 'John and Mary Smith', '[removed] and [removed] out'],
  [
    'Dang residence: let Do in to do the lights',
    'Đặng Do',
    '[removed] residence: let [removed] in to do the lights',
  ],
  ['smith job, for the ngs', 'J Smith (Ng Family Trust)', '[removed] job, for the [removed]'],
  ['王伟家热水器', '王伟', '[removed]家热水器'],
  ['Plumbing for flint plumbing, Flint to pay', 'Flint Plumbing', 'Plumbing for [removed], [removed] to pay'],
  ['Lights at the surf club', 'Cottesloe Surf Club', 'Lights at the surf club'],
  ['Call 0412.345.678 or (08) 9335-1234', '', 'Call [removed] or [removed]'],
  ['Ph:+61 (0)412 345 678, 9335 1234', '', 'Ph:[removed], [removed]'],
  ['M0412345678 1300 975 707 +64 21 123 4567', '', 'M[removed] [removed] [removed]'],
  ['0061 412 345 678, 0011 61 8 9335 1234, 412345678', '', '[removed], [removed], [removed]'],
  ['On 05.11.2026 12 lights, 2400 x 1200 mm, 240 V', '', 'On 05.11.2026 12 lights, 2400 x 1200 mm, 240 V'],
  ['Invoice to zoë.b@mail.example.com', '', 'Invoice to [removed]'],
  ['Unit 3/12a quarry road: 6 downlights in place @ 3.5 m', '', '[removed]: 6 downlights in place @ 3.5 m'],
  ['Post to P.O. Box 12', '', 'Post to [removed]'],
])('"%s" without %s', (text, customer, clean) => {
  expect(withoutPersonalDetails(text, [customer]).text).toBe(clean);
});

// State and postcode are cut off first, then all up to the last comma, then the street. "12 Quarry
// Rd" leaves nothing and "Unit 4" a digit, so both give null.
test.each([
  ['Fremantle', 'Fremantle', ''],
  ['12 Quarry Rd, Fremantle', 'Fremantle', ''],
  ['12 Quarry Rd Fremantle WA 6160', 'Fremantle', '6160'],
  ['Quarry Road Fremantle 6160', 'Fremantle', '6160'],
  ['East St Kilda', 'East St Kilda', ''],
  ['Ocean Grove', 'Ocean Grove', ''],
  ['12 Quarry Rd', null, null],
  ['Quarry Road', null, null],
  ['Unit 4', null, null],
])('a column of suburbs that says "%s" names %s', (text, locality, postcode) => {
  expect(suburbIn(text)).toEqual(locality && { locality, postcode });
});

// Blackwood counts only because it is a capitalised word after a street.
test.each([
  ['12 Quarry Rd\nFremantle WA 6160', 'Fremantle', '6160'],
  ['12 Quarry Rd, Fremantle WA 6160, Australia', 'Fremantle', '6160'],
  ['12 Quarry Rd, Fremantle, Australia', 'Fremantle', ''],
  ['12 Quarry Rd, Fremantle, Western Australia 6160', 'Fremantle', '6160'],
  ['12 Quarry Rd, Victoria Park', 'Victoria Park', ''],
  ['9 The Esplanade St Kilda', 'St Kilda', ''],
  // No list has Blackwood.
  ['5 High St Blackwood', 'Blackwood', ''],
  ['5 HIGH ST, KEY UNDER MAT', null, null],
  ['5 High St, Wilma Flint', null, null],
  ['5 High St, key 8842', null, null],
  ['Kitchen', null, null],
])('of the address "%s" the suburb is %s', (address, locality, postcode) => {
  // A customer has to be given here: with an empty list, a suburb that isn't on the list is
  // refused, and Blackwood would be null.
  expect(suburbOf(address, ['Wilma Flint'])).toEqual(locality && { locality, postcode });
});
