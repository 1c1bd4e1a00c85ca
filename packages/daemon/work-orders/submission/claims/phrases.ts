import type { ClaimKind } from './claim-kinds.ts';
import { speaksOfPlace } from './suburb-names.ts';
import { CASES, namingWords, tellingWords, wordSet } from './wording.ts';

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
  /** What is written with it. Where a price stands by itself, its name comes first, such as a heading. */
  text: string;
  /** The parts of that before it and behind it. */
  before: string;
  behind: string;
  /** What the words with it speak of. */
  own: ReadonlySet<string>;
  /** The same with those of its name, where it stands by itself. */
  words: ReadonlySet<string>;
  /** What the one before it in the same piece speaks of: "Queen mattress $90, king $105" has two mattresses. */
  shared: ReadonlySet<string>;
}

/** So do the heads of tables in Markdown, which are no names of the first row. */
const ENTRY_ENDS = /\n\n|-{3}/;
/** It describes what is named above it. */
const SENTENCE = /^[^\n\d]*[.!]["',)]*$/gm;
/** The heading of a card, also in the data that it is made from. */
const HEADING = /^(?:#|[\s{"'-]*(?:name|title)["']?\s?[:=])/i;
/** Pages are often stored as one line. */
const NEAR = 240;
/** A full stop ends a sentence, except after words that are mostly cut short. */
const PIECE_ENDS =
  /[\n;|•·!?{}]|(?<!\b(?:lic|nos?|inc|incl|excl|approx|ph|tel|mob|vs|min|max|hrs?|yrs?|st|pty|ltd))\.(?=\s|["'<]|$)/gi;
const SPLITS = /,|\((?![^()]*\))|&|\/|\b(?:and|or|plus|then|but)\b/gi;
/** "Mobile:" or "After hours:" right before a number is its own, with no comma before it either. */
const LABEL_OR_END = /(?<![\w-])[A-Z][a-z]*(?: [a-z]+)?:\s*$|$/;
/** "Parts: 2 years" below "Warranty: 7 years" is no name for that, but has a term of its own. */
const ANOTHER_TERM = /:\s*\w+[\s-]+(?:year|month)s?\b/i;
/** With nothing but these, a number or a term stands by itself. */
const OF_A_FIELD =
  /\b(?:content|is|it|label|licen[cs]e|number|phone|tel|telephone|text|value|warranty|guarantee[ds]?)\b/gi;
/** "Per head" and "/m²" tell how much of a thing a price buys, and not of which. */
const PER = /^ ?(?:(?:\/|per\b|an?\b)\s?[a-z]+|each\b|pp\b|p\/h\b)/i;
const CASES_AND_LENGTHS = CASES.union(wordSet('minutes'));

/**
 * The words that belong to each of several things said in one text, in its order: in "Call-out $89, hot water from
 * $1,850" each price has its own. What stands by itself is named by what stands around it.
 */
export function phrasesOf(
  text: string,
  said: readonly Said[],
  { category, common }: Pick<ClaimKind, 'category' | 'common'>,
): Phrase[] {
  const speaksOf = (part: string) => tellingWords(part, common);
  const isPrice = category === 'price';
  const amounts = said.map(({ start, end }) => {
    const [per = ''] = (isPrice && PER.exec(text.slice(end, end + 20))) || [];
    return { start, end: end + per.length };
  });
  const pieces = piecesOf(text, amounts, speaksOf);
  /** What is said with each besides. */
  const names = pieces.map(({ from, to }, at) =>
    speaksOf(`${text.slice(from, amounts[at]!.start)} ${text.slice(amounts[at]!.end, to)}`),
  );
  /** Under names that stand side by side, nobody can tell which of several prices is whose. */
  const isInRow = (one: number) =>
    names[one]?.size === 0 &&
    names[one + 1]?.size === 0 &&
    !/[a-z]/i.test(text.slice(amounts[one]!.end, amounts[one + 1]!.start));

  const namesOf = (part: string) => (isPrice ? namingWords(part, common) : speaksOf(part));
  const isName = (piece: string) => namesOf(piece).size > 0;
  const isCase = (piece: string) => speaksOf(piece).isSubsetOf(CASES_AND_LENGTHS);
  /** Up to where the text has named those before. */
  let named = 0;
  /** The nearest piece above that speaks of something, or else the first below. */
  const nameIn = (earlier: string, to: number, later: string) => {
    const above = earlier.split(PIECE_ENDS).filter(isName);
    // "Call-out", then "After hours.", then "$180" speaks of one thing.
    if (above.length > 0) return above.slice(above.findLastIndex((piece) => !isCase(piece))).join(' ');
    const below = later.split(PIECE_ENDS);
    const at = below.findIndex(isName);
    if (at === -1 || (category === 'warranty' && ANOTHER_TERM.test(below[at]!))) return '';
    named = to + below.slice(0, at + 1).join(' ').length;
    return below[at]!;
  };
  let levelOfCards: string | undefined;
  /** What a card is headed with, and what besides tells which of several the price is of, but not what describes it. */
  const cardName = (above: string, at: number) => {
    const lines = above.split('\n');
    const top = lines.findLastIndex((line) => HEADING.test(line) && isName(line));
    if (top === -1) return '';
    const [level] = /^#*/.exec(lines[top]!)!;
    const [, ...below] = text.slice(said[at]!.end, said[at + 1]?.start).split('\n');
    // The heading of a section has more than one price below it, and so has that of the last card.
    if (said[at + 1] && level !== levelOfCards && !below.some((line) => HEADING.test(line))) return '';
    levelOfCards = level;
    const heading = speaksOf(lines[top]!);
    // "Nights and weekends" below "After-hours call-out" only describes it.
    const telling = heading.isDisjointFrom(CASES) ? heading.union(CASES_AND_LENGTHS) : heading;
    return lines
      .slice(top)
      .filter((line) => speaksOf(line).isSubsetOf(telling))
      .join(' ');
  };
  const nameOf = (at: number) => {
    const { from, to } = pieces[at]!;
    const earlier = text.slice(Math.max(from - NEAR, named, said[at - 1]?.end ?? 0), from);
    const later = text.slice(to, Math.min(to + NEAR, pieces[at + 1]?.from ?? text.length));
    const undescribed = (part: string) =>
      part.replaceAll(SENTENCE, (found) => (isCase(found) ? found : ' '.repeat(found.length)));
    // In an entry of a list, its own words come before those of its neighbours, also where they stand below.
    const [ownAbove, ownBelow] = [earlier.split(ENTRY_ENDS).at(-1)!, later.split(ENTRY_ENDS)[0]!];
    return (
      (isPrice && cardName(ownAbove, at)) ||
      nameIn(undescribed(ownAbove), to, undescribed(ownBelow)) ||
      nameIn(earlier, to, later)
    );
  };
  /** The place of the branch on whose card a number stands, which may have its address and hours in between. */
  const placeAbove = (at: number) => {
    const { from } = pieces[at]!;
    const earlier = text.slice(Math.max(from - NEAR, said[at - 1]?.end ?? 0), from);
    return earlier.split(PIECE_ENDS).findLast(speaksOfPlace) ?? '';
  };

  let last: ReadonlySet<string> = new Set();
  return pieces.map(({ from, to, isFurther }, at) => {
    const { start, end } = said[at]!;
    const own = speaksOf(text.slice(from, to));
    const [before, behind] = [text.slice(from, start), text.slice(end, to)];
    const isAlone = isPrice
      ? (isFurther ? own : names[at]!).size === 0 && !isInRow(at - 1) && !isInRow(at)
      : !/[a-z]{2}/i.test(`${before} ${behind}`.replaceAll(OF_A_FIELD, ''));
    const branch = category === 'phone' && own.size === 0 ? placeAbove(at).trim() : '';
    const name = branch || (isAlone ? nameOf(at).trim() : '');
    const heading = branch || (isPrice && name) ? `${name}: ` : '';
    const shared = isFurther ? last : new Set<string>();
    // "Call-out $89, or $180 after hours" speaks of one thing twice.
    last = isFurther && own.size > 0 && own.isSubsetOf(CASES) ? own.union(last) : own;
    return {
      text: (heading + text.slice(from, to)).replaceAll(/\s+/g, ' ').trim(),
      before: (heading + before).trim(),
      behind: behind.trim(),
      own: last,
      words: last.size > 0 ? last.union(speaksOf(name)) : namesOf(`${name}: ${text.slice(from, to)}`),
      shared,
    };
  });
}

interface Piece {
  from: number;
  to: number;
  /** Another one comes before it in the same sentence or line. */
  isFurther: boolean;
}

function piecesOf(
  text: string,
  said: readonly Pick<Said, 'start' | 'end'>[],
  speaksOf: (part: string) => Set<string>,
): Piece[] {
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
      areLabelsFirst = speaksOf(text.slice(piece.from, start)).size > 0;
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
  return pieces;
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
