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

/** What is written with one of the things that a text says. */
export interface Phrase {
  /**
   * The line, or the part of a sentence, that it stands in: "hot water from $1,850". Where a price stands alone, the
   * heading or label that names it comes first: "Hot water: $1,850".
   */
  text: string;
  /** What of that stands before it, and what behind it. */
  before: string;
  behind: string;
  /** What its own line or part of a sentence speaks of. */
  ownWords: ReadonlySet<string>;
  /** The same with the words of what names it, where it stands alone. */
  words: ReadonlySet<string>;
  /** Those of the one before it in the same sentence: in "Queen mattress $90, king $105" both are mattresses. */
  wordsBefore: ReadonlySet<string>;
}

type Kind = Pick<ClaimKind, 'category' | 'common'>;

/** Also between the head of a table in Markdown and its first row, which that doesn't name. */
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
/** With nothing but these, a number or a term stands alone. */
const OF_A_FIELD =
  /\b(?:content|is|it|label|licen[cs]e|number|phone|tel|telephone|text|value|warranty|guarantee[ds]?)\b/gi;
/** "Per head" and "/m²" tell how much of a thing a price buys, and not of which. */
const PER = /^ ?(?:(?:\/|per\b|an?\b)\s?[a-z]+|each\b|pp\b|p\/h\b)/i;
const CASES_AND_LENGTHS = CASES.union(wordSet('minutes'));

/**
 * The words that belong to each of several things said in one text, in its order: in "Call-out $89, hot water from
 * $1,850" each price has its own. What stands alone is named by what stands around it.
 */
export function phrasesOf(text: string, said: readonly Said[], kind: Kind): Phrase[] {
  const pieces = piecesOf(text, said, kind);
  let wordsBefore: ReadonlySet<string> = new Set();
  /** Up to here, the text names those before. */
  let namedUpTo = 0;
  let levelOfCards: string | undefined;
  return pieces.map(({ from, to, isFurther, words, subject }, at) => {
    const { start, end } = said[at]!;
    const [before, behind] = [text.slice(from, start), text.slice(end, to)];
    const isPrice = kind.category === 'price';
    const isAlone = isPrice
      ? (isFurther ? words : subject).size === 0 &&
        !areInRow(text, pieces[at - 1], pieces[at]) &&
        !areInRow(text, pieces[at], pieces[at + 1])
      : !/[a-z]{2}/i.test(`${before} ${behind}`.replaceAll(OF_A_FIELD, ''));
    const above = text.slice(Math.max(from - NEAR, namedUpTo, said[at - 1]?.end ?? 0), from);
    const branch = kind.category === 'phone' && words.size === 0 ? placeAbove(above) : '';
    const card = isPrice && isAlone ? cardAbove(above, kind) : null;
    // The last card may have more prices below it, as a section has.
    const isOnCard = card && (card.level === levelOfCards || !isOfSection(text, end, said[at + 1]?.start));
    if (isOnCard) levelOfCards = card.level;
    let name = branch || (isOnCard ? card.name : '');
    if (isAlone && !name) {
      const below = text.slice(to, Math.min(to + NEAR, pieces[at + 1]?.from ?? text.length));
      const found = nameAround(above, below, kind);
      name = found.name.trim();
      namedUpTo = to + found.endBelow;
    }
    const heading = branch || (isPrice && name) ? `${name}: ` : '';
    const shared = isFurther ? wordsBefore : new Set<string>();
    // "Call-out $89, or $180 after hours" speaks of one thing twice.
    const ownWords = words.size > 0 && words.isSubsetOf(CASES) ? words.union(shared) : words;
    wordsBefore = ownWords;
    return {
      text: (heading + text.slice(from, to)).replaceAll(/\s+/g, ' ').trim(),
      before: (heading + before).trim(),
      behind: behind.trim(),
      ownWords,
      words:
        ownWords.size > 0
          ? ownWords.union(tellingWords(name, kind.common))
          : namingWordsIn(`${name}: ${text.slice(from, to)}`, kind),
      wordsBefore: shared,
    };
  });
}

/** Under names that stand side by side, nobody can tell which of the prices below is whose. */
function areInRow(text: string, one: Piece | undefined, next: Piece | undefined): boolean {
  if (one?.subject.size !== 0 || next?.subject.size !== 0) return false;
  return !/[a-z]/i.test(text.slice(one.end, next.start));
}

/** The place of the branch on whose card a number stands, which may have its address and hours in between. */
function placeAbove(above: string): string {
  return above.split(PIECE_ENDS).findLast(speaksOfPlace)?.trim() ?? '';
}

/** Whether the heading above has more than one price below it. */
function isOfSection(text: string, end: number, next: number | undefined): boolean {
  if (next === undefined) return false;
  const [, ...below] = text.slice(end, next).split('\n');
  return !below.some((line) => HEADING.test(line));
}

/** What a card is headed with, and what besides tells which of several its price is of, but not what describes it. */
function cardAbove(above: string, kind: Kind): { name: string; level: string } | null {
  const lines = above.split(ENTRY_ENDS).at(-1)!.split('\n');
  const speaksOf = (line: string) => tellingWords(line, kind.common);
  const top = lines.findLastIndex((line) => HEADING.test(line) && namingWordsIn(line, kind).size > 0);
  if (top === -1) return null;
  const heading = speaksOf(lines[top]!);
  // "Nights and weekends" below "After-hours call-out" only describes it.
  const telling = heading.isDisjointFrom(CASES) ? heading.union(CASES_AND_LENGTHS) : heading;
  const named = lines.slice(top).filter((line) => speaksOf(line).isSubsetOf(telling));
  return { name: named.join(' ').trim(), level: /^#*/.exec(lines[top]!)![0] };
}

interface Name {
  name: string;
  /** Where it ends in the text below; 0 if it stands above. */
  endBelow: number;
}

/** What names a thing that stands alone. The name comes before what describes it: sentences are passed over at first. */
function nameAround(above: string, below: string, kind: Kind): Name {
  const undescribed = (part: string) =>
    part.replaceAll(SENTENCE, (found) => (isCase(found, kind) ? found : ' '.repeat(found.length)));
  // In an entry of a list, its own words come before those of its neighbours, also where they stand below.
  const [ownAbove, ownBelow] = [above.split(ENTRY_ENDS).at(-1)!, below.split(ENTRY_ENDS)[0]!];
  const own = nearestName(undescribed(ownAbove), undescribed(ownBelow), kind);
  return own.name ? own : nearestName(above, below, kind);
}

/** The nearest piece above that speaks of something, or else the first below. */
function nearestName(above: string, below: string, kind: Kind): Name {
  const isName = (piece: string) => namingWordsIn(piece, kind).size > 0;
  const named = above.split(PIECE_ENDS).filter(isName);
  if (named.length > 0) {
    // "Call-out", then "After hours.", then "$180" speaks of one thing.
    return { name: named.slice(named.findLastIndex((piece) => !isCase(piece, kind))).join(' '), endBelow: 0 };
  }
  const pieces = below.split(PIECE_ENDS);
  const at = pieces.findIndex(isName);
  const name = pieces[at] ?? '';
  if (kind.category === 'warranty' && ANOTHER_TERM.test(name)) return { name: '', endBelow: 0 };
  return { name, endBelow: pieces.slice(0, at + 1).join(' ').length };
}

/** What a piece can name a thing by. "Standard" and "Family" name a price where nothing else does. */
function namingWordsIn(piece: string, { category, common }: Kind): ReadonlySet<string> {
  return category === 'price' ? namingWords(piece, common) : tellingWords(piece, common);
}

/** Whether it only says when or for how long, such as "After hours." */
function isCase(piece: string, { common }: Kind): boolean {
  return tellingWords(piece, common).isSubsetOf(CASES_AND_LENGTHS);
}

/** The part of a line or sentence that speaks of one of the things said in it. */
interface Piece {
  from: number;
  to: number;
  /** Where the thing itself stands in it, a price with its "per head". */
  start: number;
  end: number;
  /** Another one comes before it in the same sentence or line. */
  isFurther: boolean;
  /** What it speaks of. */
  words: ReadonlySet<string>;
  /** The same without the thing itself. */
  subject: ReadonlySet<string>;
}

function piecesOf(text: string, said: readonly Said[], { category, common }: Kind): Piece[] {
  const pieces = said.map(({ start, end: written }) => {
    const [per = ''] = (category === 'price' && PER.exec(text.slice(written, written + 20))) || [];
    const end = written + per.length;
    return { from: pieceStart(text, start), to: pieceEnd(text, end), start, end, isFurther: false };
  });
  // In "Call-out $89, hot water $1,850" the words between two amounts speak of the second, in "$89 call-out, $1,850 hot
  // water" of the first. Which it is, the first amount of a piece tells.
  let areLabelsFirst = false;
  for (const [at, piece] of pieces.entries()) {
    const before = pieces[at - 1];
    const { start } = piece;
    const endBefore = before?.end ?? 0;
    if (!before || endBefore <= piece.from) {
      const isTold = (part: string) => tellingWords(part, common).size > 0;
      // In "$89, nights and weekends $180" the first has no words at all.
      const [behind] = text.slice(piece.end, piece.to).split(',');
      areLabelsFirst = isTold(text.slice(piece.from, start)) || !isTold(behind!);
      continue;
    }
    const between = text.slice(endBefore, start);
    const splits = [...between.matchAll(SPLITS)].map(({ index }) => index);
    const split = areLabelsFirst ? splits[0] : splits.at(-1);
    const cut = endBefore + (split ?? (areLabelsFirst ? 0 : between.search(LABEL_OR_END)));
    before.to = cut;
    piece.from = cut;
    piece.isFurther = true;
  }
  return pieces.map((piece) => ({
    ...piece,
    words: tellingWords(text.slice(piece.from, piece.to), common),
    subject: tellingWords(
      `${text.slice(piece.from, piece.start)} ${text.slice(piece.end, piece.to)}`,
      common,
    ),
  }));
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
