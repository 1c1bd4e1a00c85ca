import { TRADE_WORDS } from './trade-searches.ts';

/**
 * Businesses are known by their names however a text parts their words, and whatever it does with "and", accents and the
 * legal form: "Harbourcityplumbing" is Harbour City Plumbing.
 */

/** What stands at the end of a company's name, and nobody says. */
const LEGAL_FORM = /(?: (?:pty|proprietary|ltd|limited|inc|p l))+$/i;
/** What leads to the name that people know: "Acme Holdings Pty Ltd T/A Harbour City Plumbing". */
const TRADING_AS = /^.* (?:trading as|t as?) /i;
/** Also as in "Sparkle 'n' Shine", but not in "A N Other". */
const AND = / (?:and|(?<=\S\S )n) /gi;
/** What people write in short or in full: "Wattle St Vet", "Mount Barker Dental" */
const SHORT_FORMS: readonly [RegExp, string][] = [
  [/\b(?:saint|street)\b/i, 'st'],
  [/\bst\b/i, 'saint'],
  [/\bst\b/i, 'street'],
  [/\bmount\b/i, 'mt'],
  [/\bmt\b/i, 'mount'],
];
/** What may follow a name in the same word: "Harbour City" is also "harbourcityplumbing". */
const TRADE = TRADE_WORDS.map((word) => word.replaceAll(' ', '').replace('*', '\\S*')).join('|');
const LONG_WORD = 5;
/** After a short word, a full stop mostly belongs to that. */
const SENTENCE_END = /\n|[!?]\s|(?<=\p{L}{5})\.\s/u;
/** A name goes on behind none of these: "Perth dentist: **Smith Dental** – Dentist, Perth" */
const NAME_END = /(?<=\p{L}{5})\.\s|\s\p{Pd}+\s|[^\p{L}\p{M}\p{N}\p{Zs}\p{Pd}'’&+./]/u;
/** What stands before a name with a capital, and is no part of it: "Try Salt & Vine." */
const LEADS_TO_NAME =
  /^(?:also|and|ask|at|book|both|call|choose|consider|contact|dr|for|from|if|is|like|see|the|try|use|visit|while|with|yes)$/i;

/**
 * Tells whether a title or a search has one of some names. With `longerNames`, one of a single word can be how a longer one
 * begins, as "penny" for Pennyfern.
 */
export function nameFinder(
  names: readonly string[],
  longerNames?: (word: string) => string,
): (text: string) => boolean {
  const sought = names.map(wordsOfName).filter((words) => words !== '');
  if (sought.length === 0) return () => false;
  // Who looks for "Outlaw Barbers" may type "outlaw barber".
  const spellings = sought.map((words) => spelt(words.replace(/(?<= .+[^s])s$/i, '')));
  const longer = longerNames ? sought.filter(isLongWord).map(longerNames) : [];
  const pattern = within([...spellings, ...longer].join('|'));
  return (text) => plainWords(text).search(pattern) >= 0;
}

/**
 * Tells which names some sentences have. Everyday words can stand in a row there as a name does, so it has to end with a
 * capital, unless it is known without one.
 */
export function namedIn(text: string): (name: string) => boolean {
  // No name goes on in the next sentence, unless it looks like two itself: "Sew What? Alterations".
  const sentences = text.split(SENTENCE_END).map(plainWords).join('\n');
  return (name) => {
    const sought = wordsOfName(name);
    if (sought === '') return false;
    const words = SENTENCE_END.test(name) ? plainWords(text) : sentences;
    const found = [...words.matchAll(within(spelt(sought)))];
    return found.some(([each]) => !endsSmall(each) || endsSmall(sought));
  };
}

/**
 * Tells which brand terms some sentences or a title have as names. Most are typed in small letters, so that only capitals
 * tell them from everyday words. With more of a name before it, it is another's: "Smith Family Dental" of "family dental".
 */
export function termIn(text: string): (term: string) => boolean {
  const parts = text.split(NAME_END).map(plainWords).join('\n');
  return (term) => {
    const sought = wordsOfName(term);
    // One word can be anybody's.
    if (!sought.includes(' ')) return false;
    const found = [...parts.matchAll(within(`(?:(\\S+) )?(${spelt(sought)})`))];
    return found.some(([, before = '', own = '']) => {
      const isWhole = !/^\p{Lu}/u.test(before) || LEADS_TO_NAME.test(before);
      return isWhole && /^\P{L}*\p{Lu}/u.test(own) && !endsSmall(own);
    });
  };
}

/** Tells whether a title is one of a business's names, and nothing more. */
export function titleTest(...names: readonly string[]): (title: string) => boolean {
  const whole = new RegExp(`^(?:${names.map((name) => spelt(wordsOfName(name))).join('|')})$`, 'i');
  return (title) => wordsOfName(title) !== '' && whole.test(wordsOfName(title));
}

/** What people know a business by. Empty for a name of which nothing is left to look for. */
export function wordsOfName(name: string): string {
  return (
    plainWords(name)
      .trim()
      .replace(TRADING_AS, '')
      .replace(LEGAL_FORM, '')
      // So the last in a list can begin.
      .replace(/^and /i, '')
      // "The Rocks" keeps its article.
      .replace(/^the (?=\S+ )/i, '')
  );
}

function plainWords(text: string): string {
  // So are most searches, and there are many.
  if (!/[^a-z\d ]| {2}/i.test(text)) return text;
  return text
    .normalize('NFD')
    .replaceAll(/['’\p{M}]/gu, '')
    .replaceAll(/[&+]/g, ' and ')
    .replaceAll(/[^\p{L}\p{Nd}]+/gu, ' ');
}

/** Whether the last word begins with a small letter. One that is a number doesn't count. */
function endsSmall(words: string): boolean {
  const last = words.split(' ').findLast((word) => !/^\p{N}/u.test(word)) ?? '';
  return /^\p{Ll}/u.test(last);
}

/** Each letter can be read in one way only, or some names would take for ever on some texts. */
function spelt(words: string): string {
  if (words.includes(' ')) {
    const spellings = [words, ...SHORT_FORMS.map(([form, other]) => words.replace(form, other))];
    const ways = spellings.flatMap((each) =>
      ['and', 'n', ''].map((and) => each.replaceAll(AND, and).replaceAll(' ', '')),
    );
    return [...new Set(ways)].map((letters) => [...letters].join(' ?')).join('|');
  }
  // Who writes a name in one, as domains are, may leave out "and" too.
  const gapAt = (at: number) => (/^and/i.test(words.slice(at)) ? ' ?' : '(?: and | )?');
  return [...words].map((letter, at) => (at === 0 ? letter : gapAt(at) + letter)).join('');
}

/** Of short words and of several, too much else begins alike: "Ace", "Fitzroy Physio". */
function isLongWord(words: string): boolean {
  return words.length >= LONG_WORD && !words.includes(' ');
}

/** Finds names that begin and end where words do, also with an "s" behind them: "Harbour City Plumbing's van". */
function within(names: string): RegExp {
  return new RegExp(`(?<!\\S)(?:${names})s?(?:${TRADE})?(?!\\S)`, 'gi');
}
