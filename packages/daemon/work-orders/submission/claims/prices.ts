import type { FactValues } from '../../facts-for-claims.ts';
import { amountsGuessedIn, amountsIn, amountsOn } from './amounts.ts';
import { factTexts } from './fact-texts.ts';
import { type Page, plainPage } from './page.ts';
import { type Naming, type Phrase, phrasesOf } from './phrases.ts';
import {
  FIELD,
  GENERAL,
  isOfTheState,
  isSentence,
  mayMean,
  RATED,
  REMARK,
  TIME,
  wordsIn,
} from './price-words.ts';
import { type Sizes, sizesIn } from './sizes.ts';

/** What a page or a fact says of one of its prices. Both are read alike, so that one can be held against the other. */
export interface Price extends Phrase {
  /** What names it where it stands alone. */
  label: string;
  /** What it is called, by that and by the words beside it. */
  words: ReadonlySet<string>;
  /** Those that stand nearest. Others only tell more. */
  name: ReadonlySet<string>;
  sizes: Sizes;
  /** Those that are no mere remark: an hour's lesson for $75, but not "$75, for up to two people". */
  nearSizes: Sizes;
  /** How long one has it for that: "week" in "$22 a week". */
  per: string;
  /** What else than a price the amount is: "off" in "$50 off". */
  sort: string;
  /** People say it in their own words. */
  isInSentence: boolean;
  /** It comes on top of another price. */
  isExtra: boolean;
  /** Those near it with this amount. */
  same: readonly Price[];
}

/** A saved price. */
export interface SavedPrice extends Price {
  factKey: string;
  /** All that the fact says. */
  text: string;
  /** Those in its name: ten lessons for $650. */
  nameSizes: Sizes;
  /** Its number may be no price: it backs a claim, and contradicts none. */
  isGuess: boolean;
}

const NAMING: Naming = {
  refersBack: true,
  speaks: (text) => !wordsIn(text.replace(REMARK, '')).isSubsetOf(GENERAL),
  canName: (text) =>
    !FOR_PROGRAMS.test(text) && (wordsIn(text).size > 0 || sizesIn(text).size > 0 || RATED.test(text)),
};

/** In data, these fields tell a program which is which. */
const FOR_PROGRAMS = /^["']?(?:id|key|icon|image|slug|src|alt|type|url|href)["']?\s?[:=]/i;

const PER_TIME = new RegExp(
  `^[\\s,]*(?:AUD )?(?:/\\s?|(?:per|an?|each|every) )${TIME}\\b|^\\s?${TIME}ly\\b`,
  'i',
);

/** How an amount that is no price is told from one. */
const SORTS: readonly (readonly [sort: string, told: RegExp])[] = [
  [
    'off',
    /\b(?:sav(?:e|es|ing)|discount(?: of)?|less|minus)(?: up to)? \$|\$ (?:off(?![ -](?:peak|season))|discount|less|cheaper|credit|refund|cash ?back|savings?)\b/i,
  ],
  ['under', /\b(?:under|below) \$/i],
  ['over', /\b(?:over|above|more than) \$/i],
  [
    'not',
    /(?:\b(?:no|not|never|without|was|worth|waive[ds]?(?: the| our)?)(?: of)?|n['’]t (?:charge|cost|need|pay|spend)\b[^,]{0,20}) \$/i,
  ],
];

/** A further fact of prices is saved as "prices_2", which is no size. */
const FURTHER = /(?<=\bprices?) \d+$/;

export function savedPrices(facts: FactValues): SavedPrice[] {
  return factTexts(facts).flatMap((fact) => {
    const sure = amountsIn(fact);
    const isGuess = sure.length === 0;
    const stated = isGuess ? amountsGuessedIn(fact) : sure;
    const called = `${fact.key.replace(FURTHER, '')} ${fact.label}`;
    return phrasesOf(plainPage(fact.text), stated, NAMING).flatMap((phrase) => {
      const price = priceOf(phrase, '', called);
      if (price.sort === 'not') return [];
      const topic = wordsIn(called);
      // Of {"oven": "$60, if you book a clean"}, the key alone is the name.
      const name = stated.length === 1 && topic.size > 0 ? topic : topic.union(price.name);
      const nameSizes = sizesIn(`${called} ${phrase.before}`);
      return { ...price, factKey: fact.factKey, text: fact.text, name, nameSizes, isGuess };
    });
  });
}

/** In characters, and so in prices: a list is mostly shorter. */
const LIST = 600;
const MOST_NEAR = 50;

/** The prices of a page. Where no heading says it, they are called what the facts call them. */
export function pricesOn(page: Page, saved: readonly SavedPrice[]): Price[] {
  let isInSentence = false;
  const prices = phrasesOf(page, amountsOn(page.text), NAMING).map((phrase) => {
    const known = phrase.labels.find((label) => {
      const said = wordsIn(label);
      return !said.isSubsetOf(GENERAL) && saved.some((fact) => mayMean(said, fact));
    });
    const price = priceOf(phrase, known ?? phrase.labels[0] ?? '');
    // "Baths are $45 for small dogs and $55 for medium ones."
    isInSentence = price.isInSentence || (price.isFurther && isInSentence);
    return { ...price, isInSentence };
  });
  const own = prices.filter((price) => !isOfTheState(price));
  return own.map((price, at) => ({
    ...price,
    same: own
      .slice(Math.max(at - MOST_NEAR, 0), at + MOST_NEAR + 1)
      .filter(({ value, start }) => value === price.value && Math.abs(start - price.start) < LIST),
  }));
}

const EXTRA =
  /(?:\+|\b(?:adds?|additional|another|extra)) \$|\$ (?:\+ ?)?(?:add[ -]?on|each extra|extra|gst|more|on top|surcharge)\b/i;

/** What it parts speaks of something else, or tells more. */
const ASIDE = /\([^()]*\)|[,;:(&+]|\s-\s|\b(?:but|free|incl\w*|no|plus|with|without)\b/i;

function priceOf(phrase: Phrase, called: string, topic = ''): Price {
  const label = called.replace(FIELD, '');
  const { before } = phrase;
  const [written = '', ...units] = PER_TIME.exec(phrase.behind) ?? [];
  const [, rate] = RATED.exec(`${topic} ${label} ${before}`.replaceAll(/\bannual/gi, 'year')) ?? [];
  const behind = phrase.behind.slice(written.length);
  const parts = [label, ...before.split(ASIDE).reverse(), ...behind.split(ASIDE)];
  const own = `${before.trim()} $ ${behind.trim()}`;
  return {
    ...phrase,
    label,
    words: new Set([topic, label, before, behind].flatMap((part) => [...wordsIn(part)])),
    name: wordsIn(parts.find(NAMING.speaks) ?? parts.find(NAMING.canName) ?? ''),
    sizes: new Map([...sizesIn(topic), ...sizesOf(label, `${before} ${behind}`)]),
    nearSizes: new Map([...sizesIn(topic), ...sizesOf(label, `${before} ${behind.split(ASIDE)[0]}`)]),
    // "Wk" and "week" begin alike.
    per: (units.find((unit) => unit !== undefined) ?? rate)?.[0]?.toLowerCase() ?? '',
    isInSentence: isSentence(`${before}$${phrase.behind}`),
    sort: SORTS.find(([, told]) => told.test(own))?.[0] ?? '',
    isExtra: EXTRA.test(own),
    same: [],
  };
}

/** "One room is $60, two are $90" counts rooms twice. */
function sizesOf(label: string, own: string): Sizes {
  const [over, its] = [sizesIn(label), sizesIn(own)];
  const bare = its.get('');
  const [unit] = over.keys();
  return new Map([...over, ...its, ...(bare && unit ? [[unit, bare] as const] : [])]);
}
