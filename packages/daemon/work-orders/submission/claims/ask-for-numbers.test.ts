/*
 * Audits short texts that add or drop numbers and place names, then checks what the owner is told
 * and which facts are put up for saving. A local helper wraps one added and one removed text into
 * a single change and gives it to the auditor; claimDoubts turns the doubts it returns into
 * sentences. The removed text matters, because a number that takes the place of a saved one is
 * handled differently from one that merely appears. Tests that need business names, places or
 * whole pages build their grounds themselves.
 */
import { expect, test } from 'vitest';
import { fingerprintOf, readContent } from '../../../sources/web/read-content.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import { auditClaims } from './audit-claims.ts';
import { claimDoubts } from './claim-doubts.ts';
import { claimsForPages } from './new-claims.ts';
import { pageTexts } from './page-texts.ts';

function audit(added: string, removed: string, facts: FactValues, asked: FactValues = {}) {
  return auditClaims([{ added, removed }], { facts, unconfirmed: {}, asked, names: [], places: [] });
}

test('a new number in the place of a saved one can be saved beside it or in its place', () => {
  const doubts = audit('Call us on 0491 570 156.', 'Call us on 03 5550 1234.', {
    phone: 'Office: 03 5550 1234',
  });
  expect(claimDoubts(doubts)).toEqual([
    'The phone number “0491 570 156” contradicts your verified fact “phone”. The verified fact says “Office: 03 5550 1234”.',
    'If both are right, save this under the fact key “phone_2”: “0491 570 156”.',
    'If only the work is right, save this under the fact key “phone”: “Office: 0491 570 156”.',
  ]);
  // Corrections from correctedBy reach the owner only as a sentence. What is put up for saving
  // comes from the answers that leave the saved fact alone, hence phone_2 without a changed
  // “phone”.
  expect(doubts.factsToSave).toEqual({ phone_2: '0491 570 156' });
});

const PHONE = { phone: '03 5550 1234' };

// The third case has nothing to correct because the work still says 03 5550 1234, which
// correctedBy looks up in `said`. Warranties are compared by the fact's text and not by its value,
// or “7 years on pumps” would become 10 years as well.
test.each<[what: string, added: string, removed: string, facts: FactValues, corrected: string[]]>([
  [
    'every fact with the old number',
    'Ring 0491 570 156.',
    'Ring 03 5550 1234.',
    { ...PHONE, contact: 'Ring 03 5550 1234 or write' },
    ['phone: 0491 570 156', 'contact: Ring 0491 570 156 or write'],
  ],
  [
    'the number whose words the new one has',
    'Fax 03 5550 8888. Call Dave on 0491 570 156.',
    'Fax 03 5550 7777. Call Dave on 03 5550 1234.',
    { ...PHONE, fax: '03 5550 7777' },
    ['phone: 0491 570 156', 'fax: 03 5550 8888'],
  ],
  [
    'no number that the work still has',
    'Ring 0491 570 156 or 03 5550 1234.',
    'Ring 03 5550 1234.',
    PHONE,
    [],
  ],
  ['none for a branch on a page of its own', 'Call our Geelong office on 03 5550 8888.', '', PHONE, []],
  ['a licence', 'Licence 77001', 'Licence 48213', { licence: 48213 }, ['licence: 77001']],
  [
    'an ABN',
    'ABN 51 824 753 556',
    'ABN 53 004 085 616',
    { abn: 'ABN 53 004 085 616' },
    ['abn: ABN 51 824 753 556'],
  ],
  [
    'of warranties only the contradicted one',
    '10-year workmanship warranty',
    '7-year workmanship warranty',
    { warranty: '7-year workmanship warranty on all jobs', pump_warranty: '7 years on pumps' },
    ['warranty: 10-year workmanship warranty on all jobs'],
  ],
])('in its place, the owner corrects %s', (_, added, removed, facts, corrected) => {
  const ways = claimDoubts(audit(added, removed, facts)).flatMap((line) => {
    // “Only” stands in the sentence just where a way to save the number beside the fact is offered
    // too, so a bare “If the work is right” yields no key and drops out here.
    const [, key, words] = /^If only the work is right.* “(\w+)”: “(.*)”\.$/.exec(line) ?? [];
    return key ? `${key}: ${words}` : [];
  });
  expect(ways.sort()).toEqual(corrected.sort());
});

test('a text for a page takes the place of no number in the footer', () => {
  const html = '<h1>Dogs</h1><p>Chocolate is poison.</p><footer>Vet, 03 5550 1234</footer>';
  const pages = [{ html, title: null, textSha256: fingerprintOf(readContent(html, '').text) }];
  const grounds = { facts: PHONE, unconfirmed: {}, names: [], places: [] };
  const { findings } = auditClaims(
    pageTexts('# Dogs\n\nRing the poisons line on 1300 869 738.', pages),
    grounds,
    claimsForPages,
  );
  // The footer's number equals the saved phone, yet a mismatch here would invite the owner to
  // overwrite the vet's phone with the poisons line.
  expect(findings.map(({ status }) => status)).toEqual(['unverified']);
});

test('what is asked for begins with a word, also where a line begins with the business’s name', () => {
  const added = 'Stride Physio, 14 Mary Street, Unley\n\nPhone: 08 8272 3314';
  const grounds = { facts: {}, unconfirmed: {}, names: ['Stride Physio'], places: ['Unley'] };
  const { factsToSave } = auditClaims([{ added, removed: '' }], grounds);
  expect(factsToSave).toEqual({ phone: '14 Mary Street, Unley: Phone: 08 8272 3314' });
});

test('new suburbs are asked for in one fact', () => {
  const doubts = audit('We work in Subiaco, Leederville and Osborne Park.', '', {});
  expect(doubts.factsToSave).toEqual({ service_areas: 'Subiaco, Leederville, Osborne Park' });
  expect(claimDoubts(doubts)).toHaveLength(1);
  // Saving the answer has to settle the matter: one suburb out of the list is then backed by the
  // joint fact.
  expect(audit('Plumbers in Leederville', '', doubts.factsToSave).passed).toBe(true);
});

test('a name that no fact would back keeps no other place from being asked for', () => {
  const doubts = audit('We serve St Kilda and Subiaco. Plumber No Mans Land WA', '', {});
  expect(doubts.factsToSave).toEqual({ service_areas: 'St Kilda, Subiaco' });
});

test('what another order asks for already is asked for under its key', () => {
  // The work names the two suburbs in the other order. The words already asked for must still be
  // taken as they are, or the owner would get two versions of one fact.
  const asked = { phone_2: '0491 570 156', service_areas: 'Subiaco, Leederville' };
  const { factsToSave } = audit('Call 0491 570 156. Serving Leederville and Subiaco.', '', PHONE, asked);
  expect(factsToSave).toEqual(asked);
});

test('a licence with its register’s letters is asked for once, whatever stands in front of them', () => {
  const { factsToSave } = audit('We are licensed (QBCC 15118260).\n\nQBCC 15118260', '', {});
  expect(factsToSave).toEqual({ licence: 'licensed QBCC 15118260' });
});

// Both have eleven digits, and 61355500060 even passes the ABN checksum: with 1 taken off its
// first digit, the weighted sum is 267, which is 3 × 89.
test.each([
  ['ABN 39 139 093 146', ['abn']],
  ['<a href="tel:+61355500060">Call</a>', ['phone']],
])('the digits of an ABN are no phone number, and the reverse: %s', (added, categories) => {
  expect(audit(added, '', {}).findings.map(({ category }) => category)).toEqual(categories);
});
