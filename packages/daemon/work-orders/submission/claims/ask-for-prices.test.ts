/*
 * Checks which words, under which keys, the owner is offered when a work's prices have no backing
 * fact or contradict one. Each audit yields findings for single prices, the facts to save, and
 * through claimDoubts the sentences that explain the choice. Many tests save these answers and
 * audit the same text again, since an answer that doesn't settle its own question would be asked
 * for without end. Where removed text, unconfirmed facts or the facts at the time of the order
 * matter, a test builds its own grounds.
 */
import { expect, test } from 'vitest';
import type { FactValues } from '../../facts-for-claims.ts';
import { auditClaims } from './audit-claims.ts';
import { auditWork } from './audit-work.ts';
import { claimDoubts } from './claim-doubts.ts';

function audit(added: string, facts: FactValues = {}, asked: FactValues = {}) {
  return auditClaims([{ added, removed: '' }], { facts, unconfirmed: {}, asked, names: [], places: [] });
}

test('new prices are asked for in one line, and the card tells of each alone', () => {
  const page = '- Wash: $45\n- Full groom: $85';
  const doubts = audit(page);
  expect(claimDoubts(doubts)).toEqual([
    'No verified fact backs “Wash: $45 | Full groom: $85”. If it is true, save these words under the fact key “prices”.',
  ]);
  expect(doubts.findings.map(({ detail }) => detail)).toEqual([
    'No verified fact backs “Wash: $45”.',
    'No verified fact backs “Full groom: $85”.',
  ]);
  // A list backs pairs of name and amount. With the two amounts swapped, both still occur in the
  // saved fact, and yet the page must fail.
  const isRight = (text: string) => audit(text, doubts.factsToSave).passed;
  expect([page, '- Wash: $85\n- Full groom: $45'].map(isRight)).toEqual([true, false]);
});

test('what has no word, or no amount, gets a fact of its own', () => {
  const page =
    '<p>Service:</p><p>$95</p><h3>Wash</h3><p>$45</p><p>No call-out fee in Perth</p><h3>Clip</h3><p>$15</p>';
  const { factsToSave } = audit(page);
  // A price joins a list only if pricesListed finds its exact words there again. Clip comes after
  // the call-out sentence on the page and still joins Wash, because earlier lists stay open to
  // later prices.
  expect(Object.values(factsToSave)).toEqual(['$95', 'Wash: $45 | Clip: $15', 'No call-out fee in Perth']);
  expect(audit(page, factsToSave).passed).toBe(true);
});

test.each(['<!doctype html>', '<nav><a href="/about">About us</a> <a href="/contact">Contact</a></nav>'])(
  'what stands above a page’s own heading names no price: %s',
  (start) => {
    const page = `${start}\n<h1>Prices</h1>\n<p>Two pay $45 each, three pay $42 each.</p>`;
    expect(audit(page).factsToSave).toEqual({ prices: 'Two pay $45 each | three pay $42 each' });
    // Earlier versions asked for it with the last word of the menu.
    expect(audit(page, { prices: 'Contact: Two pay $45 each | three pay $42 each' }).passed).toBe(true);
  },
);

test('a price below a heading contradicts the one that was saved with it, whatever another page has', () => {
  const facts = {
    prices: 'Weekdays: Adult, one game $15 | Weekends: Adult, one game $19',
    prices_2: 'Adult, one game $14',
  };
  const page = (price: string) =>
    `<h1>Bowling</h1><h2>Weekdays</h2><p>Adult, one game ${price}</p><h2>Weekends</h2><p>Adult, one game $19</p>`;
  // $16 is in no fact, while $14 is what “prices_2” says for the same words without a heading.
  // Both must be held against the Weekdays price of $15, or another page's fact would let a wrong
  // amount through. The Weekend price agrees and adds no mismatch.
  const contradicted = ['$16', '$14'].map((price) =>
    audit(page(price), facts).findings.flatMap((each) => (each.status === 'mismatch' ? each.detail : [])),
  );
  const detail = 'The verified fact says “Weekdays: Adult, one game $15”.';
  expect(contradicted).toEqual([[detail], [detail]]);
});

test('new prices at amounts that others cost are asked for together too', () => {
  // Each new dish shares a word with one saved dish and the amount with the other: fried rice has
  // the rice of the $9 pudding but costs $14 like the soup. Neither overlap may count as backing
  // or as a contradiction.
  const prices = 'Rice pudding: $9 | Fish soup: $14';
  const { factsToSave } = audit('- Fried rice: $14\n- Fried fish: $9', { prices });
  expect(factsToSave).toEqual({ prices_2: 'Fried rice: $14 | Fried fish: $9' });
});

test('a long menu takes a few answers, each as long as a fact can be', () => {
  // The two letters give 64 different names, and the padding brings each entry to about 80
  // characters. So some 24 fit into 2,000 characters, and the 40 prices of the first round need
  // more than one fact.
  const item = (at: number) =>
    `- Dish ${'abcdefgh'[at % 8]}x${'klmnopqr'[at >> 3]}x, ${'so good '.repeat(8)}: $${at + 11}`;
  const menu = Array.from({ length: 64 }, (_, at) => item(at)).join('\n');
  const facts: FactValues = {};
  const rounds = [];
  // Each round saves its answers before the next audit, so the loop ends only if saved lists
  // really back their prices. The first round reports 40 prices and the second the other 24, with
  // none coming back.
  for (let doubts = audit(menu); !doubts.passed; doubts = audit(menu, facts)) {
    rounds.push(doubts.findings.filter(({ status }) => status === 'unverified').length);
    for (const words of Object.values(doubts.factsToSave)) expect(words.length).toBeLessThanOrEqual(2_000);
    Object.assign(facts, doubts.factsToSave);
  }
  expect(rounds).toEqual([40, 24]);
});

// “Free” and “No” count as amounts, so “$95” takes their place and the words around them stay. In
// the last three cases the contradiction is still found, but an array, an object or a text with
// line breaks is left for the owner to edit.
test.each([
  [{ call_out_fee: 90 }, { call_out_fee: '$95' }],
  [{ call_out_fee: 'Free on weekdays' }, { call_out_fee: '$95 on weekdays' }],
  [{ call_out: 'No call-out fee' }, { call_out: '$95 call-out fee' }],
  [{ prices: ['Call-out $90', 'Taps $120'] }, {}],
  [{ prices: { call_out: '$90' } }, {}],
  [{ prices: 'Taps: $120\nCall-out fee: $90' }, {}],
])(
  'a fact that says nothing but an amount still says a price, and no list is replaced by a text: %o',
  (facts, expected) => {
    const doubts = audit('Our call-out fee is $95.', facts);
    expect(doubts.findings).toMatchObject([{ status: 'mismatch' }]);
    expect(doubts.factsToSave).toEqual(expected);
  },
);

test('a fact that is longer than Settings takes stays as it is, and takes no time', () => {
  // Dish 40 costs $49, the very amount that the work has for Wash. It must not back that price, so
  // the mismatch with “Wash: $45” remains.
  const prices = Array.from({ length: 3_000 }, (_, at) => `Dish ${at}, with all that goes well: $${at + 9}`);
  const doubts = audit('Wash: $49', { prices: ['Wash: $45', ...prices].join(' | ') });
  expect(doubts).toMatchObject({ findings: [{ status: 'mismatch' }], factsToSave: {} });
});

test('of two amounts for one thing, the first is asked for', () => {
  const doubts = audit('Wash: $49\n\nWash: $52', { prices: 'Wash: $45 | Full groom: $85' });
  // The first amount is already in the corrected fact when the second is judged. Putting in $52
  // would take $49 back, so the second price is refused and gets only the closing sentence.
  expect(claimDoubts(doubts)).toEqual([
    'The price “$49” contradicts your verified fact “prices”. The verified fact says “Wash: $45”.',
    'The price “$52” contradicts your verified fact “prices”. The verified fact says “Wash: $45”.',
    'If the work is right, save this under the fact key “prices”: “Wash: $49 | Full groom: $85”.',
    'The work has another price for “Wash: $52” too. If both are right, have each called by a name of its own.',
  ]);
});

test('a fact that another order asks for waits for that one, unless it is saved', () => {
  const [before, forOther] = ['Wash: $45 | Full groom: $85', 'Wash: $45 | Full groom: $92'];
  // In the first call the saved text and this work's correction both differ from what the other
  // order asks for, so the key counts as awaited. In the second the fact already has the other
  // order's words, and the correction can build on its $92.
  const ask = (prices: string) => audit('Wash: $49', { prices }, { prices: forOther });
  expect(ask(before).factsToSave).toEqual({});
  expect(claimDoubts(ask(before)).at(-1)).toMatch(/^Another Work Order asks for the fact “prices” too\./);
  expect(ask(forOther).factsToSave).toEqual({ prices: 'Wash: $49 | Full groom: $92' });
});

test('the same new prices are asked for under the key that another order asks for them', () => {
  const { factsToSave } = audit('- Groom: $85\n- Clip: $15', {}, { prices: 'Wash: $45 | Groom: $85' });
  // Groom accepts the other order's whole list, although Wash isn't in this work. Clip can't be
  // added to that list, since changed words would no longer be what the other order asks for, and
  // so it opens prices_2.
  expect(factsToSave).toEqual({ prices: 'Wash: $45 | Groom: $85', prices_2: 'Clip: $15' });
});

test('no saved price is given up that the work has too', () => {
  const doubts = audit('Wash: $45\n\nWash: $49\n\nGroom: $92', { prices: 'Wash: $45 | Groom: $85' });
  // Wash at $45 agrees with the fact and isn't in doubt, so a correction to $49 would make the
  // work contradict its own answer. Groom has no such conflict and is corrected in the same fact.
  expect(doubts.factsToSave).toEqual({ prices: 'Wash: $45 | Groom: $92' });
  expect(claimDoubts(doubts)).toContain(
    'The work has another price for “Wash: $49” too. If both are right, have each called by a name of its own.',
  );
});

test('work that says what a fact said when it was ordered can’t take that fact back', () => {
  const [factsThen, facts] = [{ prices: 'Wash: $45 | Clip: $15' }, { prices: 'Wash: $49 | Clip: $15' }];
  const grounds = { facts, factsThen, unconfirmed: {}, asked: {}, names: [], places: [] };
  const doubts = auditClaims([{ added: '- Wash: $45\n- Clip: $20', removed: '' }], grounds);
  // The work's $45 matches the fact only as it was when ordered. The newer $49 is kept, while
  // Clip, which was $15 both then and now, may still become $20.
  expect(doubts.factsToSave).toEqual({ prices: 'Wash: $49 | Clip: $20' });
  expect(claimDoubts(doubts)).toContain(
    'The fact “prices” has changed since this Work Order was made. Have the work brought up to date.',
  );
});

test('a fact that was first saved for an order hasn’t changed since', () => {
  // The older “Trim: $30” has the amount that the work gives for the beard trim. That must not
  // pass for an earlier state of “prices_2”, which has no entry in factsThen.
  const [factsThen, prices_2] = [{ prices: 'Trim: $30' }, 'Hair: Beard trim: $45'];
  const grounds = {
    facts: { ...factsThen, prices_2 },
    factsThen,
    unconfirmed: {},
    asked: {},
    names: [],
    places: [],
  };
  const added = '# Hair\n\nBeard trim: $30\n\nBeard trim: $45';
  expect(claimDoubts(auditClaims([{ added, removed: '' }], grounds)).join()).not.toContain(
    'has changed since',
  );
});

test('a price that may have changed or be for something else can be saved either way', () => {
  const prices = 'Wash: $45 | Full groom: $85';
  const cats = '# Cat grooming\n\n## Fees\n\n- Wash: $60\n- Full groom: $110';
  const doubts = audit(cats, { prices });
  // The two lines left out name the contradictions. “Cat grooming” has terms that neither the key
  // nor the text of the fact has, so hasChanged can't settle the matter, and both ways are offered
  // with the first in words that tell the pages apart.
  expect(claimDoubts(doubts).slice(2)).toEqual([
    'If both are right, save this under the fact key “prices_2”: “Cat grooming: Wash: $60 | Cat grooming: Full groom: $110”.',
    'If only the work is right, save this under the fact key “prices”: “Wash: $60 | Full groom: $110”.',
  ]);
  // Other orders needn't wait for a fact that mostly stays as it is.
  expect(Object.keys(doubts.factsToSave)).toEqual(['prices_2']);
});

// The first two cases pass the subset test in hasChanged, as their headings bring no term that the
// fact lacks. The third has a telling heading, but the saved $45 stood on the page before, so it
// is the same price that moved.
test.each([
  ['its heading tells nothing', '# Our services\n\nWash: $60', ''],
  ['the fact tells as much', '# Wash\n\nWash: $60', ''],
  ['its pages had the saved amount', '# Cat grooming\n\nWash: $60', '# Cat grooming\n\nWash: $45'],
])('a price has changed where %s', (_, added, removed) => {
  const grounds = { facts: { prices: 'Wash: $45' }, unconfirmed: {}, names: [], places: [] };
  const doubts = claimDoubts(auditClaims([{ added, removed }], grounds));
  expect(doubts.slice(1)).toEqual([
    'If the work is right, save this under the fact key “prices”: “Wash: $60”.',
  ]);
});

test('each page keeps to its own prices, also where they are called alike', () => {
  const facts = { prices: 'Wash: $45 | Clip: $20', prices_2: 'Cat grooming: Wash: $60' };
  // Gives the amounts that pass below a heading; $52 is in no fact and shows that a heading alone
  // backs nothing. “Grooming for cats” isn't worded like the saved “Cat grooming”, so it is
  // undecided which price is meant, and either amount passes.
  const amounts = (heading: string) =>
    ['$45', '$60', '$52'].filter((amount) => audit(`# ${heading}\n\nWash: ${amount}`, facts).passed);
  expect(['Cat grooming', 'Dog grooming', 'Prices', 'Grooming for cats'].map(amounts)).toEqual([
    ['$60'],
    ['$45'],
    ['$45'],
    ['$45', '$60'],
  ]);
});

test('two pages that wait at once ask for prices in words of their own', () => {
  const { factsToSave } = audit('# Cat grooming\n\nWash: $60\n\nClaws: $20', {}, { prices: 'Wash: $45' });
  // The waiting page has Wash at $45, so a bare “Wash: $60” would clash with it once both are
  // saved. Claws has no rival and keeps its short words.
  expect(factsToSave).toEqual({ prices_2: 'Cat grooming: Wash: $60 | Claws: $20' });
});

test('what another order corrects in a fact is no way out for a page of its own', () => {
  const [prices, asked] = ['Wash: $45 | Clip: $20', { prices: 'Wash: $48 | Clip: $99' }];
  // The other order's list has Wash at $48 as well, but it doesn't hold the words “Puppy days:
  // Wash: $48”. Accepting it would save Clip at $99 along with it, which this work never says.
  const { factsToSave } = audit('# Puppy days\n\nWash: $48', { prices }, asked);
  expect(factsToSave).toEqual({ prices_2: 'Puppy days: Wash: $48' });
});

test('a rate without other words is known again by its key', () => {
  expect(audit('# Prices\n\nDay rate: $750', { day_rate: '$700' }).factsToSave).toEqual({
    day_rate: '$750',
  });
});

test.each([
  ['a fact that is nothing but an amount', '# Portraits\n\nHeadshots: $220', { day_rate: '$700' }],
  [
    'a title with a price of its own',
    'Title: Big brekkie $24\nDescription: Breakfast from $14',
    { prices: 'Breakfast: Big brekkie $24' },
  ],
])('%s names no other price', (_, added, facts) => {
  // The prices may still be unverified. What matters is that no unrelated fact is held against
  // them, since that would offer to overwrite it.
  expect(audit(added, facts).findings.map(({ status }) => status)).not.toContain('mismatch');
});

test('a name below a heading may be new beside that of its fact', () => {
  const prices = 'Cut: $40';
  // The men's cut agrees with the saved $40, so the fact can't be changed to $65 without
  // contradicting that page section. The women's price is therefore saved apart, and its heading
  // keeps the two names distinct.
  const { factsToSave } = audit('# Men\n\nCut: $40\n\n# Women\n\nCut: $65', { prices });
  expect(factsToSave).toEqual({ prices_2: 'Women: Cut: $65' });
});

test('where all prices rise, one may get what another one was', () => {
  const page = '## Bondi\n- Cabin: $150\n\n## Manly\n- Cabin: $140';
  let facts: FactValues = { prices: 'Bondi: Cabin: $140 | Manly: Cabin: $130' };
  // Manly's new $140 is what Bondi cost before, so matching by amount alone would mix them up.
  // Answers are saved between the rounds, and the result must still be one fact, without a
  // prices_2 beside it.
  for (let round = 0; round < 2; round += 1) facts = { ...facts, ...audit(page, facts).factsToSave };
  expect(facts).toEqual({ prices: 'Bondi: Cabin: $150 | Manly: Cabin: $140' });
  expect(audit(page, facts).passed).toBe(true);
});

test('what an agent has recorded is asked for once, in its own words', () => {
  const unconfirmed = { prices: 'Wash: $45 | Clip: “short” $15' };
  const added = '- Wash: $45\n- Clip, short: $15';
  const grounds = { facts: {}, unconfirmed, asked: {}, names: [], places: [] };
  // The recorded words win over the work's “Clip, short: $15”. Their inner quotation marks are
  // dropped, as the sentence itself puts the words to save between such marks.
  expect(claimDoubts(auditClaims([{ added, removed: '' }], grounds))).toEqual([
    'No verified fact backs “Wash: $45 | Clip: short $15”. Only the unconfirmed fact “prices” says so. If it is true, save these words under the fact key “prices”.',
  ]);
});

test('a list of prices backs no number that stands in it', () => {
  // The list has a word like “licence”, the digits 77001 and the phone number, but all of them
  // only as parts of price names. They say what is sold and vouch for no licence or phone.
  const prices = 'Licensed gas fitter: $120 | Pump 77001: $330 | Wash, call 9335 1234 to book: $45';
  const { findings } = audit('Licence 77001. Call 9335 1234.', { prices });
  expect(findings.map(({ status }) => status)).toEqual(['unverified', 'unverified']);
});

test('works that are told together ask under two keys', async () => {
  const works = ['Wash: $45', 'Clip: $15'].map((summary) => ({
    work: { summary, pages: [] },
    grounds: { facts: {}, unconfirmed: {}, asked: {}, names: [], places: [] },
  }));
  const audits = await auditWork(works, new AbortController().signal);
  // Neither work has the other's key in its own grounds, so auditWork has to see to it that they
  // differ. Under one key, saving the second answer would overwrite the first.
  expect(audits.map(({ factsToSave }) => factsToSave)).toEqual([
    { prices: 'Wash: $45' },
    { prices_2: 'Clip: $15' },
  ]);
  expect(claimDoubts(audits[1]!)).toHaveLength(1);
});

// The columns are the saved fact, the work and the corrected fact. Separators, spaces, units and
// order stay as saved: a bare 1950 turns into “$1,950”, and “each” stays behind a range written
// anew. Where names overlap or amounts are equal, as with “Dog Wash” and “Wash” at $45, only the
// price that is meant may move.
test.each([
  ['Wash: $45 | Full groom: $85', 'Wash: $49', 'Wash: $49 | Full groom: $85'],
  ['Wash $45, clip $15, groom $85', 'Groom: $92\n\nWash: $49', 'Wash $49, clip $15, groom $92'],
  ['Coffee $4.50, tea $4.50', 'Tea: $4.80', 'Coffee $4.50, tea $4.80'],
  [
    'Mon–Fri cleaning: ½ day $45 per m²',
    'Cleaning, Mon-Fri, ½ day: $49 per m²',
    'Mon–Fri cleaning: ½ day $49 per m²',
  ],
  [
    'Wash\u00a0..... $45 ..... $60\u00a0| Clip: $15',
    'Wash: $49',
    'Wash\u00a0..... $49 ..... $60\u00a0| Clip: $15',
  ],
  ['Selling: $890 + GST | Buying: $750', 'Selling: $980 + GST', 'Selling: $980 + GST | Buying: $750'],
  ['Hot water ..... $1,850', '- name: Hot water\n  price: 1950', 'Hot water ..... $1,950'],
  [
    'Dog Wash from $45 | Wash: $45 | Clip: $15',
    '# Dog Wash from $49\n- Wash: $49',
    'Dog Wash from $49 | Wash: $49 | Clip: $15',
  ],
  ['$92 small, $108 medium', 'Full groom: $98 small, $115 medium', '$98 small, $115 medium'],
  ['Dog Wash: $45 | Wash: $45', '- Wash: $49', 'Dog Wash: $45 | Wash: $49'],
  [
    'Carpet cleaning from $99 | Carpet clean: $120',
    '# Carpet cleaning from $109\n- Carpet clean: $130',
    'Carpet cleaning from $109 | Carpet clean: $130',
  ],
  [
    'Bedrooms painted: $450–$650 each',
    'Bedrooms painted: $480 to $690',
    'Bedrooms painted: $480 to $690 each',
  ],
])('of a contradicted fact, only the amounts change: %s', (prices, added, expected) => {
  const { factsToSave } = audit(added, { prices });
  expect(factsToSave).toEqual({ prices: expected });
  expect(audit(added, factsToSave).passed).toBe(true);
});

test('prices that contradict many facts are offered beside them in as many lists as it takes', () => {
  // With the heading in front, an entry has about 115 characters, so 2,000 hold at most 17 of the
  // 25 and the rest needs a second list. The saved facts keep their old amounts, and the page must
  // pass with old and new side by side.
  const named = Array.from(
    'abcdefghijklmnopqrstuvwxy',
    (letter) => `Ticket ${letter}xen ${'with a view '.repeat(7)}`,
  );
  const facts = Object.fromEntries(named.map((name, at) => [`price_${at}`, `${name}: $${at + 100}`]));
  const page = `<h1>Sunset tour</h1>${named.map((name, at) => `<p>${name}: $${at + 200}</p>`).join('')}`;
  const { factsToSave } = audit(page, facts);
  expect(Object.keys(factsToSave)).toEqual(['prices', 'prices_2']);
  expect(audit(page, { ...facts, ...factsToSave }).passed).toBe(true);
});
