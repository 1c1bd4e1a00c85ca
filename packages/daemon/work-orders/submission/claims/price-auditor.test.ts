/*
 * Each row audits an added page text against saved facts and lists what doesn't come out verified,
 * as amount and fact key. A key means that one saved price is contradicted; "null" means that the
 * price is doubted without one to correct. Reading the page, reading the facts and judging run
 * together here.
 */
import { expect, test } from 'vitest';
import { auditClaims } from './audit-claims.ts';

const CALL_OUTS = { call_out: 'Call-out: $90', weekend: 'Weekend call-out: $150' };
const MEN = { cut: 'Cut: Men: $45', colour: 'Colour: Men: $62' };
/**
 * Bare amounts take their name from the key alone. For "Groom: $85", "groom" leads "full_groom" by
 * 0.3 + 0.5 × 0.3 = 0.45, since "full" weighs half: enough for RATHER (0.4), not for CLEARLY
 * (0.5).
 */
const GROOMS = { groom: '$60', full_groom: '$85' };
/**
 * The key "prices" is dropped from the name, so "Wash" has to come from the text.
 */
const WASH = { prices: 'Wash: $45' };

test.each<[page: string, facts: Record<string, string>, contradicted: string[]]>([
  // Prices rise, some to what another one was.
  ['- Groom: $85\n- Full groom: $110', GROOMS, ['$85 groom', '$110 full_groom']],
  ['## Cut\n\nMen: $62\n\n## Colour\n\nMen: $70', MEN, ['$62 cut', '$70 colour']],
  ['Massage: 30 min $70, 60 min $125', { massage: '30 min $70, 60 min $115' }, ['$125 massage']],
  ['## Weekend rates\n\nCall-out: $165', CALL_OUTS, ['$165 weekend']],
  ['Call-out: $150', CALL_OUTS, ['$150 call_out']],
  ['## Weekday rates\n\nCall-out: $99', CALL_OUTS, ['$99 call_out']],
  // The heading tells which one it is.
  ['## Weekend rates\n\nCall-out: $150', CALL_OUTS, []],
  ['## Full\n\nGroom: $85', GROOMS, []],
  ['# Kayak tours\n## Sunset tour\n- Adult: $115', { prices: 'Kayak tours: Adult: $95' }, ['$115 null']],
  // What is new is no saved price changed.
  ['Wash: $45 or $60, depending on the coat', WASH, ['$60 null']],
  ['Wash: $30 for cats', WASH, ['$30 null']],
  ['Clip: $30 inc GST', { wash: '$45 inc GST' }, ['$30 null']],
  ['<td>Wash</td><td>$45, or $60 on weekends</td>', WASH, ['$60 null']],
  ['We shorten trousers and skirts. Hems start at $22.', { prices: 'Trouser hem: $25' }, ['$22 null']],
  ['Wash: $45, or $40 per hour', WASH, ['$40 null']],
  // Either may have changed.
  ['Wash: $50', { ...WASH, prices_2: 'Wash: $70' }, ['$50 null']],
  ['Wash: $50', { ...WASH, prices_2: 'Wash: $45' }, ['$50 prices']],
])('a price is held against the fact that calls it the same: %s', (added, facts, contradicted) => {
  const grounds = { facts, unconfirmed: {}, asked: {}, names: [], places: [] };
  const { findings } = auditClaims([{ added, removed: '' }], grounds);
  const doubted = findings.filter(({ status }) => status !== 'verified');
  // The order counts too, and a missing key is written as "null".
  expect(doubted.map(({ extracted, matchedFactKey }) => `${extracted} ${matchedFactKey}`)).toEqual(
    contradicted,
  );
});
