import type { FactValues } from '../../facts-for-claims.ts';
import {
  type Auditor,
  backedBy,
  contradictedBy,
  doubtedDespite,
  type Judgement,
  type PageClaims,
} from './auditor.ts';
import { type FactText, factTexts, IN_WORDS_OF_PAGES } from './fact-texts.ts';
import type { NumberKind } from './number-kinds.ts';
import { type Page, plainPage } from './page.ts';
import { type Naming, type Phrase, phrasesOf } from './phrases.ts';
import { GENERAL } from './price-words.ts';
import { speaksOfPlace } from './suburb-names.ts';
import { withoutMarks } from './without-marks.ts';
import { tellingWords, wordSet } from './words.ts';

/** A phone number, licence, ABN or warranty on a page. */
export interface NumberClaim extends Phrase {
  /** Its part of a sentence, with its label where that says nothing. */
  text: string;
  /** What that speaks of. */
  words: ReadonlySet<string>;
  /** Another one stands in the same sentence. */
  isOneOfSeveral: boolean;
}

/** What a fact says, and of what. */
export interface Statement {
  factKey: string;
  value: string;
  text: string;
  /** Where in the text the value stands. */
  phrase: Phrase;
  /** What it was read from, by which another value is read alike. */
  fact: FactText;
  /** The words of its key and of what stands around its value. */
  words: ReadonlySet<string>;
  isOfPlace: boolean;
}

export function numberAuditor(kind: NumberKind): Auditor<NumberClaim, Statement> {
  return {
    category: kind.category,
    // It says nothing of what a fact is about, so that the fact's own words do.
    factKey: kind.category,
    savedIn: (facts) => statementsOf(kind, facts),
    claimsIn: (pages) => pages.flatMap((page) => claimsIn(kind, page)),
    judge: (claim, statements) => judgeNumber(kind, claim, statements),
    wordings({ before, extracted, behind, text, words }) {
      // Alone, a branch's number would be that of all, a plumber's licence that of every trade, and a warranty on anything.
      const saysMore = {
        abn: false,
        phone: speaksOfPlace(text),
        licence: !words.isDisjointFrom(TRADES),
        warranty: !tellingWords(`${before}${behind}`, kind.common).isSubsetOf(GENERAL),
      }[kind.category];
      return [saysMore ? text : extracted, text].map(withoutMarks);
    },
    subject: wordsAround,
    // Who answers the phone tells nothing of the number.
    mayBeReworded: (gone, { words }) => kind.category === 'phone' || !areApart(gone.words, words),
    judgeNew: judgeSuccessors,
  };
}

/** "No lifetime warranties" states none, but "Licence No. 48213" does. */
const DENIED = /\b(?:not|never|without|no(?!\W*(?:[a-z]{1,5}\W?)?\d))\b|n['’]t\b/i;

/** What the facts say that claims of a kind can be held against. */
function statementsOf(kind: NumberKind, facts: FactValues): Statement[] {
  const texts = factTexts(facts).filter(({ factKey }) => !IN_WORDS_OF_PAGES.test(factKey));
  return texts.flatMap((fact) =>
    phrasesOf(plainPage(fact.text), kind.stated(fact), namingOf(kind))
      .filter(({ before, extracted }) => !DENIED.test(`${before}${extracted}`))
      .map((phrase) => {
        const { value, extracted, before, behind } = phrase;
        const about = `${fact.key} ${fact.label} ${before} ${extracted} ${behind}`;
        return {
          factKey: fact.factKey,
          value,
          text: fact.text,
          phrase,
          fact,
          words: tellingWords(about, kind.common),
          isOfPlace: speaksOfPlace(about),
        };
      }),
  );
}

/** With nothing but these, a number stands alone. */
const OF_A_FIELD = /\b(?:href|number|phone|tel|telephone|value)\b/gi;

function claimsIn(kind: NumberKind, page: Page): NumberClaim[] {
  return phrasesOf(page, kind.find(page.text), namingOf(kind)).map((phrase, at, all) => {
    const { before, behind, intro, labels, extracted } = phrase;
    const own = `${before} ${extracted} ${behind}`;
    // Under "Menu", "Call 9335 1234" is the main number, unless that is the place of a branch.
    const isCalled =
      kind.category === 'phone' && /[a-z]{2}/i.test(`${before}${behind}`.replaceAll(OF_A_FIELD, ''));
    const label =
      kind.category !== 'abn' &&
      tellingWords(own, kind.common).size === 0 &&
      (intro ? [intro] : labels).find((each) => !isCalled || speaksOfPlace(each));
    const text = label ? `${label}: ${own}` : own;
    return {
      ...phrase,
      text,
      words: tellingWords(text, kind.common),
      isOneOfSeveral: phrase.isFurther || all[at + 1]?.isFurther === true,
    };
  });
}

function namingOf(kind: NumberKind): Naming {
  return { canName: (text) => tellingWords(text, kind.common).size > 0, refersBack: false };
}

/** Both say something, and nothing of it is the same. */
function areApart(one: ReadonlySet<string>, other: ReadonlySet<string>): boolean {
  return one.size > 0 && other.size > 0 && one.isDisjointFrom(other);
}

/** Whether the facts back a claim: whether one has its value, and no other one is named better. */
function judgeNumber(
  { category }: NumberKind,
  claim: NumberClaim,
  statements: readonly Statement[],
): Judgement {
  const { value, words, extracted } = claim;
  const byName = statements.toSorted(
    (one, other) => inCommon(words, other) - inCommon(words, one) || one.words.size - other.words.size,
  );
  const says = (fact: Statement) => isSame(fact.value, value);
  const match = byName.find(says);
  const others = byName.filter((fact) => !says(fact));
  const isRight = category === 'warranty' ? isTermOf : isNumberOf;
  // The letters of "EC 10234" say nothing of what it is for.
  const [letters = ''] = /\b[A-Z]{1,6}(?=\W*\d)/.exec(extracted) ?? [];
  const said = words.difference(wordSet(letters));
  if (match && isRight(said, match, others[0])) return backedBy(match.factKey);
  // Many things are under warranty for as long. But another fact's number may only stand in the wrong column.
  const isNamedBetter = category === 'warranty' && inCommon(words, others[0]) > inCommon(words, match);
  const meant = !match || isNamedBetter ? meantBy(claim, others) : undefined;
  if (meant) return contradictedBy(meant);
  return doubtedDespite(match);
}

function inCommon(words: ReadonlySet<string>, fact?: Statement): number {
  return fact?.words.intersection(words).size ?? 0;
}

/**
 * The fact that a claim contradicts. Either doubt holds the work up, but a contradiction says that the text is wrong, so it
 * takes words that speak of what the fact speaks of, and of nothing besides.
 */
function meantBy(
  { value, words, isOneOfSeveral }: NumberClaim,
  [nearest, next]: readonly Statement[],
): Statement | undefined {
  // Bare words mean the main one, unless there are two, here or in the facts.
  const isMain = !isOneOfSeveral && nearest?.words.size === 0 && next?.words.size !== 0;
  const isMeant = nearest && (words.size > 0 || isMain) && words.isSubsetOf(nearest.words);
  return isMeant && areAlike(nearest.value, value) ? nearest : undefined;
}

const TRADES =
  wordSet(`plumbing gas electrical building carpentry painting tiling roofing waterproofing demolition asbestos pest
  security solar tax real motor glazing fencing concreting landscaping refrigeration`);

/** A number is nobody else's, so it is right unless the words name another one more, or another trade. */
function isNumberOf(words: ReadonlySet<string>, fact: Statement, other?: Statement): boolean {
  if (areApart(words.intersection(TRADES), fact.words.intersection(TRADES))) return false;
  if (!other || inCommon(words, fact) >= inCommon(words, other)) return true;
  // "For anything but storm damage" names the storm line, and says more.
  if (!other.isOfPlace) return !words.isSubsetOf(other.words);
  // A main number is right for every branch, and that of one also where another is named besides.
  return !fact.isOfPlace || fact.words.isSubsetOf(words);
}

/** What makers give a warranty on. */
const GOODS =
  wordSet(`appliance battery boiler compressor cylinder device equipment fan fitting fixture heater inverter maker
  manufacturer material membrane motor panel part product pump shingle system tank tap tapware tile unit valve`);

/** Many things are under warranty for as long, so it has to be the one on that or, where none is named, on the work. */
function isTermOf(words: ReadonlySet<string>, fact: Statement, other?: Statement): boolean {
  if (!words.intersection(GOODS).isSubsetOf(fact.words)) return false;
  const lead = inCommon(words, fact) - inCommon(words, other);
  if (lead !== 0) return lead > 0;
  // Bare words mean the only one that there is, unless that is on what others make.
  if (!other && words.size === 0 && fact.words.isDisjointFrom(GOODS)) return true;
  // "Parts and labour" is on all work, and "structural" is nearer to itself than to "non-structural".
  return (
    fact.words.size === 0 ||
    fact.words.has('work') ||
    (fact.words.isSubsetOf(words) && !other?.words.isSubsetOf(words))
  );
}

/**
 * Finds the saved number whose place a new one has taken: it stands on the pages no more, and the new one has the words around
 * it, or no other has gone.
 */
function judgeSuccessors({ said, stood, replaced }: PageClaims<NumberClaim>) {
  const gone = Map.groupBy(without(stood, said), digitsOf);
  const added = without(said, stood);
  const byPlace = new Map(added.toReversed().map((claim) => [wordsAround(claim), claim]));
  const isReplaced = ({ value }: NumberClaim) => replaced.some((each) => isSame(each.value, value));
  const oldByNew = new Map<string, string>();
  for (const copies of gone.values()) {
    const old = copies[0]!;
    const inItsPlace = copies.map((copy) => byPlace.get(wordsAround(copy))).find(Boolean);
    const successor = inItsPlace ?? (gone.size === 1 && isReplaced(old) ? added[0] : undefined);
    if (successor) oldByNew.getOrInsert(digitsOf(successor), old.value);
  }
  return (claim: NumberClaim, statements: readonly Statement[]): Judgement | undefined => {
    const old = oldByNew.get(digitsOf(claim));
    const fact = old && statements.find(({ value }) => isSame(value, old));
    return fact ? contradictedBy(fact) : undefined;
  };
}

function without(claims: readonly NumberClaim[], others: readonly NumberClaim[]): NumberClaim[] {
  const alike = Map.groupBy(others, digitsOf);
  return claims.filter(
    (claim) => !alike.get(digitsOf(claim))?.some(({ value }) => isSame(value, claim.value)),
  );
}

/** What `isSame` leaves alone. Pages can list thousands of numbers, too many to hold each against all others. */
function digitsOf({ value }: NumberClaim): string {
  return value.replaceAll(/^0[2378](?=\d{8}$)|[A-Z]+/g, '');
}

function wordsAround({ text, extracted }: NumberClaim): string {
  return text.replace(extracted, '');
}

/** A licence is often written without the letters that it begins or ends with, and a landline without its area. */
export function isSame(one: string, other: string): boolean {
  const [long, short] = one.length > other.length ? [one, other] : [other, one];
  return /^(?:[A-Z]*|0[2378])$/.test(long.replace(short, ''));
}

/** What a phone number begins with, unless it lacks the area. */
const PHONE_SORT = /^(?:0\d|1[38])(?=(?:\d{4}){1,2}$)/;

/** Numbers of two sorts say nothing against each other: a mobile phone, and one on a desk. */
function areAlike(one: string, other: string): boolean {
  const [its = '', others = ''] = [one, other].map((value) => PHONE_SORT.exec(value)?.[0]);
  return its === others || /^0[2378]$/.test(its + others);
}
