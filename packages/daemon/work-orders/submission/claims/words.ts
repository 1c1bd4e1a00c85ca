/** What is written in several ways, and several things that mean the same on the pages of a trade. */
const ONE_WAY: readonly (readonly [RegExp, string])[] = [
  [/(?<=\d)(?=[a-z]{2,}\b)/g, ' '],
  [/\b(call|lock)(?:ed)?[\s-]?(outs?)\b/g, '$1$2'],
  [
    /\b(?:after[\s-]?hours?|out[\s-]of[\s-]hours|(?:over ?|at )?nights?|night[\s-]?time|after \d ?pm)\b/g,
    'afterhours',
  ],
  [/\b(check|day|e|follow|log|power)[\s-](?=(?:up|time|bike|scooter|book|point)s?\b)/g, '$1'],
  [/\bnon[ -](?=[a-z])/g, 'non'],
  [/\bfirst (?=(?:appointment|consult\w*|session|visit)s?\b)/g, 'initial '],
  [/\bon top\b/g, ' '],
  [/(?<=\/\s?)h\b/g, 'hour'],
  [/\b(annual|month|week|year)ly\b/g, '$1'],
  [/\bhalf(?: an)?[\s-]h(?:ou)?rs?\b/g, '30 minute'],
  [/\b(?:an? |one )?hour and a half\b/g, '90 minute'],
  [/(?<=\bfor )an hour\b/g, '60 minute'],
  [/(?<!\d[ -]?)\bmin\b/g, 'minimum'],
  [/\bbed(?:room)?s?\b|(?<=\d ?)brs?\b/g, ' bedroom'],
  [/\b(?:sq(?:uare)?\.? ?m(?:et(?:re|er)s?)?|m2)\b/g, 'sqm'],
  [/(?<=\d)[ -]?(?:lit(?:re|er)|ltr?)s?\b/g, 'l'],
  [/\bcu(?:bic)?\.? ?m(?:et(?:re|er)s?)?\b/g, 'm3'],
  [/\b(mon|tue|wed|thu|fri|sat|sun)(?:s|nes|rs|ur)?(?:days?)?\b/g, '$1'],
  [/(?<=\d) ?c?m? ?[x×](?= ?\d)/g, 'x'],
];
/** Each with those that stand for it. */
const SAME_WORDS = new Map(
  `barbecue bbq, beginner starter, check checkup, christmas xmas, cylinder cyl, day daytime, holiday hol, hour hourly hr,
  kid child children, large big lge, medium med, minute min, mobile mob, mouse mice, price rate, regular reg, small sml,
  vehicle car, work worked workmanship craftsmanship labour labor job, year yr`
    .split(',')
    .map((words) => words.trim().split(' '))
    .flatMap(([one, ...others]) => others.map((other) => [other, one!] as const)),
);
const ENDINGS = /(?:ations?|ances?|ements?|ments?|ings?|ians?|ions?|als?|er(?:s|y|ie)?|ors?|ed|es|s|e)$/;

/** Each stands at its own place. */
export const NUMBERS = ' one two three four five six seven eight nine ten eleven twelve'.split(' ');

/** A word in one form for all its endings: plumber, plumbers and plumbing. */
export function stem(word: string): string {
  const single = word.replace(/(?<=[^s])s$/, '');
  const cut = single.replace(ENDINGS, '');
  return cut.length < 3 ? single : cut.replace(/(.)\1$/, '$1').replace(/y$/, 'i');
}

const MOST_KEPT = 10_000;

/** Reads each text once: every price below a heading asks for that of the heading again. */
export function readOnce<Result>(read: (text: string) => Result): (text: string) => Result {
  const known = new Map<string, Result>();
  return (text) => {
    if (known.size >= MOST_KEPT) known.clear();
    return known.getOrInsertComputed(text, read);
  };
}

/** A text in which the same is written in one way. */
export const inOneWay = readOnce((text) =>
  ONE_WAY.reduce(
    (known, [several, one]) => known.replaceAll(several, one),
    text
      .replaceAll(/(?<=[a-z]{2})(?=[A-Z][a-z])/g, ' ')
      .toLowerCase()
      .replaceAll(/['’](?:(?:s|ll|re|ve|d)\b)?/g, ''),
  ).replaceAll(/[a-z]+/g, (word) => SAME_WORDS.get(word) ?? SAME_WORDS.get(word.replace(/s$/, '')) ?? word),
);

export function wordSet(text: string): ReadonlySet<string> {
  return new Set(wordsOf(text).map(stem));
}

function wordsOf(text: string): string[] {
  return inOneWay(text).match(/[a-z]{2,}|\b[a-z]\d\b/g) ?? [];
}

/** What nothing can be told by: numbers, small words, praise, and what data is written with. */
const SAY_NOTHING = new Set([
  ...NUMBERS,
  ...`a about after all also always an and answer any apiece are around as at be because been before begin begins best
  both brand but by can come comes depending do does each enjoy ensure every everything excellent expect experience
  experienced expert extra for friendly from get give gives giving go good great guaranteed had happy has have having
  here highest his honest how i if in include included includes including into is it its just keep know leading like
  locally look lot lots made make many me more most much my not nothing now of off offer offering offers on once only
  or our ours out own please plus popular professional proud proudly provide provided provides quality real reliable
  right same see set size sizes so some stand still such sure take team that the their them then there these they this
  those through to today together too trusted up us use very want was we well what when where which while who why with
  within yes you your yours
  aria const content currency data description duration export false field heading href item key label let link name
  question summary text title true type url value var`.split(/\s+/),
]);

/** What a text speaks of, besides the words that are common where it stands. */
export function tellingWords(text: string, common: ReadonlySet<string>): Set<string> {
  const words = wordsOf(text).filter((word) => !SAY_NOTHING.has(word));
  return new Set(words.map(stem)).difference(common);
}
