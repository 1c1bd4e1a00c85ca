import type { FactValues } from '../../facts-for-claims.ts';
import { amountsGuessedIn, amountsIn, amountsOn } from './amounts.ts';
import { factTexts } from './fact-texts.ts';
import { type Page, plainPage } from './page.ts';
import { type Naming, type Phrase, phrasesOf } from './phrases.ts';
import {
  FIELD,
  isOfTheState,
  isSentence,
  REMARK,
  speaksOfPrices,
  tellingIn,
  timeIn,
  withoutWhere,
  wordsIn,
} from './price-words.ts';
import type { Said } from './said.ts';
import { type Sizes, sizesIn } from './sizes.ts';

/** What a page or a fact says of one of its prices. Both are read alike, so that one can be held against the other. */
export interface Price {
  value: string;
  /** What it is called, by the words beside it and by what names it where it stands alone. */
  words: ReadonlySet<string>;
  /** Those that stand nearest. Others only tell more. */
  name: ReadonlySet<string>;
  sizes: Sizes;
  /** What else than a price the amount is: "off" in "$50 off". */
  sort: string;
  /** It comes on top of another price. */
  isExtra: boolean;
}

export interface PagePrice extends Price, Phrase {
  /** What names it where it stands alone. */
  label: string;
  /** Somebody tells it in own words, and doesn't only put a price behind a name. */
  isTold: boolean;
  /** All amounts of its sentence. */
  amounts: ReadonlySet<string>;
  /** Its amount stands elsewhere on the page too, under another name. */
  isAgain: boolean;
  /** Its words that tell one service from another. */
  telling: ReadonlySet<string>;
  /** Those that few lines of the page have: what others have tells what the page is about. */
  rare: ReadonlySet<string>;
}

export interface SavedPrice extends Price {
  factKey: string;
  /** All that the fact says, and all amounts in it. */
  text: string;
  amounts: ReadonlySet<string>;
  /** Its number may be no price: it backs a claim, and contradicts none. */
  isGuess: boolean;
}

const NAMING: Naming = {
  refersBack: true,
  speaks: (text) => tellingIn(text.replace(REMARK, '')).size > 0,
  canName: (text) =>
    !IDENTIFIER.test(text) &&
    (wordsIn(withoutWhere(text)).size > 0 || sizesIn(text).size > 0 || timeIn(text) !== undefined),
};

/** In data, these fields tell a program which is which. */
const IDENTIFIER = /^["']?(?:id|key|icon|image|slug|src|alt|type|url|href)["']?\s?[:=]/i;

/** How an amount that is no price is told from one. */
const SORTS = {
  off: /\b(?:sav(?:e|es|ing)|discount(?: of)?|less|minus)(?: up to)? \$|\$ (?:off(?![ -](?:peak|season))|discount|less|cheaper|credit|refund|cash ?back|savings?)\b/i,
  limit: /\b(?:under|below|over|above|more than) \$/i,
  not: /(?:\b(?:no|not|never|without|was|worth|waive[ds]?(?: the| our)?)(?: of)?|n['’]t (?:charge|cost|need|pay|spend)\b[^,]{0,20}) \$/i,
};

/** A further fact of prices is saved as "prices_2", which is no size. */
const FURTHER = /(?<=\bprices) \d+$/;

export function savedPrices(facts: FactValues): SavedPrice[] {
  return factTexts(facts).flatMap((fact) => {
    const { factKey, text } = fact;
    const sure = amountsIn(fact);
    const isGuess = sure.length === 0;
    const stated = isGuess ? amountsGuessedIn(fact) : sure;
    const amounts = new Set(stated.map(({ value }) => value));
    const label = `${fact.key.replace(FURTHER, '')} ${fact.label}`;
    const topic = wordsIn(label);
    return phrasesOf(plainPage(text), stated, NAMING)
      .map((phrase) => {
        // Of {"oven": "$60, if you book a clean"}, the key alone is the name.
        const name = stated.length === 1 && topic.size > 0 ? topic : topic.union(nameBeside(phrase));
        return { ...priceOf(phrase, label), name, factKey, text, amounts, isGuess };
      })
      .filter(({ sort }) => sort !== 'not');
  });
}

/** In so many lines a word tells what the page is about. */
const MANY_LINES = 3;

/**
 * The prices of a page. Of the lines that may name one, the first that facts know does, and else the likeliest. Where there is
 * none, the heading does.
 */
export function pricesOn(page: Page, saved: readonly SavedPrice[]): PagePrice[] {
  const naming = namingOn(page, saved);
  const phrases = phrasesOf(page, saidOnce(page.text), naming)
    .filter((phrase) => !isOfTheState(phrase))
    .map((phrase) =>
      isOwnName(phrase, saved) ? { ...phrase, labels: [], around: [], headings: [] } : phrase,
    );
  if (phrases.length === 0) return [];
  const wordsOfLines = page.lines.flatMap(({ text }) => [...wordsIn(text)]);
  const linesWith = Map.groupBy(wordsOfLines, (word) => word);
  const prices = phrases.map((phrase) => {
    const { before, behind, isNamed, labels, question, around } = phrase;
    const isTold = question !== '' || isSentence(`${before}$${behind}`);
    // An amount alone is named by its entry.
    const heading = isNamed || isTold ? headingOf(phrase, saved, naming) : '';
    const known = labels.find((label) => NAMING.speaks(label) && isOfFact(label, saved));
    const likeliest = labels.find(naming.canName) ?? (isNamed ? '' : heading);
    const label = (known ?? likeliest).replace(FIELD, '');
    // "Men" may stand below "Cut", and again below "Colour".
    return { ...phrase, ...priceOf(phrase, label), label, isTold, around: [...around, heading] };
  });
  /** What each amount is called, in all places. */
  const names = new Map<string, Set<string>>();
  for (const { value, words } of prices)
    names.getOrInsertComputed(value, () => new Set()).add([...words].sort().join(' '));
  let amounts = new Set<string>();
  return prices.map((price) => {
    const { value, isFurther, label, before, behind } = price;
    // Those of one sentence share a set.
    amounts = isFurther ? amounts.add(value) : new Set([value]);
    const telling = new Set([label, before, behind].flatMap((part) => [...tellingIn(part)]));
    const rare = new Set([...telling].filter((word) => (linesWith.get(word)?.length ?? 0) < MANY_LINES));
    return { ...price, amounts, isAgain: names.get(value)!.size > 1, telling, rare };
  });
}

/** On a page about one service, "Price guide" names nothing, and "Gate prices" only does where a fact knows gates. */
function namingOn({ lines }: Page, saved: readonly SavedPrice[]): Naming {
  const title = lines.find(({ level }) => level === 1)?.text ?? '';
  if (!NAMING.speaks(title) || !isOfFact(title, saved)) return NAMING;
  const canName = (text: string) =>
    NAMING.canName(text) && (!speaksOfPrices(text) || isKnownToFacts(text, saved));
  return { ...NAMING, canName };
}

/** In a list below "Oven clean", "Standard clean $140" is just what its fact is called. */
function isOwnName({ value, before, behind, isNamed }: Phrase, saved: readonly SavedPrice[]): boolean {
  const own = wordsIn(`${before}$${behind}`);
  const isIts = (fact: SavedPrice) => fact.value === value && fact.name.symmetricDifference(own).size === 0;
  return !isNamed && own.size > 0 && saved.some(isIts);
}

/** The heading that tells what a price is for, unless the sentence before does. */
function headingOf(
  { question, headings }: Phrase,
  saved: readonly SavedPrice[],
  { canName }: Naming,
): string {
  // "How much is it?" and "Set aside an hour." leave open what the next sentence speaks of.
  const isOpen = !canName(question) || (!question.endsWith('?') && !isKnownToFacts(question, saved));
  if (!isOpen) return '';
  // "Pricing" leaves it to the heading above to say what is meant, but not to one such as "Done right, on time".
  const heading = headings.find(canName) ?? '';
  return heading === headings[0] || isOfFact(heading, saved) ? heading : '';
}

function isKnownToFacts(text: string, saved: readonly SavedPrice[]): boolean {
  const said = wordsIn(text);
  return saved.some(({ words }) => !words.isDisjointFrom(said));
}

/** Whether a fact has all words that tell what a text speaks of. */
function isOfFact(text: string, saved: readonly SavedPrice[]): boolean {
  const telling = tellingIn(text);
  return saved.some(({ words }) => telling.isSubsetOf(words));
}

/** The amounts that a text states. { price: 400, label: "$400" } states one, and "1 hour: $80, 2 hours: $80" two. */
function saidOnce(text: string): Said[] {
  return amountsOn(text).filter(({ value, start }, at, all) => {
    const last = all[at - 1];
    const between = last?.value === value ? text.slice(last.end, start) : '';
    return !/[:=]\W*$/.test(between) || NAMING.canName(between);
  });
}

const EXTRA =
  /(?:\+|\b(?:adds?|additional|another|extra)) \$|\$ (?:\+ ?)?(?:add[ -]?on|each extra|extra|gst|more|on top|surcharge)\b/i;

/** What it parts speaks of something else, or tells more. */
const ASIDE = /\([^()]*\)|[,;:(&+]|\s-\s|\b(?:but|free|incl\w*|no|plus|with|without)\b/i;

function priceOf(phrase: Phrase, label: string): Price {
  const { value, before, behind } = phrase;
  const own = `${before.trim()} $ ${behind.trim()}`;
  return {
    value,
    words: new Set([label, before, behind].flatMap((part) => [...wordsIn(part)])),
    name: nameBeside(phrase, label),
    sizes: sizesOf(phrase, label),
    sort: Object.entries(SORTS).find(([, told]) => told.test(own))?.[0] ?? '',
    isExtra: EXTRA.test(own),
  };
}

/** The words that stand nearest. */
function nameBeside({ before, behind }: Phrase, label = ''): ReadonlySet<string> {
  const parts = [label, ...before.split(ASIDE).reverse(), ...behind.split(ASIDE)];
  return wordsIn(parts.find(NAMING.speaks) ?? parts.find(NAMING.canName) ?? '');
}

function sizesOf({ before, behind, isFurther }: Phrase, label: string): Sizes {
  const named = sizesIn(label);
  const sizes = new Map([...named, ...sizesIn(`${before} ${behind}`)]);
  const [unit] = named.keys();
  const bare = sizes.get('');
  // "One room is $60, two are $90" counts rooms twice.
  if (isFurther && unit && bare) sizes.set(unit, bare);
  const time = timeIn(behind) ?? timeIn(`${label} ${before}`);
  if (time) sizes.set('per', new Set([time]));
  return sizes;
}
