import { placesAmong } from './suburb-names.ts';
import { readOnce, tellingWords, WHICH, wordSet } from './words.ts';

/** What is done to many things, each at its own price. */
const WORKS =
  wordSet(`cleaning repair replacement installation inspection treatment maintenance check fixing fitting removal trimming
  clipping cutting clearing`);
/** These go with any thing. */
const ANY_THING =
  wordSet(`work service visit session appointment consultation system unit hour minutes option package pack deal special person people cover insurance no
  supplied installed fitted delivered done monday tuesday wednesday thursday friday weekday`);
/** Words that tell little, since what costs something else has them too. */
export const GENERAL = WORKS.union(WHICH).union(ANY_THING);

/** What comes behind a price that begins its line mostly tells more of it: "From $189 for your home", "$55 incl. travel". */
export const REMARK =
  /(?<=^[^a-z$]*(?:[\w-]+["']?\s?[:=][^a-z$]*)?(?:(?:from|only|just|now)[^a-z$]*)?\$)[^a-z]*\b(?:and|at|depending|done|each|for|from|if|in|incl\w*|most|no|on|per|plus|when|with)\b.*/is;

/** No name has these, but most sentences do. */
const OF_SENTENCES =
  /(?<![\w-])(?:your?|we|our|us|i|my|me|is|are|was|it|its|they|them|in|when|if|can|will|pays?|costs|starts?|that|this)(?![\w-])|['’](?:ll|re|ve)\b|\b(?:it|that|there|here)['’]s\b|\b(?:an?|the) (?=\$)|\bfor (?=\$|an?\b|the\b|each\b|every\b)/i;
/** Names in lists of prices are shorter. */
const LEAST_WORDS = 7;

/** Whether somebody tells something in own words, and doesn't only put a price behind a name. */
export function isSentence(text: string): boolean {
  const own = text.replace(REMARK, '');
  return OF_SENTENCES.test(own) || (own.match(/\p{L}[\p{L}'’-]*/gu)?.length ?? 0) >= LEAST_WORDS;
}

/** What a text in quotes is called in data tells nothing: { job: 'Tap repair', price: '$79' }. */
export const FIELD = /^\s*["']?[\w-]+["']?\s?[:=]\s?(?=["'][^"'$])/;

const TIME = '(hour|hr|h|day|dai(?=ly)|night|week|wk|fortnight|month|mth|mo|quarter|qtr|year|yr|annual)';
/** What a price is counted by doesn't tell what it is for: "$28 per head". */
const PER = new RegExp(
  `(?:/\\s?|\\b(?:per|an?|each|every) )(?:${TIME}|head|person|visit|session|m[²³]?)\\b|\\b${TIME}(?:ly|(?:ly)? rate)\\b|(?<!\\d ?)\\bp/?([wm])\\b`,
  'gi',
);

/** How long one has something for a price, by the first letter: "wk" and "week" begin alike. */
export function timeIn(text: string): string | undefined {
  const times = [...text.matchAll(PER)].flatMap(([, ...found]) => found);
  return times.find(Boolean)?.[0]?.toLowerCase().replace('a', 'y');
}

const PRICES = wordSet('price fee cost charge pay');
/** These say that something is a price, and not of what. */
const OF_PRICES = PRICES.union(
  wordSet(`cheap affordable lowest start total flat fixed upfront gst inc incl
  including per pp aud dollar value amount offer list normal usual max between up cent bill hour hidden surprise`),
);

export function speaksOfPrices(text: string): boolean {
  return !wordSet(text).isDisjointFrom(PRICES);
}

/** What buttons beside a price say. */
export const BUTTON =
  /\b(?:book|buy|call|choose|enquire|get|join|learn|order|read|select|start|view)(?: (?:a (?:plan|quote|time|visit)|here|it|more|now|online|plan|started|this|today|us))+\b/gi;

/** What a text names a price by. */
export const wordsIn = readOnce(
  (text): ReadonlySet<string> =>
    tellingWords(text.replace(FIELD, '').replaceAll(PER, ' ').replaceAll(BUTTON, ' '), OF_PRICES),
);

const WORD_OF_NAME = "\\p{Lu}(?:[\\p{L}-]|['’](?!s\\b))+";
const NAME = `${WORD_OF_NAME}(?: ${WORD_OF_NAME})*`;
const NAMES = new RegExp(NAME, 'gu');
/** Also places that no table has: homes "in Whakatāne" and "around Newtown, Enmore and Stanmore" may pay for anything. */
const WHERE = new RegExp(
  `\\b(?:[Ii]n|[Nn]ear|[Aa]round|[Aa]cross|[Tt]hroughout|[Oo]n(?= the))(?: the)? ${NAME}(?:(?:, ${NAME})* (?:and|&) ${NAME})?`,
  'gu',
);

/** What a text speaks of, wherever that is done. */
export function withoutWhere(text: string): string {
  return text.replaceAll(WHERE, ' ');
}

/** The words that tell what it is, and not only how or where it is done: "Dentist Newtown" is one in Newtown too. */
export const tellingIn = readOnce((text): ReadonlySet<string> => {
  const said = withoutWhere(text).replaceAll(NAMES, (name) =>
    placesAmong(name).reduce((left, place) => left.replace(place, ' '), name),
  );
  return wordsIn(said).difference(GENERAL);
});

/** Said beside a name, these make it another service with its own price: "Car lockout", "Weekend call-out". */
const OF_ANOTHER = wordSet(
  'after-hours weekend saturday sunday holiday emergency urgent car commercial pensioner senior',
);

/** In a list, "a full service" is another one than "a basic service", and a car lockout is no lockout of a house. */
export function areOfOneSort(said: ReadonlySet<string>, words: ReadonlySet<string>): boolean {
  const areAlike = (group: ReadonlySet<string>) => {
    const [its, others] = [said.intersection(group), words.intersection(group)];
    return its.isSubsetOf(others) || others.isSubsetOf(its);
  };
  return areAlike(WORKS) && areAlike(WHICH) && said.difference(words).isDisjointFrom(OF_ANOTHER);
}

const OF_THE_STATE =
  /\b(?:rebates?|subsid(?:y|ies|ised)|grants?|incentives?|fine[ds]|fine (?:for|is|of|up)|penalt(?:y|ies)|levy|levies|stcs?|(?:government|medicare|council) (?:charges?|covers?|gives?|pays?))\b/i;
/** "Systems from $2,990 after rebates" tells what the business takes. */
const NET_OF_IT = new RegExp(
  `\\b(?:after|any|before|incl\\w*|less|minus|no|plus|with|without)\\b[^$]{0,40}?${OF_THE_STATE.source}(?! of)|${OF_THE_STATE.source} (?:applied|deducted|incl\\w*)`,
  'gi',
);

/** What the state gives or takes is no price of the business. */
export function isOfTheState({ before, behind }: Record<'before' | 'behind', string>): boolean {
  return OF_THE_STATE.test(`${before}$${behind}`.replaceAll(NET_OF_IT, ' '));
}
