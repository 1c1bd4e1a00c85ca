/*
 * Runs auditClaims over what pageTexts makes of a handed-in text and the pages standing before it,
 * with claimsForPages to find the prices and phone numbers. Each test pairs a short HTML page with
 * a Markdown text and checks which figures stay in doubt. A page's HTML counts only if its
 * fingerprint matches its text, so the fixtures compute that from the same HTML, but for the last
 * test, where only the title is left to count.
 */
import { expect, test } from 'vitest';
import { fingerprintOf, readContent } from '../../../sources/web/read-content.ts';
import { auditClaims } from './audit-claims.ts';
import { claimsForPages } from './new-claims.ts';
import { pageTexts } from './page-texts.ts';

/**
 * The nav before the h1 and the footer become the part that stays, and the rest is the page's own.
 * Rows of the table begin with a number, so the name of a treatment is in the second cell.
 */
const PAGE = `<nav><a href="/">Home</a></nav>
<h1>Massage in Fremantle</h1>
<h2>Remedial</h2><ul><li>30 minutes <b>$70</b></li><li>60 minutes <b>$115</b></li></ul>
<h2>Pregnancy</h2><ul><li>30 minutes <b>$75</b></li><li>60 minutes <b>$130</b></li></ul>
<h2>Other treatments</h2><table><tr><td>1</td><td>Hot stones</td><td>$145</td></tr><tr><td>2</td><td>Cupping</td><td>$45</td></tr></table>
<footer>Call (08) 9335 1234. We carry $20 million of public liability insurance.</footer>`;
/**
 * The same figures in other words: the table has no column of numbers, and the insurance is told
 * differently.
 */
const TEXT = `# Massage in Fremantle
## Remedial
- 30 minutes: $70
- 60 minutes: $115
## Pregnancy
- 30 minutes: $75
- 60 minutes: $130
## Other treatments
| Hot stones | $145 |
| --- | --- |
| Cupping | $45 |

Call (08) 9335 1234. Insured for $20 million.`;
/**
 * The length of the matched signs gives the level, and the space stays: "## Remedial" becomes "H2:
 * Remedial".
 */
const LABELLED = `Title: Massage\nMeta description: Remedial massage from $70.\n${TEXT.replaceAll(/^#+(?= )/gm, ({ length }) => `H${length}:`)}`;

// Doubts are listed in the order of the findings. The swap goes through "$x", or the second
// replacement would hit the $130 just written and undo the first.
test.each<[what: string, text: string, saved: string, doubts: string[]]>([
  ['the same', TEXT, '', []],
  [
    'the page in its title and data too',
    `Title: Prices from $45 | Hot stones $145 | Call (08) 9335 1234\n\n${TEXT}\n\n{"@type": "Offer", "name": "Hot stones", "price": "145"}`,
    '',
    [],
  ],
  [
    'two prices in each other’s place',
    TEXT.replace('$115', '$x').replace('$130', '$115').replace('$x', '$130'),
    '',
    ['unverified $130', 'unverified $115'],
  ],
  ['a new treatment for the price of another', `${TEXT}\n\nReflexology is $45.`, '', ['unverified $45']],
  ['the same below labels', LABELLED, '', []],
  [
    'what is saved of a new treatment below labels',
    `${LABELLED}\n\nH2: Sports\n- 30 minutes: $80`,
    'Sports: 30 minutes: $80',
    [],
  ],
  ['the least of several', `Remedial from $70, pregnancy from $75\n\n${TEXT}`, '', []],
  ['a new number', TEXT.replace('1234', '4321'), '', ['unverified (08) 9335 4321']],
  ['what the owner has corrected', TEXT, 'Pregnancy: 60 minutes $140', ['mismatch $130']],
  ['what the owner has saved of something else', TEXT, 'Chair massage: 60 minutes $95', []],
  ['what the owner has saved as the page has it', TEXT, 'Massage: 30 minutes $70', []],
])('of a text for a page, %s is told from what stands there', (_, text, prices, doubts) => {
  // pageTexts takes its fingerprint behind shownHtml, so PAGE has to read the same with and
  // without that step, or it would be left out.
  const pages = [{ html: PAGE, title: null, textSha256: fingerprintOf(readContent(PAGE, '').text) }];
  const grounds = { facts: prices ? { prices } : {}, unconfirmed: {}, asked: {}, names: [], places: [] };
  const { findings } = auditClaims(pageTexts(text, pages), grounds, claimsForPages);
  const doubted = findings.filter(({ status }) => status !== 'verified');
  expect(doubted.map(({ status, extracted }) => `${status} ${extracted}`)).toEqual(doubts);
});

test('a price that stands isn’t refused once the new one of something called alike is saved', () => {
  const html = '<h2>Tours</h2><p>Mangrove</p><p>Adult: $95</p><p>Sunset</p><p>Adult: $115</p>';
  const text = '## Tours\n- Mangrove\n  - Adult: $99\n- Sunset\n  - Adult: $115';
  const pages = [{ html, title: null, textSha256: fingerprintOf(readContent(html, '').text) }];
  const audit = (facts: Record<string, string>) => {
    const grounds = { facts, unconfirmed: {}, asked: {}, names: [], places: [] };
    return auditClaims(pageTexts(text, pages), grounds, claimsForPages);
  };
  // What the first audit gives to save is fed back as facts. Both tours have an "Adult" price, so
  // the $99 saved for Mangrove must not contradict Sunset's $115.
  const { findings, factsToSave } = audit({});
  expect(findings.map(({ extracted }) => extracted)).toEqual(['$99']);
  expect(audit(factsToSave).passed).toBe(true);
});

test('both ends of a range have to be those that stand there', () => {
  const html = '<h1>Trees</h1><p>Small tree: $300 to $430</p>';
  const pages = [{ html, title: null, textSha256: fingerprintOf(readContent(html, '').text) }];
  const grounds = { facts: {}, unconfirmed: {}, names: [], places: [] };
  const asked = ['$300 to $430', 'from $300', '$300 to $433'].filter(
    (price) =>
      !auditClaims(pageTexts(`# Trees\n\nSmall tree: ${price}`, pages), grounds, claimsForPages).passed,
  );
  // The lower end alone passes as "from $300", while $433 fails although $300 stands there.
  expect(asked).toEqual(['$300 to $433']);
});

test('the title that a crawl read counts also where the page has changed since', () => {
  const title = 'Massage in Fremantle from $70 | (08) 9335 1234';
  const pages = [{ html: '<title>Cupping $45</title><h1>Moved</h1>', title, textSha256: fingerprintOf('') }];
  const grounds = { facts: {}, unconfirmed: {}, asked: {}, names: [], places: [] };
  const { findings } = auditClaims(
    pageTexts(`Title: ${title}\n\nCupping $45`, pages),
    grounds,
    claimsForPages,
  );
  // $70 and the phone number are found in the crawled title. $45 stands only in the changed HTML,
  // which doesn't count.
  expect(findings.map(({ extracted }) => extracted)).toEqual(['$45']);
});
