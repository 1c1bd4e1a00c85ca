import type { ClaimAudit } from '#shared/daemon-registry/outputs/work-orders.ts';
import type { FactValues } from '../../facts-for-claims.ts';
import type { ClaimKind } from './claim-kinds.ts';
import { factTexts } from './fact-texts.ts';
import { plainLines } from './lined-text.ts';
import type { Kind } from './names-around.ts';
import { ASIDE, type Phrase, phrasesOf, type Said } from './phrases.ts';
import { speaksOfPlace } from './suburb-names.ts';
import { CASES, NUMBERS, namingWords, OCCASIONS, tellingWords, UNITS, wordSet } from './wording.ts';

export type Judgement = Pick<ClaimAudit['findings'][number], 'status' | 'matchedFactKey' | 'detail'>;

export interface Claim extends Said, Phrase {
  /** The values of the claims of its kind that stand near it. */
  beside: ReadonlySet<string>;
}

/** What a fact says, and of what. */
export interface Statement {
  factKey: string;
  value: string;
  text: string;
  /** What it is called: by its key or, under a key such as "prices", by the words around its value. */
  name: ReadonlySet<string>;
  /** The numbers in its name, such as the minutes of a massage. */
  sizes: ReadonlySet<string>;
  /** Its key and what stands around its value, as they are written. */
  about: string;
  /** What its amount is, if it is no price. */
  otherThanPrice: string;
  /** Its number may be no price: it backs a claim, and contradicts none. */
  isGuess: boolean;
  /** It is called by its own words, without the topic that its key names. */
  isPart: boolean;
  /** Its own words, from its key and around its value. */
  words: ReadonlySet<string>;
}

/** What a list of prices is called tells nothing of each: {"services": [{"name": "Call-out", "price": 89}]}. */
const LIST =
  /^(?:services|products|packages|treatments|menu|items|service (?=(?:prices|fees|rates|costs|charges)\b))\b|(?<=^(?:prices|callout fee) )\d+\b/;

/** What the facts say that claims of a kind can be held against. */
export function statementsOf(kind: ClaimKind, facts: FactValues): Statement[] {
  return factTexts(facts).flatMap((fact) => {
    const sure = kind.stated(fact);
    const isGuess = sure.length === 0;
    const stated = isGuess ? (kind.guessed?.(fact) ?? []) : sure;
    const named = `${fact.key} ${fact.label}`;
    const called = kind.category === 'price' ? named.replace(LIST, '') : named;
    const inKey = tellingWords(called, kind.common);
    const phrases = phrasesOf(plainLines(fact.text), stated, kind);
    const ownWords = phrases.map(({ before, behind }) => tellingWords(`${before} ${behind}`, kind.common));
    const amounts = stated.map(({ value }) => Number.parseFloat(value));
    const ofLowest = ownWords[amounts.indexOf(Math.min(...amounts))] ?? NOTHING;
    return stated.flatMap(({ value }, at) => {
      const { before, behind, words } = phrases[at]!;
      // "No lifetime warranties" states none, but "Licence No. 48213" does.
      const isNumber = kind.category !== 'warranty' && kind.category !== 'price';
      if (DENIED.test(isNumber ? before.replace(/\bno[\s.:#]*$/i, '') : before)) return [];
      const inPhrase = `${before} ${behind}`;
      const about = `${called} ${inPhrase}`;
      const other = otherThanPrice({ before, behind });
      // "Discount" says no more than the "off" in "$50 off your first service".
      const keyWords = other ? inKey.difference(OFFERS) : inKey;
      const statement = {
        factKey: fact.factKey,
        value,
        text: fact.text,
        sizes: sizesIn(keyWords.size > 0 ? called : inPhrase),
        about,
        otherThanPrice: other,
        isGuess,
        isPart: false,
        name: keyWords.size > 0 ? keyWords : words.size > 0 ? words : namingWords(called, kind.common),
        words: keyWords.union(words),
      };
      // Of {"catering": "Canapés $22, grazing table $28"}, a page says "Grazing table $28". And "Adults $32, seniors $26"
      // has no senior adults.
      const own = ownWords[at]!;
      const isPart =
        kind.category === 'price' &&
        stated.length > 1 &&
        !own.isSubsetOf(keyWords.size > 0 ? ANY_WORK.union(CASES) : ANY_WORK);
      if (isPart) return [statement, { ...statement, isPart, name: own, sizes: sizesIn(inPhrase) }];
      // Of "$89, nights and weekends $180", only the lowest goes without a word of its own.
      const cases = own.intersection(CASES).difference(ofLowest);
      if (cases.size === 0) return statement;
      return [...cases].map((word) => ({ ...statement, name: statement.name.union(new Set([word])) }));
    });
  });
}

const OFFERS = wordSet('deal discount promo promotion saving special welcome');
const DENIED = /\b(?:no|not|never|without)\b|n['’]t\b|\bwas$/i;

/**
 * Whether the facts back a claim or contradict it. Either doubt holds the work up. But a contradiction says that the text
 * is wrong, so it takes words that speak of what the fact speaks of, and of nothing besides.
 */
export function judgeClaim(
  { category, common }: ClaimKind,
  claim: Claim,
  statements: readonly Statement[],
): Judgement {
  const named = namedBy(category, claim, statements);
  const backing = backingOf({ category, common }, claim, statements, named);
  if (backing) {
    return { status: 'verified', matchedFactKey: backing.factKey, detail: 'It matches the verified fact.' };
  }
  const wholes = named.filter(({ isPart }) => !isPart);
  const contradicted = contradictedBy(category, claim, statements, wholes);
  if (contradicted) {
    const detail = `The verified fact says “${contradicted.text.slice(0, 200)}”.`;
    return { status: 'mismatch', matchedFactKey: contradicted.factKey, detail };
  }
  const isNumber = category === 'phone' || category === 'licence';
  const other = isNumber && statements.find(({ value }) => value === claim.value);
  const alike = category === 'price' && sameAmount(claim, statements);
  const detail = other
    ? `The number is that of the verified fact “${other.factKey}”, and stands for something else here.`
    : alike
      ? `The number is that of the verified fact “${alike.factKey}”, which may speak of something else.`
      : '';
  return { status: 'unverified', matchedFactKey: null, detail };
}

/** Of several, the one that shares most words with the claim. */
function sameAmount({ value, words }: Claim, statements: readonly Statement[]): Statement | undefined {
  return statements
    .filter((each) => each.value === value)
    .toSorted((a, b) => b.words.intersection(words).size - a.words.intersection(words).size)[0];
}

/** The statements that the claim's words are about, those with most of them in common. */
function namedBy(
  category: ClaimKind['category'],
  claim: Claim,
  statements: readonly Statement[],
): readonly Statement[] {
  const said = category === 'licence' ? claim.ownWords : claim.words;
  const inCommon = ({ words }: Statement) => words.intersection(said).size;
  const named =
    category === 'price' ? pricesOf(claim, statements) : statements.filter((each) => inCommon(each) > 0);
  const most = Math.max(...named.map(inCommon));
  return named.filter((each) => inCommon(each) === most);
}

/** A business has many prices, so one is only named by the whole of its name, with the sizes in it. */
function pricesOf(
  { words, wordsBefore, before, behind }: Claim,
  statements: readonly Statement[],
): readonly Statement[] {
  const sizes = sizesIn(`${before} ${behind}`);
  const ofSize = statements.filter(({ name, sizes: own }) => name.size > 0 && own.isSubsetOf(sizes));
  const named = ofSize.filter((each) => hasName(words, each));
  if (named.length > 0 || words.size === 0) return named;
  return ofSize.filter(({ name }) => words.isSubsetOf(name) && name.isSubsetOf(words.union(wordsBefore)));
}

function backingOf(
  { category, common }: Kind,
  claim: Claim,
  statements: readonly Statement[],
  named: readonly Statement[],
): Statement | undefined {
  const says = ({ value }: Statement) => isSame(category, value, claim.value);
  switch (category) {
    case 'abn':
      return statements.find(says);
    case 'phone':
    case 'licence': {
      const own = statements.find(says);
      // The number of one licence under the name of another backs nothing, nor does the office's for after hours.
      const isNamed = category === 'phone' || (own && own.words.size > 0);
      // The letters of "EC 10234" say nothing of what it is called here.
      const letters = wordSet(claim.value.replace(/\d.*/, ''));
      const [ownWords, words] = [claim.ownWords.difference(letters), claim.words.difference(letters)];
      const called = { ...claim, ownWords, words };
      const about = namedBy(category, called, statements);
      // A main number is right for every branch, and that of one also where another is named besides.
      const isOther = about.every(isOfBranch)
        ? statements.filter(says).every((each) => isOfBranch(each) && !each.words.isSubsetOf(words))
        : speaksOnlyOf(called, about);
      const isSwapped = isNamed && about.length > 0 && !about.some(says) && isOther;
      return isSwapped || (own && isOfAnotherTrade(claim, own)) ? undefined : own;
    }
    case 'warranty': {
      const { words } = claim;
      if (!words.isDisjointFrom(GOODS)) {
        const backing = named.filter((each) => says(each) && !each.words.isDisjointFrom(GOODS));
        // "5 years on panels and inverters" takes both.
        const covered = new Set(backing.flatMap((each) => [...each.words]));
        return words.intersection(GOODS.union(ALL_IT_DOES)).isSubsetOf(covered) ? backing[0] : undefined;
      }
      if (named.length > 0) return named.every(says) ? named[0] : undefined;
      // Without a word of what it is on, it is the warranty on the work.
      return claim.ownWords.isSubsetOf(OWN_WORK)
        ? statements.find(
            (each) => says(each) && (each.words.size === 0 || !each.words.isDisjointFrom(ALL_IT_DOES)),
          )
        : undefined;
    }
    case 'price': {
      const { told, nearest } = toldOf(claim, common);
      const same = named.filter((each) => isSamePrice(claim, each));
      if (same.length > 0 && !same.some(says)) return undefined;
      const others = statements.filter(
        (each) => !says(each) && each.name.size > 0 && each.name.isSubsetOf(told),
      );
      // "Cut and blow-dry $55" names two prices, and so does the head of a table: nobody can say whose it is.
      return named.find(
        (each) =>
          says(each) &&
          !nearest.isDisjointFrom(each.name) &&
          others.every(({ name }) => name.isSubsetOf(each.words)) &&
          // "Clean $130" says nothing of a barbecue's.
          ((!each.isPart && !each.name.isSubsetOf(ANY_WORK)) ||
            told.isSubsetOf(each.words.union(ANY_WORK).union(MORE_OF_IT))) &&
          !isOfAnother(claim, each),
      );
    }
  }
}

function isOfBranch({ about }: Statement): boolean {
  return speaksOfPlace(about);
}

function contradictedBy(
  category: ClaimKind['category'],
  claim: Claim,
  statements: readonly Statement[],
  named: readonly Statement[],
): Statement | undefined {
  const says = ({ value }: Statement) => isSame(category, value, claim.value);
  if (claim.isGuess || OF_OTHERS.test(claim.text)) return undefined;
  if (category === 'price') {
    const same = named.filter((each) => isSamePrice(claim, each));
    return named.some(({ isGuess }) => isGuess) || same.some(says) ? undefined : same[0];
  }
  if ((category === 'licence' || category === 'phone' ? statements : named).some(says)) return undefined;
  if (named.length > 0) return speaksOnlyOf(claim, named) ? named[0] : undefined;
  // Bare words mean the one that the business has, unless the right one stands beside it: then it has a second.
  const [only, another] = statements.filter((each) => each.words.size === 0);
  const isBare = claim.words.isSubsetOf(category === 'warranty' ? ALL_IT_DOES : NOTHING);
  if (!only || !isBare) return undefined;
  if (category === 'abn') return /\bA\.?B\.?N\b/i.test(claim.text) ? only : undefined;
  return another || !areAlike(category, only.value, claim.value) || claim.beside.has(only.value)
    ? undefined
    : only;
}

/** "Some charge a call-out fee of $200" may well be true. */
const OF_OTHERS = /\b(?:average|elsewhere|many|most|normal|others?|some|their|them|they|typical|usual)\b/i;

/** "Power points" are also powerpoints. */
function hasName(words: ReadonlySet<string>, { name }: Statement): boolean {
  const joined = [...name].join('');
  return name.isSubsetOf(words) || (joined.length > 7 && [...words].join('').includes(joined));
}

function speaksOnlyOf({ words }: Pick<Claim, 'words'>, named: readonly Statement[]): boolean {
  return words.isSubsetOf(new Set(named.flatMap((each) => [...each.words])));
}

/** Whether a price is of the very thing of the fact. One lesson and ten, or the first and the next, have their own. */
function isSamePrice(claim: Claim, fact: Statement): boolean {
  const rest = `${claim.before} ${claim.behind}`;
  return (
    otherThanPrice(claim) === fact.otherThanPrice &&
    hasName(claim.words, fact) &&
    speaksOnlyOf({ words: claim.words.difference(UNITS) }, [fact]) &&
    sizesIn(rest).isSubsetOf(sizesIn(fact.about)) &&
    whichIn(rest).symmetricDifference(whichIn(fact.about)).size === 0 &&
    // With and without tax, one price has two amounts.
    !/\bGST\b/i.test(rest)
  );
}

/** Also the kilowatts in "13kW", the cubic metres in "4m3", and what goes by a letter with a number, such as "A4". */
const NUMBER = new RegExp(
  `\\b(?:[a-z]?\\d+(?:\\.\\d+)?(?=[a-z]{0,4}[23]?\\b)|(?:${NUMBERS.slice(1).join('|')})\\b)`,
  'gi',
);

function sizesIn(text: string): ReadonlySet<string> {
  return new Set(text.match(NUMBER)?.map(sizeOf));
}

function sizeOf(number: string): string {
  const at = NUMBERS.indexOf(number.toLowerCase());
  return at === -1 ? number.toLowerCase() : String(at);
}

/** Small words that nothing is told by, except which of several is meant. */
export function whichIn(text: string): ReadonlySet<string> {
  return new Set(
    text
      .toLowerCase()
      .match(
        /\b(?:basic|double|existing|family|first|full|half|high|local|low|new|quick|single|standard|(?<!on )top)\b/g,
      ),
  );
}

const TRADES =
  wordSet(`plumbing gas electrical building carpentry painting tiling roofing waterproofing demolition asbestos pest
  security solar tax real motor glazing fencing concreting landscaping`);

/** What a claim can name besides. In facts, a refrigeration licence is also one for air conditioning. */
const CLAIMED_TRADES = TRADES.union(wordSet('refrigeration'));

/** "Electrical licence 48213", where that is the plumbing licence. */
function isOfAnotherTrade({ before, extracted }: Claim, { words }: Statement): boolean {
  const [nearest] = `${before} `.match(/(?:[a-z'’]+[\s-]+){0,3}$/i)!;
  // A locksmith has a security licence.
  const called = `${nearest} ${extracted}`.replaceAll(/\blocksmiths?\b/gi, 'security');
  const trade = tellingWords(called, NOTHING).intersection(CLAIMED_TRADES);
  return trade.size > 0 && !words.isDisjointFrom(TRADES) && trade.isDisjointFrom(words);
}

/** A licence is often written without the letters that it begins or ends with, and a landline without its area. */
function isSame(category: ClaimKind['category'], stated: string, claimed: string): boolean {
  // Who paints bedrooms for "$450 to $650" paints them from $450.
  if (category === 'price') return claimed.split('-').every((end) => stated.split('-').includes(end));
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

/** What stands right before or behind an amount that is no price. */
const BEFORE_OTHERS =
  /\b(?:no|not|never|without|sav(?:e|es|ing)|was|than|over|under|above|below|spend|worth)(?: up to| of)?$|n['’]t .{0,40}$/i;
const BEHIND_OTHERS = /^(?:off|discount|deposit|credit|refund|cash ?back|extra|less|more|savings?)\b/i;

/** What else than a price an amount is: "off" in "$50 off", "under" in "under $200". */
function otherThanPrice({ before, behind }: Pick<Claim, 'before' | 'behind'>): string {
  const [word = ''] = BEFORE_OTHERS.exec(before) ?? BEHIND_OTHERS.exec(behind) ?? [];
  return word.toLowerCase().replace(/^sav.*/, 'save');
}

/** Whether an amount is none that the business takes for this, or what it takes in another case than the fact's. */
function isOfAnother(claim: Claim, fact: Statement): boolean {
  const { text, before, behind } = claim;
  const isNoPrice =
    otherThanPrice(claim) !== fact.otherThanPrice || (/\bwaive/i.test(text) && !/\bwaive/i.test(fact.text));
  const [which, ofFact] = [whichIn(`${before} ${behind}`), whichIn(fact.about)];
  const isAnother = which.size > 0 && ofFact.size > 0 && which.isDisjointFrom(ofFact);
  return (
    isNoPrice ||
    isAnother ||
    isOfSeveral(`${before} ${behind}`, fact) ||
    !tellingWords(before, NOTHING).intersection(CASES).isSubsetOf(fact.words) ||
    !tellingWords(behind.split(':')[0]!, NOTHING).intersection(OCCASIONS).isSubsetOf(fact.words)
  );
}

/** "Ten lessons for $70", where that is the price of one, or "10kW" where it is that of 6.6kW. */
function isOfSeveral(text: string, { words, about }: Statement): boolean {
  const counts = countsIn(about);
  return [...countsIn(text)].some(
    ([thing, count]) => count !== (counts.get(thing) ?? (words.has(thing) ? '1' : count)),
  );
}

/** How many of what: two bedrooms, 6.6 kW. */
function countsIn(text: string): ReadonlyMap<string, string> {
  const counted = new RegExp(`(${NUMBER.source})[\\s-]*([a-z]+)`, 'gi');
  return new Map(
    [...text.matchAll(counted)].flatMap(([, count, thing]) =>
      [...wordSet(thing!)].map((word) => [word, sizeOf(count!)] as const),
    ),
  );
}

/** These tell more of what stands before them: "Hot water, supplied and installed, from $1,850". */
const MORE_OF_IT = wordSet(
  'supplied installed fitted delivered done minutes monday tuesday wednesday thursday friday weekday',
);

/**
 * What a price is for, and what of it stands nearest: in "Taps fixed for $89, no call-out fee" the taps alone, and in
 * "Book a call-out, taps from $89" they are nearest.
 */
function toldOf({ text, before, behind }: Claim, common: ReadonlySet<string>) {
  const subject = tellingWords(before, common);
  const isSubject = (found: ReadonlySet<string>) => !found.isSubsetOf(MORE_OF_IT.union(CASES));
  const first = (parts: string[]) => parts.map((part) => tellingWords(part, common)).find(isSubject);
  if (subject.size > 0) {
    const further = tellingWords(behind.split(ASIDE)[0]!, common);
    const last = first(before.split(/[,:]|\s-\s/).reverse()) ?? subject;
    return { told: subject.union(further.difference(UNITS)), nearest: last.union(further) };
  }
  const told = namingWords(text, common);
  return { told, nearest: first(behind.split(ASIDE)) ?? told };
}

const NOTHING: ReadonlySet<string> = new Set();
const ALL_IT_DOES = wordSet('work');
/** What is done to many things, each at its own price. */
export const ANY_WORK = wordSet(
  `work service clean repair replacement installation inspection treatment maintenance visit check fix fitting removal`,
);
/** What makers give a warranty on. */
const GOODS =
  wordSet(`appliance battery boiler brand component compressor cylinder device equipment fan fitting fixture fixtures
  gear heater inverter maker manufacturer material membrane motor panel part product pump shingle spare system tank tap tapware
  tile unit valve ware`);
/** What a business speaks of when it means all that it does. */
const OWN_WORK =
  wordSet(`work install repair service project replacement maintenance plumbing drain blocked drainage gas
  electrical roofing roof gutter tiling painting building carpentry landscaping cleaning renovation renovate bathroom kitchen
  flooring fencing decking paving concreting restoration hot water leak emergency residential commercial domestic home house
  complete completed carry carried offer back over perth sydney melbourne brisbane adelaide canberra hobart darwin`);
