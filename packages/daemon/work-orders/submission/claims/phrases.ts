import { CASES, tellingWords } from './wording.ts';

/** Something that a text says, where it stands. */
export interface Said {
  /** As it is written. */
  extracted: string;
  /** One spelling for the same, however it is written. */
  value: string;
  start: number;
  end: number;
}

export interface Phrase {
  /** What the words with it speak of. */
  words: ReadonlySet<string>;
  /** What the one before it in the same piece speaks of: "Queen mattress $90, king $105" has two mattresses. */
  before: ReadonlySet<string>;
  /** Where it stands by itself: what stands before or after it, such as the name of a price. */
  around: ReadonlySet<string>;
  /** That name as it is written. */
  label: string;
  /** All that may name it, with sizes: its own words or, where it stands by itself, also those of two pieces above. */
  named: ReadonlySet<string>;
  text: string;
}

const NO_LABEL = { words: new Set<string>(), label: '' };
/** The other end of a range is no size. */
export const PRICES = /\$[\d,.]+/g;
const ENTRY_ENDS = '\n\n';
/** Pages are often stored as one line. */
const NEAR = 240;
const MOST_PIECES_AROUND = 3;
/** A full stop ends a sentence, except after words that are mostly cut short. */
const PIECE_ENDS =
  /[\n;|•·!?{}]|(?<!\b(?:lic|nos?|inc|incl|excl|approx|ph|tel|mob|vs|min|max|hrs?|yrs?|st|pty|ltd))\.(?=\s|["'<]|$)/gi;
/** What leads to the second price of "Bedrooms $450 to $650" or "between $450 and $650". */
const RANGE = /(?:\bbetween \$[\d,.]+ and|\$[\d,.]+\s?(?:[-–—]|(?:up )?to))\s?$/i;
const SPLITS = /,|\(|&|\/|\b(?:and|or|plus|then|but)\b/gi;
/** "Mobile:" or "After hours:" right before a number is its own, with no comma before it either. */
const LABEL_OR_END = /(?<![\w-])[A-Z][a-z]*(?: [a-z]+)?:\s*$|$/;
/** "Parts: 2 years" below "Warranty: 7 years" is no name for that, but has a term of its own. */
const ANOTHER_TERM = /:\s*\w+[\s-]+(?:year|month)s?\b/i;
/** With nothing but these, it stands by itself. */
const OF_A_FIELD =
  /\b(?:it['’]s|that['’]s|amount|and|at|aud|between|charge|content|costs?|fee|from|gst|guarantee[ds]?|inc(?:l(?:ud(?:ed|es|ing)|usive)?)?|is|it|just|label|licen[cs]e|now|number|only|per|phone|prices?|start(?:s|ing)?|tel|telephone|text|to|up|value|warranty|we|yes)\b/gi;

/**
 * The words that belong to each of several things said in one text, in its order: in "Call-out $89, hot water from
 * $1,850" each price has its own.
 */
export function phrasesOf(text: string, said: readonly Said[], common: ReadonlySet<string>): Phrase[] {
  const words = (from: number, to: number) => tellingWords(text.slice(from, to), common);
  const pieces = said.map(({ start, end }) => {
    return { from: pieceStart(text, start), to: pieceEnd(text, end), isFurther: false };
  });
  // In "Call-out $89, hot water $1,850" the words between two amounts speak of the second, in "$89 call-out, $1,850 hot
  // water" of the first. Which it is, the first amount of a piece tells.
  let areLabelsFirst = false;
  for (const [at, piece] of pieces.entries()) {
    const before = pieces[at - 1];
    const { start } = said[at]!;
    const endBefore = said[at - 1]?.end ?? 0;
    if (!before || endBefore <= piece.from) {
      areLabelsFirst = words(piece.from, start).size > 0;
      continue;
    }
    // Both ends of a range are said of the same.
    if (RANGE.test(text.slice(Math.max(before.from, start - NEAR), start))) {
      pieces[at] = before;
      continue;
    }
    const between = text.slice(endBefore, start);
    const splits = [...between.matchAll(SPLITS)].map(({ index }) => index);
    const split = areLabelsFirst ? splits[0] : splits.at(-1);
    const cut = endBefore + (split ?? (areLabelsFirst ? 0 : between.search(LABEL_OR_END)));
    before.to = Math.min(before.to, cut);
    piece.from = Math.min(cut, start);
    piece.isFurther = true;
  }
  /** A price above "Hot water: 5-year warranty" is that of hot water. */
  const areTerms = said.some(({ extracted }) => /\b(?:years?|months?|lifetime|for life)\b/i.test(extracted));
  /** Up to where the text has named those before. */
  let taken = 0;
  /**
   * What the nearest piece before it speaks of, or else the one after it. In "Phone: 08 9335 1234 | Mobile: 0412 345 678"
   * the first is no mobile phone. Where prices stand above their names, a name between two is the first one's.
   */
  const wordsBeside = (earlier: string, to: number, later: string) => {
    for (const piece of earlier.split(PIECE_ENDS).slice(-MOST_PIECES_AROUND).reverse()) {
      const found = tellingWords(piece, common);
      if (found.size > 0) return { words: found, label: piece.trim() };
    }
    let end = to;
    for (const piece of later.split(PIECE_ENDS).slice(0, MOST_PIECES_AROUND)) {
      if (areTerms && ANOTHER_TERM.test(piece)) break;
      end += piece.length + 1;
      const found = tellingWords(piece, common);
      if (found.size === 0) continue;
      taken = end;
      return { words: found, label: piece.trim() };
    }
    return NO_LABEL;
  };
  /** In an entry of a list, its own words come before those of its neighbours, also where they stand below. */
  const wordsAround = (earlier: string, to: number, next = text.length) => {
    const later = text.slice(to, Math.min(to + NEAR, next));
    const own = wordsBeside(earlier.split(ENTRY_ENDS).at(-1)!, to, later.split(ENTRY_ENDS)[0]!);
    return own.words.size > 0 ? own : wordsBeside(earlier, to, later);
  };
  /** A sentence can stand between a price and its name. */
  const namesIn = (earlier: string) => {
    const above = earlier
      .split(PIECE_ENDS)
      .filter((piece) => /[\w$]/.test(piece))
      .slice(-2);
    return tellingWords(above.join('\n'), common).union(sizes(above.join('\n')));
  };
  let last: ReadonlySet<string> = new Set();
  const phrases: Phrase[] = [];
  for (const [at, piece] of pieces.entries()) {
    if (piece === pieces[at - 1]) {
      phrases.push(phrases.at(-1)!);
      continue;
    }
    const { from, to, isFurther } = piece;
    const { start, end } = said[at]!;
    const own = words(from, to);
    const before = isFurther ? last : new Set<string>();
    // "Call-out $89, or $180 after hours" speaks of one thing twice.
    last = isFurther && own.size > 0 && own.isSubsetOf(CASES) ? own.union(last) : own;
    const rest = `${text.slice(from, start)} ${text.slice(end, to)}`;
    const isAlone = !/[a-z]{2}/i.test(rest.replaceAll(OF_A_FIELD, ''));
    const earlier = text.slice(Math.max(from - NEAR, taken, said[at - 1]?.end ?? 0), from);
    const beside = isAlone ? wordsAround(earlier, to, pieces[at + 1]?.from) : NO_LABEL;
    phrases.push({
      words: last,
      before,
      around: beside.words,
      label: beside.label,
      named: last.union(beside.words).union(isAlone ? namesIn(earlier) : sizes(rest)),
      text: text.slice(from, to).replaceAll(/\s+/g, ' ').trim(),
    });
  }
  return phrases;
}

/** "60 min massage" has a price of its own. */
function sizes(text: string): Set<string> {
  return new Set(text.replaceAll(PRICES, ' ').match(/\d+/g));
}

function pieceStart(text: string, at: number): number {
  const from = Math.max(at - NEAR, 0);
  const last = [...text.slice(from, at).matchAll(PIECE_ENDS)].at(-1);
  return last ? from + last.index + 1 : from;
}

function pieceEnd(text: string, at: number): number {
  const next = text.slice(at, at + NEAR).search(PIECE_ENDS);
  return next === -1 ? Math.min(at + NEAR, text.length) : at + next;
}
