/*
 * Checks the report's sentences and cells one function at a time, mostly from tables that pair a
 * change to the fixture with the exact words expected. Where only the wording counts, `words`
 * takes the tags away first; where a class or an attribute carries meaning, the markup itself is
 * searched. The expected texts are written out in full, so a change of wording has to be made here
 * too.
 */
import { expect, test } from 'vitest';
import type { Markup } from '../markup.ts';
import { enquiries, searchWindow } from './monthly-fixture.ts';
import {
  comparisonText,
  jobsLines,
  longDate,
  money,
  receivedCell,
  searchCell,
  verdictText,
} from './monthly-words.ts';

const THIN =
  'With numbers this small, a few enquiries either way is normal, so compare the counts rather than reading a trend into them.';
const PARTLY = 'One of these periods is only partly counted, so they are not directly comparable.';

/**
 * Null stays null, so a test can tell "no sentence at all" from an empty one. Entities are left as
 * they are.
 */
function words(markup: Markup | null): string | null {
  return markup?.__html.replace(/<[^>]+>/g, '') ?? null;
}

// The rows pin the order of the checks as well: 40 after 9 counts as too few even when the month
// is also partly counted. Ten is the first count that may be compared, as in 1,250 after 10. A
// coverage of null is treated like a partial one.
test.each([
  [9, 40, {}, THIN],
  [40, 9, { coverage: 'partial' }, THIN],
  [40, 12, { coverage: 'partial' }, PARTLY],
  [40, 12, { coverage: null }, PARTLY],
  [12, 12, {}, 'The same as October 2026.'],
  [12, 15, {}, '3 fewer than October 2026.'],
  [1250, 10, {}, '1,240 more than October 2026.'],
  [null, 15, {}, null],
  [15, null, {}, null],
] as const)(
  '%s enquiries after %s are compared only where that says something',
  (now, before, changes, text) => {
    const current = enquiries({ received: now });
    const previous = enquiries({ received: before, ...changes }, 'October 2026');
    expect(words(comparisonText(current, previous))).toBe(text);
  },
);

// No enquiries, or an unknown number of genuine ones, gives no paragraphs. The other rows cover
// two currencies, jobs without an amount, and the singular and plural of what waits or is spam.
test.each([
  [{ received: 0 }, []],
  [{ received: 5, qualified: null }, []],
  [
    {
      received: 1300,
      qualified: 1200,
      won: 4,
      wonWithoutValue: 2,
      wonValue: [
        { currency: 'AUD', cents: 123_456, jobs: 1 },
        { currency: 'NZD', cents: 50_000, jobs: 1 },
      ],
    },
    [
      '1,200 confirmed as genuine; 4 became paid work.',
      'Worth $1,234.56 AUD and $500.00 NZD (no amount recorded for 2 jobs). Currencies are listed separately, never added together or converted.',
    ],
  ],
  [
    { received: 5, qualified: 3, won: 3, awaitingVerdict: 1, spam: 1 },
    [
      '3 confirmed as genuine; 3 became paid work.',
      'No amounts were recorded against these jobs, so their value is not known.',
      '1 enquiry has no verdict yet, so these numbers can still change.',
      '1 marked as spam is not counted.',
    ],
  ],
  [
    { received: 5, awaitingVerdict: 1300, spam: 2 },
    [
      '0 confirmed as genuine; 0 became paid work.',
      '1300 enquiries have no verdict yet, so these numbers can still change.',
      '2 marked as spam are not counted.',
    ],
  ],
])('says of %o what became of the enquiries', (changes, lines) => {
  // Comparing the whole array checks the order too, which matters because the client's report cuts
  // the first paragraph by its position.
  expect(jobsLines(enquiries(changes)).map(words)).toEqual(lines);
});

// The first row meets all conditions for a final total, and each later row breaks exactly one. A
// null number of waiting enquiries isn't zero, so it keeps the total open.
test.each([
  [{}, true],
  [{ wonWithoutValue: 1 }, false],
  [{ awaitingVerdict: 1 }, false],
  [{ awaitingVerdict: null }, false],
  [{ coverage: 'partial' as const }, false],
])('a worth with %o is ruled off as final: %s', (changes, isFinal) => {
  const wonValue = [{ currency: 'AUD', cents: 100, jobs: 1 }];
  // The worth is the second paragraph whenever an amount is recorded. Without a received count and
  // known numbers of genuine enquiries and jobs there would be no paragraphs to pick from.
  const [, worth] = jobsLines(enquiries({ received: 20, qualified: 9, won: 2, wonValue, ...changes }));
  // The closing quote after the class is part of the match, so a final total can't pass with
  // "unsettled" behind it.
  expect(worth?.__html).toContain(`class="${isFinal ? 'total' : 'total unsettled'}">$1.00 AUD</b>`);
});

test('what is not known says why, and what is known in part says how much', () => {
  // The note's full stop is gone, since the reason is put into a label and not printed as a
  // sentence.
  expect(receivedCell(enquiries({ received: null, note: 'Not set up.' })).__html).toContain(
    'aria-label="Unknown: Not set up" title="Not set up">Not known<',
  );
  expect(receivedCell(enquiries({ received: null })).__html).toContain('No enquiry data for this period');
  expect(words(receivedCell(enquiries({ received: 1234, coverage: 'partial' })))).toBe(
    '1,234 (part of the period)',
  );
  // Zero clicks is a known figure and is printed as one.
  expect(words(searchCell(searchWindow(0)))).toBe('0');
  expect(words(searchCell(searchWindow(1802, { knownDays: 20 })))).toBe('1,802 (20 of 30 days)');
  expect(searchCell(searchWindow(null)).__html).toContain('No Google Search Console data for those dates');
  expect(verdictText(null, null)).toBe('Not checked yet.');
  expect(verdictText(null, '2026-12-08')).toBe('Not checked yet. Expected by 8 December 2026.');
});

test('money and dates are written as Australians write them', () => {
  expect(money({ cents: 5, currency: 'USD' })).toBe('$0.05 USD');
  // Only the listed dollar currencies get a sign; the code follows the amount either way.
  expect(money({ cents: 123_456_700, currency: 'EUR' })).toBe('1,234,567.00 EUR');
  // In UTC this moment is already 2 December. The day as written is kept, because only the first
  // ten characters are read.
  expect(longDate('2026-12-01T23:59:00-11:00')).toBe('1 December 2026');
  expect(longDate('next spring')).toBe('next spring');
  expect(longDate('')).toBe('not known');
});
