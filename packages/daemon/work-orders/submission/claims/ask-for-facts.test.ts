import { expect, test } from 'vitest';
import { auditClaims } from './audit-claims.ts';
import { claimDoubts } from './claim-doubts.ts';

test.each([
  [
    'that has risen since in the owner’s own words is late',
    'Check-up and clean: $195',
    [{ check_up: 'exam + clean 195' }, { check_up: 'exam + clean 210' }],
    'The fact “check_up” has changed since this Work Order was made. Have the work brought up to date.',
  ],
  [
    'whose fact is gone can be saved again',
    'Check-up and clean: $195',
    [{ check_up: 'exam + clean 195' }, {}],
    'No verified fact backs “Check-up and clean: $195”. If it is true, save these words under the fact key “prices”.',
  ],
  [
    'of something new isn’t late where another thing cost as much',
    'Nails: $45',
    [{ fees: 'wash 45, cut 60' }, { fees: 'wash 49, cut 60' }],
    'No verified fact backs “Nails: $45”. If it is true, save these words under the fact key “prices”.',
  ],
  [
    'of something new isn’t late where the work itself has raised what cost as much',
    'Wash: $49\n\nNails: $45',
    [{ prices: 'Wash: $45' }, { prices: 'Wash: $49' }],
    'No verified fact backs “Nails: $45”. If it is true, save these words under the fact key “prices_2”.',
  ],
])('a price %s', (_, added, [factsThen, facts], read) => {
  const grounds = { facts: facts!, factsThen: factsThen!, unconfirmed: {}, names: [], places: [] };
  expect(claimDoubts(auditClaims([{ added, removed: '' }], grounds))).toEqual([read]);
});
