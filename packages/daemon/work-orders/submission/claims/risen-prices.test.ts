import { expect, test } from 'vitest';
import type { FactValues } from '../../facts-for-claims.ts';
import { auditClaims } from './audit-claims.ts';
import { claimDoubts } from './claim-doubts.ts';

function audit([removed, added]: readonly [string, string], facts: FactValues, asked: FactValues = {}) {
  return auditClaims([{ removed, added }], { facts, unconfirmed: {}, asked, names: [], places: [] });
}

const followUp = ['- Follow-up (30 min) $89', '- Follow-up (30 min) $95'] as const;
const fees = 'initial consult $115, standard follow up $89, long consult $140';

test('a fact that has an old price in the owner’s own words is named, with what to save', () => {
  const doubts = audit(followUp, { fees });
  expect(claimDoubts(doubts)).toEqual([
    'No verified fact backs “Follow-up (30 min) $95”. If it is true, save these words under the fact key “prices”.',
    'The verified fact “fees” says “standard follow up $89”. If that has changed, save this under the fact key “fees”: “initial consult $115, standard follow up $95, long consult $140”.',
  ]);
  expect(audit(followUp, doubts.factsToSave).passed).toBe(true);
});

test.each([
  [
    'as the owner writes amounts, also of what that calls otherwise',
    [
      '- Haircut: $40\n- Skin fade: $48\n- Beard trim: $25',
      '- Haircut: $45\n- Skin fade: $50\n- Beard trim: $28',
    ],
    { prices: 'cut 40, fade 48, beard 25' },
    { prices: 'cut 45, fade 50, beard 28' },
  ],
  [
    'together with those that contradict it',
    [
      'Full groom: small dog $80, medium dog $90, large dog $115',
      'Full groom: small dog $86, medium dog $97, large dog $124',
    ],
    { grooming: 'small dog full groom $80, medium $90, large $115' },
    { grooming: 'small dog full groom $86, medium $97, large $124' },
  ],
  [
    'beside a fee that there isn’t',
    ['- Day call: $75\n- Night call: $110', '- Day call: $79\n- Night call: $120'],
    { visits: 'no call out charge. $75 by day, $110 nights + weekends' },
    { visits: 'no call out charge. $79 by day, $120 nights + weekends' },
  ],
  [
    'each with its own, also where other things cost as much',
    [
      '- Dry needling: $89\n- Follow-up: $89\n- Cupping: $89',
      '- Dry needling: $92\n- Follow-up: $95\n- Cupping: $99',
    ],
    { fees: 'std follow up $89' },
    { fees: 'std follow up $95' },
  ],
  [
    'where one gets the price that another one had',
    ['- Small dog: $45\n- Large dog: $49', '- Small dog: $49\n- Large dog: $55'],
    { washes: 'sml dog $45, lge dog $49' },
    { washes: 'sml dog $49, lge dog $55' },
  ],
  [
    'also where the site’s own words are saved beside it',
    ['- Follow-up (30 min) $95', '- Follow-up (30 min) $99'],
    { fees: 'standard follow up $95', prices: 'Follow-up (30 min) $95' },
    { fees: 'standard follow up $99', prices: 'Follow-up (30 min) $99' },
  ],
] as const)('all prices of a fact that have risen are put into it, %s', (_, page, facts, expected) => {
  expect(audit(page, facts).factsToSave).toMatchObject(expected);
});

test.each([
  [
    'the page still has what it says',
    [`${followUp[0]}\n- Massage $89`, `${followUp[1]}\n- Massage $89`],
    'massage $89',
  ],
  ['two prices are named as well', followUp, 'kids follow up $89, adults follow up $89'],
  [
    'several prices that it may mean have risen, and not all alike',
    [
      '- Follow-up, kids $89\n- Follow-up, teens $89\n- Follow-up, adults $89',
      '- Follow-up, kids $95\n- Follow-up, teens $95\n- Follow-up, adults $99',
    ],
    'follow up $89',
  ],
  ['it calls the price quite otherwise', followUp, 'massage $89'],
  ['the page has another price for something new', ['', followUp[1]], 'standard follow up $89'],
] as const)('no fact is named where %s', (_, page, fact) => {
  expect(Object.keys(audit(page, { fact }).factsToSave)).toEqual(['prices']);
});

test('what another order asks for is gone on from, also where the fact is contradicted', () => {
  const asked = { fees: fees.replace('$115', '$120') };
  const both = asked.fees.replace('$89', '$95');
  expect(audit(followUp, { fees }, asked).factsToSave.fees).toBe(both);
  const inItsWords = ['Standard follow up $89', 'Standard follow up $95'] as const;
  expect(claimDoubts(audit(inItsWords, { fees }, asked))).toEqual([
    'The price “$95” contradicts your verified fact “fees”. The verified fact says “standard follow up $89”.',
    `The verified fact “fees” says “initial consult $115” and “standard follow up $89”. If that has changed, save this under the fact key “fees”: “${both}”.`,
  ]);
});
