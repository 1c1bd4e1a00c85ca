/** Words that are written in several ways, and several that mean the same on the pages of a trade. */
const ONE_WORD: readonly (readonly [RegExp, string])[] = [
  [/(?<=\d)(?=[a-z]{2,}\b)/g, ' '],
  [/\bcall[\s-]?outs?\b/g, 'callout'],
  [/\block(?:ed)?[\s-]?outs?\b/g, 'lockout'],
  [
    /\b(?:after[\s-]?hours?|out[\s-]of[\s-]hours|(?:over ?|at )?nights?|night[\s-]?time|after \d ?pm)\b/g,
    'afterhours',
  ],
  [/\bday[\s-]?time\b/g, 'day'],
  [/\b(log|power)[\s-](?=(?:book|point)s?\b)/g, '$1'],
  [/\b(?:big|lge)\b/g, 'large'],
  [/\bsml\b/g, 'small'],
  [/\bcheck-?ups?\b/g, 'check'],
  [/\bfollow[\s-]?ups?\b/g, 'followup'],
  [/\bstarter\b/g, 'beginner'],
  [/\bmed\b/g, 'medium'],
  [/\bon top\b/g, ' '],
  [/\bwork(?:s|ed|manship)?\b|\blabou?r\b|\bcraftsmanship\b|\bjobs?\b/g, 'work'],
  [/\b(?:hourly|hrs?)\b|(?<=\/\s?)h\b/g, 'hour'],
  [/\bmob\b/g, 'mobile'],
  [/\b(annual|month|week|year)ly\b/g, '$1'],
  [/\byrs?\b/g, 'year'],
  [/\b(?:minutes?|mins?)\b/g, 'minute'],
  [/\bhalf an hour\b|\bhalf[\s-]hours?\b/g, '30 minute'],
  [/\b(?:an?|one) hour and a half\b/g, '90 minute'],
  [/\b(?:bbq|barbecues?)\b/g, 'barbecue'],
  [/\b(?:child|children|kids?)\b/g, 'kid'],
  [/\bbed(?:room)?s?\b|(?<=\d ?)brs?\b/g, ' bedroom'],
  [/\b(?:sq(?:uare)?\.? ?m(?:et(?:re|er)s?)?|m2)\b/g, 'sqm'],
  [/\bcu(?:bic)?\.? ?m(?:et(?:re|er)s?)?\b/g, 'm3'],
  [/\b20\d\d[ /-]\d\d\b/g, ' '],
  [/\bcyl\b/g, 'cylinder'],
  [/\breg\b/g, 'regular'],
  [/\b(mon|tue|wed|thu|fri|sat|sun)(?:s|nes|rs|ur)?(?:days?)?\b/g, '$1'],
  [/\brates?\b/g, 'price'],
  [/\bhols?\b/g, 'holiday'],
  [/\bxmas\b/g, 'christmas'],
  [/\bmice\b/g, 'mouse'],
  [/(?<=\d) ?c?m? ?[x×](?= ?\d)/g, 'x'],
  [/\be[\s-](?=[a-z]{3})/g, 'e'],
];
const ENDINGS = /(?:ations?|ances?|ements?|ments?|ings?|ians?|ions?|als?|ers?|ors?|ed|es|s|e)$/;

/** Each stands at its own place. */
export const NUMBERS = ' one two three four five six seven eight nine ten eleven twelve'.split(' ');

/** A word in one form for all its endings: plumber, plumbers and plumbing. */
export function stem(word: string): string {
  const single = word.replace(/(?<=[^s])s$/, '');
  const cut = single.replace(ENDINGS, '');
  return cut.length < 3 ? single : cut.replace(/(.)\1$/, '$1').replace(/y$/, 'i');
}

/** Of a heading, each price below it asks again. */
const written = new Map<string, string>();
const MOST_KEPT = 10_000;

/** A text in which the same is written in one way. */
export function inOneWay(text: string): string {
  if (!/[a-z\d]/i.test(text)) return '';
  if (written.size >= MOST_KEPT) written.clear();
  return written.getOrInsertComputed(text, () =>
    ONE_WORD.reduce(
      (known, [several, one]) => known.replaceAll(several, one),
      text
        .replaceAll(/(?<=[a-z]{2})(?=[A-Z][a-z])/g, ' ')
        .toLowerCase()
        .replaceAll(/['’](?:(?:s|ll|re|ve|d)\b)?/g, ''),
    ),
  );
}

export function wordSet(text: string): ReadonlySet<string> {
  return new Set(wordsOf(text).map(stem));
}

function wordsOf(text: string): string[] {
  return inOneWay(text).match(/[a-z]{2,}|\b[a-z]\d\b/g) ?? [];
}

/** What nothing can be told by: numbers, small words, praise, and what data is written with. */
const SAY_NOTHING = new Set([
  ...NUMBERS,
  ...`a about after all also always an and any are around as at be because been
  before best both brand but by can come comes depending do does each enjoy ensure every everything excellent expect experience
  experienced expert extra for friendly from get give gives giving go good great guaranteed had happy has have having here
  highest his honest how i if in include included includes including into is it its just keep know leading let like
  locally look made make many me more most much my nothing now of offer offers offering off on once one only or our ours out own please
  plus popular professional proud proudly provide provided provides quality real reliable right same see set size sizes so some
  stand still such sure take team that the their them then there these they this those through to today together too trusted up us use very want we well what when where which while who why with within yes you your yours
  apiece begin begins lot lots
  answer aria const content currency data description duration export false field heading href item key label let link name not
  question summary text title true type url value var`.split(/\s+/),
]);

/** What a text speaks of, besides the words that are common where it stands. */
export function tellingWords(text: string, common: ReadonlySet<string>): Set<string> {
  const words = wordsOf(text).filter((word) => !SAY_NOTHING.has(word));
  return new Set(words.map(stem)).difference(common);
}

/** Which of several is meant: the first lesson, or half a day. */
export const WHICH = wordSet(
  'a3 a4 a5 basic double existing family first full half high local low new quick single standard',
);
