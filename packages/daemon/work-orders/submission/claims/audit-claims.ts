import { cutText } from '#shared/cut-text.ts';
import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import { type ClaimKind, NUMBER_KINDS, PRICES } from './claim-kinds.ts';
import { type FactText, factTexts } from './fact-texts.ts';
import type { Grounds } from './grounds.ts';
import { type Claim, claimsIn, type Judgement, judgeNumber, LANDLINE, statementsOf } from './judge-number.ts';
import { areAlike, judgePrice } from './judge-price.ts';
import { Page } from './page.ts';
import { pageLines } from './page-lines.ts';
import type { Said } from './phrases.ts';
import { type Price, pricesOn, savedPrices } from './prices.ts';
import { citiesOf, namesPlace, suburbsIn } from './suburb-claims.ts';
import { speaksOfPlace } from './suburb-names.ts';

/** A file that a change touches. Of a long one, only what is near a changed line. */
export interface ChangedText {
  /** As it is now, with what was there before. */
  added: string;
  /** As it was. */
  removed: string;
  /** The path of a file that says too much for anybody to check. */
  unread?: string;
}

/** What was found, and what the owner is asked to save for it, by the keys of the facts. */
export interface CheckedClaims extends ClaimAudit {
  factsToSave: Record<string, string>;
}

type Finding = ClaimAudit['findings'][number];

/** How claims of one kind are found and judged. */
interface Auditor<Found extends Said> {
  category: string;
  factKeys: readonly string[];
  find(page: Page): Found[];
  /** With a fact that doesn't stand yet, it tells what that would change. */
  judge(claim: Found, another?: FactValues): Judgement | null;
  /** What a fact can say to mean the same, the shortest first. */
  wordings(claim: Found): string[];
  /** What it is said of, in the same words where it is the same. */
  subject(claim: Found): string;
  /** Whether a claim that is gone may be another one in new words. */
  areAlike(gone: Found, claim: Found): boolean;
}

/** More than anybody reads. The audit has failed long before. */
const MOST_DOUBTS = 200;

/** Holds every business claim of a change against the facts that stand for it. */
export function auditClaims(texts: readonly ChangedText[], grounds: Grounds): CheckedClaims {
  const findings = new Map<string, Finding>();
  for (const { unread } of texts) {
    if (unread !== undefined && findings.size < MOST_DOUBTS) findings.set(`file ${unread}`, doubtOf(unread));
  }
  let doubts = findings.size;
  // What the business is called tells nothing of a claim beside it: "Harbour Plumbing, gas licence 77001".
  const known = grounds.names
    .filter((name) => name.trim().length > 2)
    .map((name) => RegExp.escape(name.trim()));
  const called = new RegExp(`(?<!\\w)(?:${known.join('|') || '(?!)'})(?!\\w)`, 'gi');
  const read = (text: string) =>
    new Page(pageLines(text).map((line) => ({ ...line, text: line.text.replaceAll(called, ' ') })));
  const pages = texts.map(({ added, removed }) => ({ now: read(added), old: read(removed) }));
  const { asked, unconfirmed, facts } = grounds;
  const taken = new Map(Object.entries({ ...asked, ...unconfirmed, ...facts }));
  const factsToSave: Record<string, string> = {};
  const audit = <Found extends Said>(auditor: Auditor<Found>) => {
    const { category, judge } = auditor;
    const { gone, claimed } = compareClaims(pages, auditor);
    for (const claim of claimed) {
      if (doubts >= MOST_DOUBTS) return;
      const judgement = judge(claim);
      if (!judgement) continue;
      const isDoubted = judgement.status === 'unverified';
      // Two things with one price take a fact each.
      const name = isDoubted && category === 'price' ? auditor.subject(claim) : '';
      // A number can be right in one place and wrong in the next.
      const key = `${category} ${claim.value} ${judgement.status} ${name}`;
      if (findings.has(key)) continue;
      // What the site said already isn't the change's own claim, unless it is known to be wrong.
      if (isDoubted && gone.takeBack(claim)) continue;
      if (judgement.status !== 'verified') doubts += 1;
      const isNowhere = isDoubted && judgement.matchedFactKey === null;
      const fact = isNowhere ? factToSave(auditor, claim, taken) : null;
      if (fact) {
        taken.set(fact.key, fact.words);
        factsToSave[fact.key] = fact.words;
      }
      const detail = isNowhere ? doubtInWords(auditor.wordings(claim), judgement, fact) : judgement.detail;
      findings.set(key, { category, extracted: claim.extracted, ...judgement, detail });
    }
  };
  for (const kind of NUMBER_KINDS) audit(byBoth((held) => numberAuditor(kind, held), grounds));
  audit(byBoth(priceAuditor, grounds));
  audit(byBoth(suburbAuditor, grounds));
  const all = [...findings.values()];
  const count = (status: Finding['status']) => all.filter((finding) => finding.status === status).length;
  const verifiedCount = count('verified');
  return {
    factsToSave,
    passed: verifiedCount === all.length,
    verifiedCount,
    unverifiedCount: count('unverified'),
    findings: all.sort((a, b) => Number(a.status === 'verified') - Number(b.status === 'verified')),
  };
}

function doubtOf(unread: string): Finding {
  return {
    category: 'file',
    extracted: `${unread} (too long to check: leave generated data out of the change)`,
    status: 'unverified',
    matchedFactKey: null,
    detail: 'It was not checked: the file, or the change as a whole, is too long for that.',
  };
}

/**
 * What a change claims, and what it took away. A claim that stands excuses itself and no copy of it, so each is counted, in
 * all files together: what moves to another page is nothing new.
 */
function compareClaims<Found extends Said>(
  pages: readonly { now: Page; old: Page }[],
  auditor: Auditor<Found>,
): { gone: GoneClaims<Found>; claimed: Found[] } {
  const { find, subject } = auditor;
  const keyOf = (claim: Found) => `${claim.value} ${subject(claim)}`;
  const stood = Map.groupBy(
    pages.flatMap(({ old }) => find(old)),
    keyOf,
  );
  const claimed = pages.flatMap(({ now }) => find(now)).filter((claim) => !stood.get(keyOf(claim))?.pop());
  return { gone: new GoneClaims([...stood.values()].flat(), auditor), claimed };
}

/** What is gone may have been reworded, once. */
class GoneClaims<Found extends Said> {
  readonly #byEnd = new Map<string, Set<Found>>();
  readonly #subjects: ReadonlySet<string>;
  readonly #auditor: Pick<Auditor<Found>, 'subject' | 'areAlike'>;

  constructor(gone: readonly Found[], auditor: Pick<Auditor<Found>, 'subject' | 'areAlike'>) {
    this.#auditor = auditor;
    this.#subjects = new Set(gone.map(auditor.subject));
    for (const claim of gone)
      for (const end of endsOf(claim)) this.#byEnd.getOrInsertComputed(end, () => new Set()).add(claim);
  }

  /** Whether this is one of them in other words, and not the same thing with another one's value. */
  takeBack(claim: Found): boolean {
    const { subject, areAlike } = this.#auditor;
    const gone = [...(this.#byEnd.get(endsOf(claim)[0]!) ?? [])];
    const its = subject(claim);
    const before =
      gone.find((each) => subject(each) === its) ??
      (this.#subjects.has(its) ? undefined : gone.find((each) => areAlike(each, claim)));
    if (!before) return false;
    for (const end of endsOf(before)) this.#byEnd.get(end)!.delete(before);
    return true;
  }
}

/** Who wrote "$450 to $650" may also write "from $450", and who wrote "(08) 9335 1234" also "9335 1234". */
function endsOf({ value }: Said): string[] {
  return LANDLINE.test(value) ? [value, value.slice(2)] : value.split('-');
}

interface FactToSave {
  key: string;
  words: string;
}

/**
 * The fact that would back a claim, if one can. Whether it does is tried out, since the same rule will judge it. Saving a
 * fact replaces the one with its key, so each gets a key of its own, and the same words are asked for under one.
 */
function factToSave<Found extends Said>(
  { factKeys, judge, wordings }: Auditor<Found>,
  claim: Found,
  taken: ReadonlyMap<string, unknown>,
): FactToSave | null {
  const texts = wordings(claim);
  const wordsFor = (key: string) =>
    texts.find(
      (text) =>
        (!taken.has(key) || taken.get(key) === text) && judge(claim, { [key]: text })?.status === 'verified',
    );
  for (const name of factKeys) {
    let key = name;
    for (let count = 2; taken.has(key) && !wordsFor(key); count += 1) key = `${name}_${count}`;
    const words = wordsFor(key);
    if (words) return { key, words };
  }
  return null;
}

/** Tells of a claim that nothing backs, and what to do about it. */
function doubtInWords(texts: string[], { detail }: Judgement, fact: FactToSave | null): string {
  const [alone, inSentence = alone] = texts;
  const claimed = fact?.words ?? cutText(inSentence!, 120);
  const advice = fact
    ? `If it is true, save these words under the fact key “${fact.key}”.`
    : 'Have it put in other words, or taken out.';
  return [`No verified fact backs “${claimed}”.`, detail, advice].filter(Boolean).join(' ');
}

/** Has claims hold by the facts as they are and as they were when the order was made. */
function byBoth<Found extends Said>(
  auditorFor: (grounds: Grounds) => Auditor<Found>,
  grounds: Grounds,
): Auditor<Found> {
  const now = auditorFor(grounds);
  const earlier = auditorFor({ ...grounds, facts: grounds.earlierFacts ?? grounds.facts });
  return {
    ...now,
    judge(claim, another) {
      const judgement = now.judge(claim, another);
      if (judgement?.status !== 'verified') return judgement;
      const before = earlier.judge(claim, another);
      if (before?.status === 'verified' || judgement.matchedFactKey === null) return before;
      return unconfirmedBy(judgement.matchedFactKey, claim);
    },
  };
}

/** An agent may have recorded the fact, or written it into the facts file. It may read this too, and can't confirm it. */
function unconfirmedBy(factKey: string, { extracted }: Said): Judgement {
  const doubt = `Only the unconfirmed fact “${factKey}” backs “${cutText(extracted, 120)}”.`;
  return {
    status: 'unverified',
    matchedFactKey: factKey,
    detail: `${doubt} If it is true, it counts once the owner saves it again.`,
  };
}

function numberAuditor(kind: ClaimKind, { facts, unconfirmed }: Grounds): Auditor<Claim> {
  const statements = statementsOf(kind, facts);
  const doubtful = statementsOf(kind, unconfirmed);
  return {
    category: kind.category,
    factKeys: kind.factKeys,
    find: (page) => claimsIn(kind, page),
    judge(claim, another = {}) {
      const judgement = judgeNumber(kind, claim, [...statements, ...statementsOf(kind, another)]);
      if (judgement.status !== 'unverified') return judgement;
      const { status, matchedFactKey } = judgeNumber(kind, claim, doubtful);
      return status === 'verified' ? unconfirmedBy(matchedFactKey!, claim) : judgement;
    },
    wordings({ extracted, text }) {
      // A branch's number would be that of all.
      const saysMore = kind.category === 'phone' && speaksOfPlace(text);
      return [saysMore ? text : extracted, text].map(withoutMarks);
    },
    subject: ({ before, behind }) => `${before}|${behind}`,
    areAlike: (gone, { words }) =>
      gone.words.size === 0 || words.size === 0 || !gone.words.isDisjointFrom(words),
  };
}

function priceAuditor({ facts, unconfirmed }: Grounds): Auditor<Price> {
  const saved = savedPrices(facts);
  const doubtful = savedPrices(unconfirmed);
  return {
    category: PRICES.category,
    factKeys: PRICES.factKeys,
    find: (page) => pricesOn(page, saved),
    judge(price, another = {}) {
      // Under a heading such as "Solar rebates", a price that stands alone is the business's own.
      if (!price.label && isOfTheState(price)) return null;
      const judgement = judgePrice(price, [...saved, ...savedPrices(another)]);
      if (judgement.status !== 'unverified') return judgement;
      const { status, matchedFactKey } = judgePrice(price, doubtful);
      return status === 'verified' ? unconfirmedBy(matchedFactKey!, price) : judgement;
    },
    wordings({ extracted, start, end, value, label, before, behind }) {
      const name = withoutMarks(label).replace(/ (?:is|are|costs?|for)$/, '');
      // In data, prices have no sign.
      return [extracted.slice(0, end - start), `$${value}`].map((amount) => {
        const own = withoutMarks(`${before}${amount}${behind}`);
        return name ? `${name}${name.endsWith('?') ? '' : ':'} ${own}` : own;
      });
    },
    subject: ({ words, sizes }) =>
      [...words, ...Array.from(sizes, ([unit, counts]) => `${unit} ${[...counts]}`)].sort().join(' '),
    areAlike,
  };
}

const STATE_TERM = String.raw`\b(?:rebates?|subsid(?:y|ies|ised)|grants?|incentives?|fines|fined|fine (?:for|is|of|up|you)|penalt(?:y|ies)|stcs?|levy|levies)\b`;
const OF_THE_STATE = new RegExp(
  String.raw`${STATE_TERM}|\b(?:government|medicare|council|department)\s(?:gives?|pays?|charges?|covers?)\b`,
  'i',
);
/** "Systems from $2,990 after rebates" tells what the business takes. */
const NET_OF_IT = new RegExp(
  String.raw`\b(?:after|any|before|incl\w*|less|minus|no|plus|with|without)\b[^$]{0,40}?${STATE_TERM}|${STATE_TERM} (?:applied|deducted|incl\w*)`,
  'gi',
);

/** What the state gives or takes is no price of the business. */
function isOfTheState({ before, behind }: Said & Record<'before' | 'behind', string>): boolean {
  const besides = before.replace(/\bafter [^$]{0,40}?(?:rebates?|incentives?|stcs?)\b/i, ' ');
  return OF_THE_STATE.test(besides) || OF_THE_STATE.test(behind.replaceAll(NET_OF_IT, ' '));
}

/** What fields with a text are called, unlike those that tell what a price is for: { wash: '$45', groom: '$75' }. */
const FIELD =
  /^[\s"']*(?:a|amount|answer|body|content|desc(?:ription)?|details?|fee|intro|label|name|note|price|q|question|summary|text|title)["']?\s?[:=]/i;

/** As people write it who don't write programs, and without brackets that lack the other one. */
function withoutMarks(text: string): string {
  return text
    .replace(FIELD, ' ')
    .replaceAll(/(?:[\s"`{}|*#<>=]|(?<!\w)'|'(?!\w)|\((?![^()]*\))|(?<!\([^()]*)\))+/g, ' ')
    .replaceAll(/[ .,]+(?=[,:])|(?<=:),|^(?:[\s,:;&-]|(?:and|but|or|plus|then)\b)+|[\s,:;&/-]+$/gi, '')
    .replace(/^\(([^()]*)\)$/, '$1');
}

function suburbAuditor({ facts, unconfirmed, names, ...records }: Grounds): Auditor<Said> {
  const known = factTexts(facts);
  const doubtful = factTexts(unconfirmed);
  const places = [...records.places, ...names];
  const cities = new Set([...places, ...known.map(({ text }) => text)].flatMap(citiesOf));
  return {
    category: 'suburb',
    factKeys: ['service_areas'],
    find: ({ text }) => suburbsIn(text),
    judge(claim, another = {}) {
      const { value } = claim;
      // A key can name one too, as that of a branch's phone does.
      const isNamed = ({ key, text }: FactText) => namesPlace(text, value) || namesPlace(key, value);
      const fact = [...known, ...factTexts(another)].find(isNamed);
      if (fact)
        return { status: 'verified', matchedFactKey: fact.factKey, detail: 'It matches the verified fact.' };
      if (cities.has(value) || places.some((place) => namesPlace(place, value))) {
        return { status: 'verified', matchedFactKey: null, detail: 'The business is known to work there.' };
      }
      const unsure = doubtful.find(isNamed);
      if (unsure) return unconfirmedBy(unsure.factKey, claim);
      return { status: 'unverified', matchedFactKey: null, detail: 'No recorded job does either.' };
    },
    wordings: ({ extracted }) => [extracted],
    subject: () => '',
    areAlike: () => true,
  };
}
