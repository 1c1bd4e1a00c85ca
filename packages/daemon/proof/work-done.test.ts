/*
 * Runs whole descriptions through workDone with the word check that harmlessWords builds. One
 * table pairs each description with what may stay of it, the other lists trade work that must come
 * back unchanged. A telling pattern made too narrow shows in the first, one made too wide in the
 * second.
 */
import { expect, test } from 'vitest';
import { harmlessWords } from './harmless-words.ts';
import { workDone } from './work-done.ts';

const isHarmless = harmlessWords();

// In "Tenant Josh rang, he is away. Toilet unblocked", "rang" ends the first sentence's work. At
// most "Tenant" stands before it, and a single word there is dropped, so only the second sentence
// stays.
test.each([
  // Names and whatever nobody knows go, what the work was stays.
  ['ok, 2 hrs', ''],
  [
    '[removed]: new RCBO + 6 downlights, regrouted 36m2. 2 hrs',
    'new RCBO + 6 downlights, regrouted 36m2. 2 hrs',
  ],
  ['Mr [removed] locked out, new Rinnai heater for [removed]', 'locked out'],
  ['Supply and install Hot Water System (2 x 315 L)', 'Supply and install Hot Water System, 2 x 315 L'],
  ['Washed the cat Biscuit n trimmed nails', 'Washed the cat n trimmed nails'],
  ['Main replaced at [removed] New valve', 'Main replaced. New valve'],
  // A sentence ends where it comes to speak of somebody.
  ['[removed] had a stroke, wife pays', ''],
  ['Tenant Josh rang, he is away. Toilet unblocked', 'Toilet unblocked'],
  ['Jetted both ways 2hr. roller door code 8842, lock up after', 'Jetted both ways 2hr'],
  ['Mowed edges, key under frog statue, hedge too. Bins out', 'Mowed edges. Bins out'],
  ["Sensor light for [removed], she's deaf. Led 20w", 'Sensor light. Led 20w'],
  ['16 Isabella. Picked 4 min, new snib', 'Picked 4 min, new snib'],
  ['house empty til 22 jan, gate 5520', ''],
  ["New tap in home office, he'll pay Friday, 2 hrs", 'New tap in home office'],
  ['Broke hip, lift chair, PIN 2580', ''],
  [
    'Tap fixed, spare key next to meter box. Side gate not locked. Heart failure, gone for three weeks',
    'Tap fixed',
  ],
  ['New tap, has hepatitis C. HIV positive, wore gloves. Massage, very obese', 'New tap. Massage'],
  // After a comma, a verb of work comes back to it.
  ['Attended site. Wife let us in, replaced element', 'Attended site. replaced element'],
  // What denies something stays, or takes its clause with it.
  ['heater is Not safe. Termites arent active', 'heater is Not safe. Termites arent active'],
  ['Cudnt fix pump, cleaned filter. Speaks no Klingon', 'cleaned filter'],
  ['Mowed lawn. Owners in Bali until March. Fan fitted, tenant on holidays', 'Mowed lawn. Fan fitted'],
  ['New oven, still not paid. Bad debt. Unit cleaned, tenant passed away', 'New oven. Unit cleaned'],
  ['Fence fixed his side not done, new gate', 'new gate'],
  // Names that end like things stay names.
  ['New tap for dunbar, applegate, maddock, batts', 'New tap'],
])('of "%s" stays "%s"', (description, summary) => {
  // Clauses are joined again with ", " and sentences with ". ", which is why "(2 x 315 L)" is
  // expected as ", 2 x 315 L".
  expect(workDone(description, isHarmless)).toBe(summary);
});

// Near misses of the telling phrases: "stroke" after a number, "keys" after "cut 3", "Street" with
// no word before it.
test.each([
  '2 stroke mower, cut 3 keys, o ring, 3 decking boards',
  'Home clean',
  'Wheelchair ramp built',
  'Street light replaced',
  'Baby gate installed at stairs',
  'Hospital ward lights, nurse call system serviced',
  'Neighbour fence 18 m, mirror 900 x 1950, 3/4 inch valve, downlights x 10',
  'Tenant reported leaking tap, replaced washer',
  'After hours call out',
  'Customer supplied tap fitted',
  'Replaced Tap in Bathroom and Kitchen',
  'Callout, skirtings and flashings refixed',
  'Fishtank glass, lawnmowing, desexed cavoodle',
])("a trade's own words stay: %s", (work) => {
  // Loose words such as "After" and "Customer" stay in front only because nothing else in their
  // clause was dropped.
  expect(workDone(work, isHarmless)).toBe(work);
});
