import type { FactValues } from '../../facts-for-claims.ts';
import { type Auditor, backedBy, contradictedBy, doubted, type Judgement } from './auditor.ts';
import type { ClaimKind } from './claim-kinds.ts';
import { factTexts } from './fact-texts.ts';
import { withoutMarks } from './fact-to-save.ts';
import { plainPage } from './page.ts';
import { type Naming, type Phrase, phrasesOf } from './phrases.ts';
import { speaksOfPlace } from './suburb-names.ts';
import { tellingWords, WHICH, wordSet } from './words.ts';

/** A phone number, licence, ABN or warranty on a page. */
export interface Claim extends Phrase {
  /** Its label with its own part of a sentence. */
  text: string;
  /** What that speaks of. */
  words: ReadonlySet<string>;
  /** The same without the label. */
  ownWords: ReadonlySet<string>;
  /** The values of those that stand near it. */
  beside: ReadonlySet<string>;
}

/** What a fact says, and of what. */
interface Statement {
  factKey: string;
  value: string;
  text: string;
  /** Its key and what stands around its value, as they are written. */
  about: string;
  words: ReadonlySet<string>;
}

export function numberAuditor(kind: ClaimKind): Auditor<Claim, Statement> {
  return {
    category: kind.category,
    factKeys: kind.factKeys,
    savedIn: (facts) => statementsOf(kind, facts),
    claimsIn: (page) => claimsIn(kind, page),
    judge: (claim, statements) => judgeNumber(kind, claim, statements),
    wordings({ extracted, text, ownWords }) {
      // A branch's number would be that of all, and a plumber's licence that of every trade.
      const saysMore =
        kind.category === 'phone'
          ? speaksOfPlace(text)
          : kind.category === 'licence' && !ownWords.isDisjointFrom(TRADES);
      return [saysMore ? text : extracted, text].map(withoutMarks);
    },
    subject: ({ text, extracted }) => text.replace(extracted, ''),
    mayBeReworded: (gone, { words }) =>
      // Who answers the phone tells nothing of the number.
      kind.category === 'phone' ||
      gone.words.size === 0 ||
      words.size === 0 ||
      !gone.words.isDisjointFrom(words),
  };
}

const DENIED = /\b(?:not|never|without)\b|\bno\b(?![\s.:#]*$)|n['’]t\b|\bwas$/i;
const NO_WARRANTY = /\bno\b/i;

/** What the facts say that claims of a kind can be held against. */
function statementsOf(kind: ClaimKind, facts: FactValues): Statement[] {
  return factTexts(facts).flatMap((fact) =>
    phrasesOf(plainPage(fact.text), kind.stated(fact), namingOf(kind))
      // "No lifetime warranties" states none, but "Licence No. 48213" does.
      .filter(
        ({ before }) => !DENIED.test(before) && !(kind.category === 'warranty' && NO_WARRANTY.test(before)),
      )
      .map(({ value, extracted, before, behind }) => {
        const about = `${fact.key} ${fact.label} ${before} ${extracted} ${behind}`;
        return { factKey: fact.factKey, value, text: fact.text, about, words: wordsFor(kind, about) };
      }),
  );
}

/** With nothing but these, a number stands alone. */
const OF_A_FIELD = /\b(?:href|is|label|number|phone|tel|telephone|text|value)\b/gi;

function claimsIn(kind: ClaimKind, page: Parameters<typeof phrasesOf>[0]): Claim[] {
  const found = kind.find(page.text);
  return phrasesOf(page, found, namingOf(kind)).map((phrase, at) => {
    const { before, behind, labels, extracted } = phrase;
    const own = `${before} ${extracted} ${behind}`;
    // "Warranty on gutters: 5 years" says what it is for.
    const isNamed = wordsFor(kind, extracted).size > 0;
    // Under "Menu", "Call 9335 1234" is the main number, unless that is the place of a branch.
    const isAlone =
      kind.category !== 'phone' || !/[a-z]{2}/i.test(`${before}${behind}`.replaceAll(OF_A_FIELD, ''));
    const label = (!isNamed && labels.find((each) => isAlone || speaksOfPlace(each))) || '';
    return {
      ...phrase,
      text: label ? `${label}: ${own}` : own,
      words: wordsFor(kind, `${label} ${own}`),
      ownWords: wordsFor(kind, own),
      beside: new Set(
        found
          .slice(Math.max(at - 3, 0), at + 4)
          .filter(({ start }) => Math.abs(start - phrase.start) < 200)
          .map(({ value }) => value),
      ),
    };
  });
}

function namingOf(kind: ClaimKind): Naming {
  const speaks = (text: string) => wordsFor(kind, text).size > 0;
  return { speaks, canName: speaks, refersBack: false };
}

function wordsFor({ common }: ClaimKind, text: string): ReadonlySet<string> {
  return tellingWords(text, common).difference(WHICH);
}

/**
 * Whether the facts back a claim or contradict it. Either doubt holds the work up. But a contradiction says that the text
 * is wrong, so it takes words that speak of what the fact speaks of, and of nothing besides.
 */
function judgeNumber(kind: ClaimKind, claim: Claim, statements: readonly Statement[]): Judgement {
  const { category } = kind;
  const named = namedBy(claim.words, statements);
  const backing = backingOf(category, claim, statements, named);
  if (backing) return backedBy(backing.factKey);
  const contradicted = contradictionOf(category, claim, statements, named);
  if (contradicted) return contradictedBy(contradicted);
  const other = category !== 'warranty' && statements.find(({ value }) => value === claim.value);
  return doubted(
    other
      ? `The number is that of the verified fact “${other.factKey}”, and stands for something else here.`
      : '',
  );
}

/** The statements that some words are about, those with most of them in common. */
function namedBy(said: ReadonlySet<string>, statements: readonly Statement[]): readonly Statement[] {
  const inCommon = ({ words }: Statement) => words.intersection(said).size;
  const most = Math.max(...statements.map(inCommon));
  return most > 0 ? statements.filter((each) => inCommon(each) === most) : [];
}

function backingOf(
  category: ClaimKind['category'],
  claim: Claim,
  statements: readonly Statement[],
  named: readonly Statement[],
): Statement | undefined {
  const says = ({ value }: Statement) => isSame(category, value, claim.value);
  const same = statements.filter(says);
  if (category === 'abn' || same.length === 0) return same[0];
  if (category === 'warranty') return warrantyFor(claim, same, named);
  // The letters of "EC 10234" say nothing of what it is called here.
  const letters = wordSet(claim.value.replace(/\d.*/, ''));
  const words = claim.words.difference(letters);
  const about = namedBy(words, statements);
  // A main number is right for every branch, and that of one also where another is named besides.
  const isOther = about.every(isOfBranch)
    ? same.every((each) => isOfBranch(each) && !each.words.isSubsetOf(words))
    : speaksOnlyOf(words, about);
  // The number of one licence under the name of another backs nothing, nor does the office's for after hours.
  const isSwapped = about.length > 0 && !about.some(says) && isOther;
  // One number can be that of several trades.
  return isSwapped ? undefined : same.find((each) => !isOfAnotherTrade(claim, each));
}

/** Of the warranties for as long, the one that is on the same thing. */
function warrantyFor(
  { words, ownWords }: Claim,
  same: readonly Statement[],
  named: readonly Statement[],
): Statement | undefined {
  if (!words.isDisjointFrom(GOODS)) {
    const backing = named.filter((each) => same.includes(each) && !each.words.isDisjointFrom(GOODS));
    // "5 years on panels and inverters" takes both.
    const covered = new Set(backing.flatMap((each) => [...each.words]));
    return words.intersection(GOODS.union(ALL_IT_DOES)).isSubsetOf(covered) ? backing[0] : undefined;
  }
  if (named.length > 0) return named.every((each) => same.includes(each)) ? named[0] : undefined;
  // Without a word of what it is on, it is the warranty on the work.
  if (!ownWords.isSubsetOf(OWN_WORK)) return undefined;
  return same.find((each) => each.words.size === 0 || !each.words.isDisjointFrom(ALL_IT_DOES));
}

function contradictionOf(
  category: ClaimKind['category'],
  claim: Claim,
  statements: readonly Statement[],
  named: readonly Statement[],
): Statement | undefined {
  const says = ({ value }: Statement) => isSame(category, value, claim.value);
  if ((category === 'warranty' ? named : statements).some(says)) return undefined;
  if (named.length > 0) return speaksOnlyOf(claim.words, named) ? named[0] : undefined;
  // Bare words mean the one that the business has, unless the right one stands beside it: then it has a second.
  const [only, another] = statements.filter((each) => each.words.size === 0);
  if (!only || !claim.words.isSubsetOf(category === 'warranty' ? ALL_IT_DOES : new Set())) return undefined;
  return another || !areAlike(category, only.value, claim.value) || claim.beside.has(only.value)
    ? undefined
    : only;
}

function isOfBranch({ about }: Statement): boolean {
  return speaksOfPlace(about);
}

function speaksOnlyOf(words: ReadonlySet<string>, named: readonly Statement[]): boolean {
  return words.isSubsetOf(new Set(named.flatMap((each) => [...each.words])));
}

const TRADES =
  wordSet(`plumbing gas electrical building carpentry painting tiling roofing waterproofing demolition asbestos pest
  security solar tax real motor glazing fencing concreting landscaping refrigeration`);

/** "Electrical licence 48213", where that is the plumbing licence. */
function isOfAnotherTrade({ before, extracted }: Claim, { words }: Statement): boolean {
  const [nearest] = `${before} `.match(/(?:[a-z'’]+[\s-]+){0,3}$/i)!;
  const trade = wordSet(`${nearest} ${extracted}`).intersection(TRADES);
  return trade.size > 0 && !words.isDisjointFrom(TRADES) && trade.isDisjointFrom(words);
}

/** A licence is often written without the letters that it begins or ends with, and a landline without its area. */
function isSame(category: ClaimKind['category'], stated: string, claimed: string): boolean {
  if (stated === claimed) return true;
  if (category === 'phone') return isLocalOf(stated, claimed) || isLocalOf(claimed, stated);
  const bare = (value: string) => value.replaceAll(/\D/g, '');
  return (
    category === 'licence' &&
    bare(stated) === bare(claimed) &&
    (stated.includes(claimed) || claimed.includes(stated))
  );
}

const WITHOUT_AREA = /^\d{8}$/;
export const LANDLINE = /^0[2378]\d{8}$/;

function isLocalOf(local: string, whole: string): boolean {
  return WITHOUT_AREA.test(local) && LANDLINE.test(whole) && whole.endsWith(local);
}

/** Numbers of two sorts say nothing against each other: a mobile phone, and one on a desk. */
function areAlike(category: ClaimKind['category'], stated: string, claimed: string): boolean {
  if (category === 'licence') return stated.replace(/\d.*/, '') === claimed.replace(/\d.*/, '');
  if (category !== 'phone' || stated.slice(0, 2) === claimed.slice(0, 2)) return true;
  const [one, other] = [stated, claimed].toSorted((a, b) => a.length - b.length);
  return WITHOUT_AREA.test(one!) && (LANDLINE.test(other!) || WITHOUT_AREA.test(other!));
}

const ALL_IT_DOES = wordSet('work');
/** What makers give a warranty on. */
const GOODS =
  wordSet(`appliance battery boiler brand component compressor cylinder device equipment fan fitting fixture
  gear heater inverter maker manufacturer material membrane motor panel part product pump shingle spare system
  tank tap tapware tile unit valve ware`);
/** What a business speaks of when it means all that it does. */
const OWN_WORK =
  wordSet(`work install repair service project replacement maintenance plumbing drain blocked drainage gas
  electrical roofing gutter tiling painting building carpentry landscaping cleaning renovation renovate bathroom
  kitchen flooring fencing decking paving concreting restoration hot water leak emergency residential commercial
  domestic home house complete carry offer back over perth sydney melbourne brisbane adelaide canberra hobart
  darwin`);
