/** Words that are written in several ways, and several that mean the same on the pages of a trade. */
const ONE_WORD: readonly (readonly [RegExp, string])[] = [
  // "Call out now" asks for a call.
  [/\bcall(?:-| us )?\s?out (?:now|today|any ?time|us|our|your|the)\b/g, ' '],
  [/\bbook (?=(?:for|here|in|now|online|today|your)\b)/g, ' '],
  [/\bcall[\s-]?outs?\b/g, 'callout'],
  [/\b(?:about|within|under|in|takes?) (?:an|one|the|\d+) hours?\b/g, ' '],
  [/\b(?:after[\s-]?hours?|out[\s-]of[\s-]hours)\b/g, 'afterhours'],
  [/\bpublic holidays?\b/g, 'holiday'],
  [/\bgas[\s-]?fit\w*/g, 'gas'],
  [/\bwork(?:s|ed|manship)?\b|\blabou?r\b|\bcraftsmanship\b|\bjobs?\b/g, 'work'],
  [/\b(?:business|office|opening|24|round)[\s-]?hours?\b/g, ' '],
  [/\b(?:hourly|hrs?)\b|(?<=\/\s?)h\b/g, 'hour'],
  [/\b(annual|month|week|year)ly\b/g, '$1'],
  [/\b(?:it|that|they|this|we|you) will\b/g, ' '],
  [/(?<=\/\s?)m\b/g, 'metre'],
  [/\b(?:mob|cell)\b/g, 'mobile'],
  [/\be[\s-](?=[a-z]{3})/g, 'e'],
  [/\bmin(?= (?:charge|cost|fee|price|spend)\b)/g, 'minimum'],
  [/\b(?:minutes?|mins?)\b/g, 'minute'],
];
const ENDINGS = /(?:ations?|ances?|ements?|ments?|ings?|ians?|ions?|als?|ers?|ors?|ed|es|s|e)$/;

/** Each stands at its own place. */
export const NUMBERS = [
  ...['', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten', 'eleven', 'twelve'],
];

/** What nothing can be told by: small words, praise, and what programs and tags are written with. */
const SAY_NOTHING =
  wordSet(`a about all also always an and any are around as at aussie australia australian award be because been
  before best both brand but by can come comes do does each enjoy ensure every everything excellent expect experience
  experienced expert family first for friendly from full fully get give gives giving good great guaranteed had happy has have
  having here high highest his honest how i if in include included includes including into is it its just keep know leading
  let like local locally look made make many me more most much my new now of offer offers offering on once one only or our ours
  own please plus professional proud proudly provide provided provides quality quick real reliable right same see set so
  some stand standard such sure team that the their them then there these they this those through to today together top
  trust trusted us use very want we well what when where which while who why with within yes
  you your yours aria class content currency data default description div double duration em export false footer function h1 h2
  h3 header heading href html id img import item items key label li link main meta name null object offer p paragraph section
  span string strong subtitle summary svg tbody td text th title tr true type ul url value width height br const
  let var schema org context property question answer not en au two popular`);

/** They tell apart what else goes by one name: a call-out, and one after hours. */
export const OCCASIONS = wordSet(
  'afterhours weekend night saturday sunday holiday emergency urgent commercial pensioner senior',
);
export const CASES = OCCASIONS.union(wordSet('hour metre month annual'));
/** Behind a price, they tell how much of a thing it buys. */
export const UNITS = wordSet('hour metre month mo annual week year yr user');

/** These name a thing only where nothing else does: "30 min $55", "Wills $330". */
const NAMES_ALONE = wordSet('minutes will');

/** A word in one form for all its endings: plumber, plumbers and plumbing. */
function stem(word: string): string {
  const single = word.replace(/(?<=[^s])s$/, '');
  const cut = single.replace(ENDINGS, '');
  return cut.length < 3 ? single : cut.replace(/(.)\1$/, '$1').replace(/y$/, 'i');
}

export function wordSet(text: string): ReadonlySet<string> {
  return new Set(
    joined(text)
      .match(/[a-z\d]+/g)
      ?.map(stem),
  );
}

function joined(text: string): string {
  return ONE_WORD.reduce(
    (known, [written, word]) => known.replaceAll(written, word),
    text.toLowerCase().replaceAll(/['’](?:s\b)?/g, ''),
  );
}

/** What a text speaks of, besides the words that are common where it stands. */
export function tellingWords(text: string, common: ReadonlySet<string>): Set<string> {
  const words = joined(text.replaceAll(/(?<=[a-z]{2})(?=[A-Z][a-z])/g, ' ')).match(/[a-z]{2,}/g) ?? [];
  const telling = new Set(words.map(stem).filter((word) => !SAY_NOTHING.has(word) && !common.has(word)));
  return telling.difference(UNITS).size > 1 ? telling.difference(NAMES_ALONE) : telling;
}

/** Names in a list of packages or tickets, where nothing else is said with a price. */
const TIERS = wordSet('basic double family standard');

/** What a price is called: "Standard $95" has a name, and "standard call-out $89" another one. */
export function namingWords(text: string, common: ReadonlySet<string>): ReadonlySet<string> {
  const telling = tellingWords(text, common);
  return telling.size > 0 ? telling : wordSet(text).intersection(TIERS);
}
