import { knownNames } from './known-names.ts';
import type { LinedText } from './lined-text.ts';
import {
  type Alone,
  type Kind,
  namesAround,
  namingWordsIn,
  PIECE_ENDS,
  wordsAround,
} from './names-around.ts';
import { speaksOfPlace } from './suburb-names.ts';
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
  /** Its name is marked as one, or known to the facts. */
  isNamed: boolean;
  /** It stands below other words than its name, which may only be a part of what it is for: it contradicts no fact. */
  isGuess: boolean;
}

/** Pages are often stored as one line. */
const NEAR = 240;
const SPLITS = /,|\((?![^()]*\))|&|\/|\b(?:and|or|plus|then|but)\b/gi;
/** "Mobile:" or "After hours:" right before a number is its own, with no comma before it either. */
const LABEL_OR_END = /(?<![\w-])[A-Z][a-z]*(?: [a-z]+)?:\s*$|$/;
/** With nothing but these, a number or a term stands alone. */
const OF_A_FIELD =
  /\b(?:content|is|it|label|licen[cs]e|number|phone|tel|telephone|text|value|warranty|guarantee[ds]?)\b/gi;
/** What comes behind it tells more, or of something else. */
export const ASIDE = /[,:(&+]|\s-\s|\b(?:and|but|free|incl\w*|no|plus|with|without)\b/i;
/** "Per head" and "/m²" tell how much of a thing a price buys, and not of which. */
const PER = /^(?:[ ,]*(?:(?:\/|per\b|an?\b) ?[a-z]+|(?:AUD|each|(?:monthly|yearly)(?! [a-z])|pp|p\/h)\b))+/i;

/** What "field_price" or "subheader" are called besides tells nothing of what the price is for. */
const PRICE_FIELD =
  /^\s*["']?[\w@:.$[\]-]*(?:price|header)[\w\]-]*["']?\s?[:=]>?\s?["'`{]?\$?[\d,.]+["'`}]?\s*$/i;

/**
 * The words that belong to each of several things said in one text, in its order: in "Call-out $89, hot water from
 * $1,850" each price has its own. What stands alone is named by what stands around it.
 */
export function phrasesOf(lined: LinedText, said: readonly Said[], kind: Kind): Phrase[] {
  const { text } = lined;
  const isPrice = kind.category === 'price';
  const pieces = piecesOf(text, said, kind);
  const alone = pieces.map((piece, at): Alone | null => {
    const { from, to, start, end, isFurther, words, subject } = piece;
    const isAlone = isPrice
      ? (isFurther ? words : subject).size === 0 &&
        !areInRow(lined, pieces[at - 1], piece) &&
        !areInRow(lined, piece, pieces[at + 1])
      : !/[a-z]{2}/i.test(`${text.slice(from, start)} ${text.slice(end, to)}`.replaceAll(OF_A_FIELD, ''));
    return isAlone
      ? {
          value: said[at]!.value,
          line: lined.lineAt(start),
          from,
          to,
          after: Math.max(from - NEAR, said[at - 1]?.end ?? 0),
          before: Math.min(to + NEAR, pieces[at + 1]?.from ?? text.length),
        }
      : null;
  });
  const names = isPrice
    ? namesAround(
        lined,
        alone.filter((each) => each !== null),
        kind,
      )
    : new Map<number, string>();
  const knownNameOf = knownNames(lined, said, kind);
  let wordsBefore: ReadonlySet<string> = new Set();
  return pieces.map((piece, at) => {
    const { start, end } = said[at]!;
    const { isFurther, subject } = piece;
    let { from, to, words } = piece;
    const above = text.slice(Math.max(from - NEAR, said[at - 1]?.end ?? 0), from);
    const branch = kind.category === 'phone' && words.size === 0 ? placeAbove(above) : '';
    const its = alone[at];
    const marked = its && names.get(its.line);
    const hasSubject = (isFurther ? words : subject).size > 0;
    const isField =
      PRICE_FIELD.test(text.slice(from, to)) &&
      !kind.knownNames?.some((name) => name.isSubsetOf(piece.words));
    const known = isPrice && !marked && (isField || !hasSubject) ? knownNameOf(at) : '';
    if (known && isField) [from, to, words] = [start, end, new Set()];
    const around = its && !marked ? wordsAround(lined, its, kind) : '';
    const others = tellingWords(`${text.slice(piece.from, from)} ${around}`, kind.common);
    const name = branch || marked || known || around;
    const heading = branch || (isPrice && name) ? `${name}: ` : '';
    const shared = isFurther ? wordsBefore : new Set<string>();
    // "Call-out $89, or $180 after hours" speaks of one thing twice.
    const ownWords = words.size > 0 && words.isSubsetOf(CASES) ? words.union(shared) : words;
    wordsBefore = ownWords;
    const [before, behind] = [text.slice(from, start), text.slice(end, to)];
    return {
      text: (heading + text.slice(piece.from, piece.to)).replaceAll(/\s+/g, ' ').trim(),
      before: (heading + before).trim(),
      behind: behind.trim(),
      ownWords,
      // "Nothing on top" behind a price is no part of what it is for.
      words:
        ownWords.size > 0
          ? (marked ? ownWords.intersection(CASES) : ownWords).union(tellingWords(name, kind.common))
          : namingWordsIn(`${name}: ${text.slice(from, to)}`, kind),
      wordsBefore: shared,
      isNamed: Boolean(marked || known),
      isGuess: known !== '' && !others.isSubsetOf(tellingWords(known, kind.common)),
    };
  });
}

/** Under names that stand side by side, nobody can tell which of the prices below is whose. */
function areInRow(lined: LinedText, one: Piece | undefined, next: Piece | undefined): boolean {
  const { text, lines } = lined;
  if (one?.subject.size !== 0 || next?.subject.size !== 0) return false;
  // What comes behind a card is none of its prices.
  const isBehindBox = lines[lined.lineAt(next.start)]!.level < lines[lined.lineAt(one.start)]!.level;
  return !isBehindBox && !/[a-z]/i.test(text.slice(one.end, next.start));
}

/** The place of the branch on whose card a number stands, which may have its address and hours in between. */
function placeAbove(above: string): string {
  return above.split(PIECE_ENDS).findLast(speaksOfPlace)?.trim() ?? '';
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
    const [per = ''] = (category === 'price' && PER.exec(text.slice(written, written + 40))) || [];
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
    subject: tellingWords(text.slice(piece.from, piece.start), common).union(
      tellingWords(text.slice(piece.end, piece.to).split(ASIDE)[0]!, common).difference(CASES),
    ),
  }));
}

export function pieceStart(text: string, at: number): number {
  const from = Math.max(at - NEAR, 0);
  const last = [...text.slice(from, at).matchAll(PIECE_ENDS)].at(-1);
  return last ? from + last.index + 1 : from;
}

function pieceEnd(text: string, at: number): number {
  const next = text.slice(at, at + NEAR).search(PIECE_ENDS);
  return next === -1 ? Math.min(at + NEAR, text.length) : at + next;
}
