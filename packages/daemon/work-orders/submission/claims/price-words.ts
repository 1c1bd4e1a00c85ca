import { sizesIn } from './sizes.ts';
import { readOnce, stem, tellingWords, wordSet } from './words.ts';

/** Words that tell little, since what costs something else has them too: what is done, which of several, and what any has. */
export const GENERAL =
  wordSet(`cleaning repair replacement installation inspection treatment maintenance check fixing fitting removal trimming
  clipping cutting clearing
  a3 a4 a5 basic double existing family first full half high local low new quick single standard
  work service visit session appointment consultation system unit hour minutes option package pack deal special person people
  cover insurance no supplied installed fitted delivered done monday tuesday wednesday thursday friday weekday`);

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

/** These say that something is a price, and not of what. */
const OF_PRICES =
  wordSet(`price fee cost charge pay cheap affordable lowest start total flat fixed upfront gst inc incl
  including ex excl excluding per pp ph ea aud dollar value amount offer list normal usual max between up onwards approx cent
  bill hour hidden surprise`);

/** What buttons beside a price say. */
export const BUTTON =
  /\b(?:book|buy|call|choose|enquire|get|join|learn|order|read|select|start|view)(?: (?:a (?:plan|quote|time|visit)|for(?=(?: from)? *(?:\$|$))|here|it|more|now|online|plan|started|this|today|us))+\b/gi;

/** What each is called where no price is counted by it, by the first letter. An hour is 60 minutes. */
const TIMES = new Map(
  'day night week fortnight month quarter year'.split(' ').map((time) => [time[0], stem(time)]),
).set('h', '60');

/** What a text names a price by. */
export const wordsIn = readOnce((text): ReadonlySet<string> => {
  const said = text.replace(FIELD, '').replaceAll(PER, ' ').replaceAll(BUTTON, ' ');
  return tellingWords(said, OF_PRICES);
});

/** What a price is told by: the words of a text, and the numbers and times in it. */
export const termsIn = readOnce((text): ReadonlySet<string> => {
  const numbers = [...sizesIn(text).values()].flatMap((counts) => [...counts].map(String));
  return new Set([...wordsIn(text), ...numbers, TIMES.get(timeIn(text)) ?? []].flat());
});

/** What has a price of its own speaks of that: "Mini session: $250". */
export function namesOthers(text: string): boolean {
  return text !== '' && !/\$ ?\d/.test(text);
}

const NAME = "\\p{Lu}(?:[\\p{L}-]|['’](?!s\\b))+(?: \\p{Lu}(?:[\\p{L}-]|['’](?!s\\b))+)*";
/** Also places that no table has: homes "in Whakatāne" and "around Newtown, Enmore and Stanmore" may pay for anything. */
const WHERE = new RegExp(
  `\\b(?:[Ii]n|[Nn]ear|[Aa]round|[Aa]cross|[Tt]hroughout|[Oo]n(?= the))(?: the)? ${NAME}(?:(?:, ${NAME})* (?:and|&) ${NAME})?`,
  'gu',
);

/** What a text speaks of, wherever that is done. */
export function withoutWhere(text: string): string {
  return text.replaceAll(WHERE, ' ');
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
