import type { FactValues } from '../../facts-for-claims.ts';
import { PRICES } from './claim-kinds.ts';
import { factTexts } from './fact-texts.ts';
import { type Page, plainPage } from './page.ts';
import { type Naming, type Phrase, phrasesOf } from './phrases.ts';
import { type Sizes, sizesIn } from './sizes.ts';
import { tellingWords, WHICH, wordSet } from './words.ts';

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
  /** It comes on top of another price. */
  isExtra: boolean;
}

/** A saved price. */
export interface SavedPrice extends Price {
  factKey: string;
  /** All that the fact says. */
  text: string;
  /** Nothing but a size tells it from the others: "2 seater $90, 3 seater $120". */
  isSize: boolean;
  /** Its number may be no price: it backs a claim, and contradicts none. */
  isGuess: boolean;
}

/** What is done to many things, each at its own price. */
export const WORKS =
  wordSet(`cleaning repair replacement installation inspection treatment maintenance check fixing fitting removal trimming
  clipping cutting clearing`);
/** These go with any thing. */
const ANY_THING =
  wordSet(`work service visit session appointment system unit hour minutes option package pack deal special person people cover insurance
  supplied installed fitted delivered done monday tuesday wednesday thursday friday weekday`);
/** Words that tell little, since what costs something else has them too. */
export const GENERAL = WORKS.union(WHICH).union(ANY_THING);

const NAMING: Naming = {
  refersBack: true,
  speaks(text) {
    const words = wordsIn(text.replace(OF_EACH, ''));
    return !words.isSubsetOf(GENERAL) || (words.size > 0 && isSentence(text));
  },
  canName: (text) => !FOR_PROGRAMS.test(text) && (wordsIn(text).size > 0 || sizesIn(text).size > 0),
};

/** "$25 per class" doesn't say which. */
const OF_EACH = /(?<=\$\s*)(?:\/\s?|(?:per|an?|each) )[a-z]+/i;

/** In data, these fields tell a program which is which. */
const FOR_PROGRAMS = /^["']?(?:id|key|icon|image|slug|src|type|url|href)["']?\s?[:=]/i;

const TIME = '(hour|hr|h|day|night|week|wk|fortnight|month|mth|mo|year|yr)';
/** How much of a thing it buys tells nothing of which: "$28 per head". */
const PER = new RegExp(`(?:/\\s?|\\b(?:per|an?) )(?:${TIME}|head|person|visit|session|m[²³]?)\\b`, 'gi');
const PER_TIME = new RegExp(
  `^[\\s,]*(?:AUD )?(?:/\\s?|(?:per|an?|each|every) )${TIME}\\b|^\\s?${TIME}ly\\b`,
  'i',
);

/** What a text in quotes is called in data tells nothing: { job: 'Tap repair', price: '$79' }. */
const FIELD = /^\s*["']?[\w-]+["']?\s?[:=]\s?(?=["'][^"'$])/;

/** How an amount that is no price is told from one, by what stands before it or behind it. */
const SORTS: readonly (readonly [sort: string, before: RegExp, behind: RegExp])[] = [
  [
    'off',
    /\b(?:sav(?:e|es|ing)|discount(?: of)?|less|minus)(?: up to)?$/i,
    /^(?:off|discount|less|cheaper|credit|refund|cash ?back|savings?)\b/i,
  ],
  ['under', /\b(?:under|below)$/i, /^(?!)/],
  ['over', /\b(?:over|above|more than)$/i, /^(?!)/],
  [
    'not',
    /\b(?:no|not|never|without|was|worth|waive[ds]?(?: the| our)?)(?: of)?$|n['’]t (?:charge|cost|need|pay|spend)\b[^,]{0,20}$/i,
    /^(?!)/,
  ],
];

/** What a list of prices is called tells nothing of each: {"services": [{"name": "Call-out", "price": 89}]}. */
const LIST = /^(?:services|products|packages|treatments|menu|items)\b|\bprices? ?\d*\b/;

export function savedPrices(facts: FactValues): SavedPrice[] {
  return factTexts(facts).flatMap((fact) => {
    const sure = PRICES.stated(fact);
    const isGuess = sure.length === 0;
    const stated = isGuess ? (PRICES.guessed?.(fact) ?? []) : sure;
    const called = `${fact.key} ${fact.label}`.replace(LIST, '');
    return phrasesOf(plainPage(fact.text), stated, NAMING).flatMap((phrase) => {
      const price = priceOf(phrase, '', called);
      if (price.sort === 'not') return [];
      const topic = wordsIn(called);
      // Of {"oven": "$60, if you book a clean"}, the key alone is the name.
      const isOnly = stated.length === 1 && topic.size > 0;
      const name = isOnly ? topic : topic.union(price.name);
      const per = price.per || (/\b(hour|night|week|month|year)ly\b/.exec(called)?.[0]?.[0] ?? '');
      const own = sizesIn(phrase.before);
      const isSize =
        own.size > 0 && wordsIn(phrase.before).difference(GENERAL).isSubsetOf(new Set(own.keys()));
      return { ...price, factKey: fact.factKey, text: fact.text, name, per, isSize, isGuess };
    });
  });
}

/** The prices of a page. Where no heading says it, they are called what the facts call them. */
export function pricesOn(page: Page, saved: readonly SavedPrice[]): Price[] {
  return phrasesOf(page, PRICES.find(page.text), NAMING).map((phrase) => {
    const known = phrase.labels.find((label) => {
      const said = wordsIn(label);
      return !said.isSubsetOf(GENERAL) && saved.some((fact) => mayMean(said, said, fact));
    });
    return priceOf(phrase, known ?? phrase.labels[0] ?? '');
  });
}

const EXTRA = /^[\s+]*(?:add[ -]?on|each extra|extra|gst|more|on top|surcharge)\b/i;

/** What it parts speaks of something else, or tells more. */
const ASIDE = /\([^()]*\)|[,;:(&+]|\s-\s|\b(?:but|free|incl\w*|no|plus|with|without)\b/i;

function priceOf(phrase: Phrase, called: string, topic = ''): Price {
  const { before } = phrase;
  const [written = '', ...units] = PER_TIME.exec(phrase.behind) ?? [];
  const behind = phrase.behind.slice(written.length);
  const label = called.replace(FIELD, '');
  const words = [topic, label, before, behind].reduce(
    (all, part) => all.union(wordsIn(part)),
    new Set<string>(),
  );
  const asides = before.split(ASIDE);
  // "Skin fades, tight and tidy: $48"
  const parts = [label, ...(/:\W*$/.test(before) ? asides : asides.reverse()), ...behind.split(ASIDE)];
  const sort = SORTS.find(([, front, back]) => front.test(before.trim()) || back.test(behind.trim()));
  return {
    ...phrase,
    label,
    words,
    name: wordsIn(parts.find(NAMING.speaks) ?? parts.find(NAMING.canName) ?? ''),
    sizes: sizesOf(`${topic} ${label}`, `${before} ${behind}`),
    nearSizes: sizesOf(`${topic} ${label}`, `${before} ${behind.split(ASIDE)[0]}`),
    // "Wk" and "week" begin alike.
    per: units.find((unit) => unit !== undefined)?.[0]?.toLowerCase() ?? '',
    sort: sort?.[0] ?? '',
    isExtra:
      /(?:\+|\b(?:add|adds|additional|another|extra)) ?$/i.test(before) ||
      EXTRA.test(behind) ||
      /\b(?:extra|surcharge)\b/.test(topic),
  };
}

/** "One room is $60, two are $90" counts rooms twice. */
function sizesOf(label: string, own: string): Sizes {
  const [over, its] = [sizesIn(label), sizesIn(own)];
  const bare = its.get('');
  const [unit] = over.keys();
  return new Map([...over, ...its, ...(bare && unit ? [[unit, bare] as const] : [])]);
}

export function wordsIn(text: string): Set<string> {
  return tellingWords(text.replace(FIELD, '').replaceAll(PER, ' '), PRICES.common);
}

/** They make another thing of one. */
const OCCASIONS = wordSet(
  'after-hours weekend saturday sunday holiday emergency urgent car commercial pensioner senior',
);

/** Whether a name says nothing that the saved price isn't called too. */
export function mayMean(
  said: ReadonlySet<string>,
  near: ReadonlySet<string>,
  { words, name }: SavedPrice,
): boolean {
  const telling = said.difference(GENERAL);
  // "Power points" are also powerpoints.
  const joined = [...telling].join('');
  const its = name.difference(GENERAL);
  const isKnown =
    telling.isSubsetOf(words) ||
    (joined.length > 6 && [...words].join('').includes(joined)) ||
    // "Dental crowns" are the crowns, but a "car lockout" is another one than the lockout.
    (its.size > 0 && its.isSubsetOf(near) && telling.difference(its).isDisjointFrom(OCCASIONS));
  // "A full service" is another one than "a basic service".
  const areAlike = (group: ReadonlySet<string>) => {
    const [its, others] = [said.intersection(group), words.intersection(group)];
    return its.isSubsetOf(others) || others.isSubsetOf(its);
  };
  return isKnown && areAlike(WORKS) && areAlike(WHICH);
}

/** No name has these, but most sentences do. */
const OF_SENTENCES =
  /(?<![\w-])(?:your?|we|our|us|i|my|me|is|are|was|it|its|they|them|in|for|when|if|because|just|only|can|will|get|pays?|adds|while|that|this|there)(?![\w-])|['’](?:ll|re|ve)\b|\b(?:it|that|there|here)['’]s\b|\b(?:an?|the) (?=\$)/i;
const LEAST_WORDS = 7;

/** Whether somebody tells something in own words, and doesn't only put a price behind a name, as a colon does. */
export function isSentence(text: string): boolean {
  if (/:[\s*"'_]*\$/.test(text)) return false;
  return OF_SENTENCES.test(text) || (text.match(/\p{L}[\p{L}'’-]*/gu)?.length ?? 0) >= LEAST_WORDS;
}
