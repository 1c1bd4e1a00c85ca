import type { FactValues } from '../../facts-for-claims.ts';
import { amountsGuessedIn, amountsIn, amountsOn, numbersIn } from './amounts.ts';
import { type FactText, factTexts } from './fact-texts.ts';
import { type Page, plainPage } from './page.ts';
import { type Naming, type Phrase, phrasesOf } from './phrases.ts';
import {
  BUTTON,
  GENERAL,
  isOfTheState,
  namesOthers,
  termsIn,
  timeIn,
  withoutWhere,
  wordsIn,
} from './price-words.ts';
import type { Said } from './said.ts';
import { type Sizes, sizesIn } from './sizes.ts';
import { placesAmong } from './suburb-names.ts';
import { withoutMarks } from './without-marks.ts';
import { readOnce, wordSet } from './words.ts';

/** What a page or a fact says of one of its prices. Both are read alike, so that one can be held against the other. */
export interface Price {
  value: string;
  /** What it is called, by which a price is known again after a change. */
  name: ReadonlySet<string>;
  /** How much it is for. */
  sizes: Sizes;
  /** What else than a price the amount is: "off" in "$50 off". */
  sort: string;
}

export interface PagePrice extends Price, Phrase {
  /** The lines that name it where its own words don't, or where the page calls several prices alike. */
  calledBy: readonly string[];
  /** What the owner, who is asked to save it, reads before its own words: these and other lines that tell what it is for. */
  lead: readonly string[];
  /**
   * To find the fact that it is: the terms of all that may name it, the nearest first. These are its own words, its entry's
   * name, the rest of that, and headings.
   */
  names: readonly Terms[];
  /** To find a fact's price beside a wrong name: what the page calls this amount, wherever it stands. */
  namesOfAmount: ReadonlyMap<string, Terms>;
}

type Terms = ReadonlySet<string>;

export interface SavedPrice extends Price {
  factKey: string;
  /** All that the fact says or, of a list of prices, its own part. */
  text: string;
  /** What it says of this price alone. */
  phrase?: Phrase;
  /** The text without its amount, by which a page can call it the same. */
  words: string;
  /** The terms of all that it says of this price, with how much each tells. */
  terms: ReadonlyMap<string, number>;
  /** Its number may be no price: it backs a claim, and contradicts none. */
  isGuess: boolean;
  /** It is only some number of a text without "$": it may back a claim, and no other one is held against it. */
  isNumber: boolean;
}

/** In data, these fields tell a program which is which. */
const IDENTIFIER = /^["']?(?:id|key|icon|image|slug|src|alt|type|url|href)["']?\s?[:=]/i;

const NAMING: Naming = {
  refersBack: true,
  canName: (text) =>
    !IDENTIFIER.test(text) &&
    (wordsIn(withoutWhere(text)).size > 0 || sizesIn(text).size > 0 || timeIn(text) !== undefined),
};

/** How an amount that is no price is told from one. */
const SORTS = {
  off: /\b(?:sav(?:e|es|ing)|discount(?: of)?|less|minus)(?: up to)? \$|\$ (?:off(?![ -](?:peak|season))|discount|less|cheaper|credit|refund|cash ?back|savings?)\b/i,
  was: /\bwas \$/i,
  limit: /\b(?:under|below|over|above|more than) \$/i,
  not: /(?:\b(?:no|not|never|without|worth|waive[ds]?(?: the| our)?)(?: of)?|n['’]t (?:charge|cost|need|pay|spend)\b[^,]{0,20}) \$/i,
};

/** A key that only says that prices follow. A further fact of them is saved as "prices_2", which is no size. */
const OF_A_LIST = /^(?:menu|prices|services|treatments)(?: \d+)?$/;

export function savedPrices(facts: FactValues): SavedPrice[] {
  return factTexts(facts).flatMap((fact) => pricesIn(JSON.stringify(fact)));
}

/** An audit reads most facts three times: as they are, as they were, and beside unconfirmed ones. */
const pricesIn = readOnce((written): SavedPrice[] => {
  const fact: FactText = JSON.parse(written);
  const { factKey, text } = fact;
  const sure = amountsIn(fact);
  // "No call-out fee, drains 180" states two, and one of them without a sign.
  const guessed = sure.every(({ extracted }) => !/\d/.test(extracted)) ? amountsGuessedIn(fact) : [];
  const stated = [...sure, ...guessed].sort((one, other) => one.start - other.start);
  const key = `${fact.key.replace(OF_A_LIST, '')} ${fact.label}`;
  const topic = termsIn(key);
  const about = { factKey, text, isNumber: false };
  const prices = phrasesOf(plainPage(text), stated, NAMING)
    .map((phrase): SavedPrice => {
      const { before, behind } = phrase;
      // "No call-out fee. $75 by day" is none for a call-out.
      const label = [key, phrase.intro].filter((line) => amountsOn(line).length === 0).join(' ');
      const terms = weighed(`${label}\n${before} $ ${behind}`);
      // Of {"oven": "$60, if you book a clean"}, the key alone is the name.
      const name = stated.length === 1 && topic.size > 0 ? topic : new Set(terms.keys());
      const words = `${text.slice(0, phrase.start)}${text.slice(phrase.end)}`;
      const isGuess = guessed.some(({ start }) => start === phrase.start);
      return { ...priceOf(phrase, label), ...about, isGuess, phrase, words, name, terms };
    })
    .filter(({ sort }) => sort !== 'not');
  if (sure.length > 0) return prices;
  const others = new Set(numbersIn(fact)).difference(new Set(stated.map(({ value }) => value)));
  const number = {
    ...about,
    isGuess: true,
    isNumber: true,
    words: '',
    name: topic,
    terms: weighed(`${key}\n${text}`),
    sizes: new Map(),
    sort: '',
  };
  return prices.concat(Array.from(others, (value) => ({ ...number, value })));
});

/** What goes with any work tells half as much, and so does a place: a dentist in Newtown does all there. */
function weighed(text: string): ReadonlyMap<string, number> {
  const general = GENERAL.union(wordsIn(placesAmong(text).join(' ')));
  return new Map(Array.from(termsIn(text), (term) => [term, general.has(term) ? 0.5 : 1]));
}

/** Of one amount: each price that has it may be held against all of them. */
const MOST_NAMES = 200;

/** What comes with a price is another thing: "From $180, with free delivery". */
const BESIDES = /\b(?:free|incl\w*|no|plus|with|without)\b.*$/is;

/** What the pages of a work say together: the owner is asked about all their prices at once. */
export function pricesOn(pages: readonly Page[], saved: readonly SavedPrice[]): PagePrice[] {
  const known = new Set(saved.flatMap(({ terms }) => [...terms.keys()]));
  const prices = pages.flatMap((page) => {
    const alone = phrasesOf(page, saidOnce(page.text), NAMING)
      .filter((phrase) => !isOfTheState(phrase))
      .map((phrase) => priceAlone(phrase, known));
    const names = namesOnPage(alone);
    return alone.map((price) => priceOnPage(price, names));
  });
  return withOwnLeads(prices);
}

type PriceAlone = ReturnType<typeof priceAlone>;

/** What a price is called as if the page had no other: its own words or, where these tell nothing, lines beside it too. */
function priceAlone(phrase: Phrase, known: Terms) {
  const { before, labels, headings, intro } = phrase;
  const behind = phrase.behind.replaceAll(BUTTON, ' ').replace(BESIDES, '');
  const own = `${before}$${behind}`;
  // "$89 call-out" has its name right behind it, "$22 per lesson" and "$22/lesson" don't.
  const ownName = `${before}$${/^\s*[^\s/]*/.exec(behind)![0]}`;
  const entry = labels.find((label) => !termsIn(label).isDisjointFrom(known)) ?? labels[0] ?? '';
  const beside = tells(ownName) ? [] : [entry, intro].filter(namesOthers);
  // Any line may name a bare "$45". Of "60 minutes: $95", only a heading or what leads to it surely speaks.
  const isBare = !NAMING.canName(before);
  const calledBy = beside.filter((line) => isBare || line === intro || headings.includes(line));
  // In a cell of its own, "$22 per lesson" is called what its row is.
  const hasOwnCell = entry !== '' && withoutMarks(before) === '';
  return {
    phrase,
    calledBy,
    called: [...calledBy, ownName].join('\n'),
    // The line beside "60 minutes: $95" tells at least whether it is still the same price.
    name: wordsIn([...beside, ownName].join('\n')),
    names: namesOf(phrase, hasOwnCell ? ownName : own, entry, known),
  };
}

/** The amounts that a page calls by one name, and the names that it has for one amount. */
function namesOnPage(prices: readonly PriceAlone[]) {
  const amountsByName = new Map<string, Set<string>>();
  const namesByAmount = new Map<string, Map<string, Terms>>();
  for (const { phrase, called, names } of prices) {
    const [own, entry] = names as [own: Terms, entry: Terms];
    const terms = own.union(entry);
    amountsByName.getOrInsertComputed(keyOf(termsIn(called)), () => new Set()).add(phrase.value);
    const namesOfAmount = namesByAmount.getOrInsertComputed(phrase.value, () => new Map());
    if (namesOfAmount.size < MOST_NAMES) namesOfAmount.set(keyOf(terms), terms);
  }
  return { amountsByName, namesByAmount };
}

/** "Men: $45" may stand below "Cut", and "Men: $62" below "Colour": such prices are called by their headings too. */
function priceOnPage(
  price: PriceAlone,
  { amountsByName, namesByAmount }: ReturnType<typeof namesOnPage>,
): PagePrice {
  const { phrase, called, names } = price;
  const { headings, cells } = phrase;
  const isNamed = amountsByName.get(keyOf(termsIn(called)))!.size === 1 && tells(called);
  const saysMore = (text: string) =>
    namesOthers(text) && NAMING.canName(text) && !termsIn(text).isSubsetOf(termsIn(called));
  const heading = isNamed ? undefined : headings.find(saysMore);
  const calledBy = heading ? [heading, ...price.calledBy] : price.calledBy;
  const row = isNamed && calledBy.includes(cells[0]!) ? [] : cells;
  const named: PagePrice = {
    ...phrase,
    ...priceOf(phrase, calledBy.join('\n')),
    name: heading ? wordsIn(heading).union(price.name) : price.name,
    calledBy,
    lead: [...calledBy, ...row].filter(namesOthers),
    names,
    namesOfAmount: namesByAmount.get(phrase.value)!,
  };
  const line = lineThatTells(named);
  return line === undefined ? named : withLead(named, line);
}

/** What a price is for, where it is only told for how long or for which of several. */
function lineThatTells(price: PagePrice): string | undefined {
  const { isFurther, before, intro, headings, context } = price;
  // In "Wash: small $45, large $65", what stands in front names both.
  if (isFurther && intro !== '' && !before.includes(':')) return intro;
  if (!isOfAny(readByOwner(price))) return undefined;
  return [...headings, ...context.toReversed()].find((line) => namesOthers(line) && !isOfAny(line));
}

/** Where the owner would read prices of several amounts in the same words, each gets the next line that others lack. */
function withOwnLeads(prices: PagePrice[]): PagePrice[] {
  const longer = new Map<PagePrice, PagePrice>();
  for (const alike of Map.groupBy(prices, (price) => keyOf(termsIn(readByOwner(price)))).values()) {
    if (alike.every(({ value }) => value === alike[0]!.value)) continue;
    const shared = alike.map(({ context }) => new Set(context)).reduce((all, each) => all.intersection(each));
    for (const price of alike) {
      const isOwn = (line: string) => namesOthers(line) && !shared.has(line) && !price.lead.includes(line);
      const line = price.context.findLast(isOwn);
      if (line) longer.set(price, withLead(price, line));
    }
  }
  return longer.size === 0 ? prices : withOwnLeads(prices.map((price) => longer.get(price) ?? price));
}

function withLead(price: PagePrice, line: string): PagePrice {
  const lines = new Set([...price.lead, line]);
  return {
    ...price,
    // In the order of the page.
    lead: [...new Set([...price.context, ...lines])].filter((each) => lines.has(each)),
    // What it stands below is found like a heading.
    names: [...price.names, termsIn(line)],
  };
}

function readByOwner({ lead, before, behind }: PagePrice): string {
  return [...lead, `${before}$${behind}`].join('\n');
}

/** What tells only which of several one has, for how long, or how much of it. */
export const WHICH_ONE =
  wordSet(`full half minutes day week month m3 sqm metres litres kg bedrooms people under over small medium large
  standard basic adults children concession sedan wagon ages options services`);

function isOfAny(text: string): boolean {
  return wordsIn(text).isSubsetOf(WHICH_ONE);
}

/** Whether a text says more than how much there is of something, and what goes with any work. */
function tells(text: string): boolean {
  return !wordsIn(withoutWhere(text)).isSubsetOf(GENERAL.union(new Set(sizesIn(text).keys())));
}

function keyOf(terms: Terms): string {
  return [...terms].sort().join(' ');
}

/** All that may name a price, the nearest first. */
function namesOf(phrase: Phrase, own: string, entry: string, known: Terms): Terms[] {
  const { behind, isFurther, intro, around, headings } = phrase;
  // "After hours." below "Call-out" belongs to the name.
  const occasions = around.filter((line) => !/\d/.test(line) && termsIn(line).isSubsetOf(known));
  const names = [[own], [intro, ...occasions].filter(namesOthers), [behind, ...around]];
  // Of "Oven $90, windows $120", the second price has the first one's name as its entry.
  names[isFurther ? 2 : 1]!.push(entry);
  const above = headings.map(termsIn).filter((terms) => !terms.isDisjointFrom(known));
  return [...names.map(termsInAll), ...above];
}

function termsInAll(texts: readonly string[]): Terms {
  return new Set(texts.flatMap((text) => [...termsIn(text)]));
}

/** The amounts that a text states. { price: 400, label: "$400" } states one, and "1 hour: $80, 2 hours: $80" two. */
function saidOnce(text: string): Said[] {
  return amountsOn(text).filter(({ value, start }, at, all) => {
    const last = all[at - 1];
    const between = last?.value === value ? text.slice(last.end, start) : '';
    return !/[:=]\W*$/.test(between) || NAMING.canName(between);
  });
}

function priceOf({ value, before, behind }: Phrase, label: string): Omit<Price, 'name'> {
  const own = `${before.trim()} $ ${behind.trim()}`;
  const ofOwn = sizesIn(`${before} ${behind}`);
  const sizes = new Map(ofOwn.size > 0 ? ofOwn : sizesIn(label));
  const time = timeIn(behind) ?? timeIn(before) ?? timeIn(label);
  if (time) sizes.set('per', new Set([time]));
  return {
    value,
    sizes,
    sort: Object.entries(SORTS).find(([, told]) => told.test(own))?.[0] ?? '',
  };
}
