import type { ShownLine } from './boxed-lines.ts';
import type { ClaimKind } from './claim-kinds.ts';
import type { LinedText } from './lined-text.ts';
import { CASES, namingWords, OCCASIONS, tellingWords } from './wording.ts';

export interface Kind extends Pick<ClaimKind, 'category' | 'common'> {
  /** What the facts call things, where a text is held against them. */
  knownNames?: readonly ReadonlySet<string>[];
}

/** Something in a text without a word of its own. */
export interface Alone {
  value: string;
  line: number;
  /** The part of its line that speaks of it. */
  from: number;
  to: number;
  /** How far around it the text speaks of nothing else. */
  after: number;
  before: number;
}

/** A full stop ends a sentence, except after words that are mostly cut short. */
export const PIECE_ENDS =
  /[\n;|•·!?{}]|(?<!\b(?:lic|nos?|inc|incl|excl|approx|ph|tel|mob|vs|min|max|hrs?|yrs?|st|pty|ltd))\.(?=\s|["'<]|$)/gi;
/** It describes what is named above it, or leads to its picture. */
const SENTENCE = /^(?:[^\n\d]*[.!]|.*\/\S*)["',)]*$/gm;
/** "Parts: 2 years" below "Warranty: 7 years" is no name for that, but has a term of its own. */
const ANOTHER_TERM = /:\s*\w+[\s-]+(?:year|month)s?\b/i;

/** In characters: further up, a heading stands over more than one thing. */
const FAR = 400;
const MOST_HEADINGS = 4;
/** In lines, to either side. No entry has more. */
const LONGEST_ENTRY = 40;

/** What prices without a word of their own are called, by their lines. */
export function namesAround(
  text: LinedText,
  prices: readonly Alone[],
  kind: Kind,
): ReadonlyMap<number, string> {
  const { lines, starts } = text;
  const canName = lines.map(({ name }) => {
    if (name === null) return false;
    const called = name.by === 'field' ? withoutSentences(name.text, kind) : name.text;
    return namingWordsIn(called, kind).size > 0;
  });
  for (const { line } of prices) canName[line] = false;
  const names = new Map<number, string>();
  let unnamed = [...prices];
  for (let round = 0; round < MOST_HEADINGS && unnamed.length > 0; round += 1) {
    const named = unnamed.flatMap((price) => {
      const line = nameOfEntry(lines, price.line, canName);
      if (line === null) return [];
      return { line, price, name: withOccasion(lines[line]!.name!.text, lines, line, price.line, kind) };
    });
    unnamed = [];
    for (const [name, its] of Map.groupBy(named, (each) => each.name)) {
      // What stands over several prices is the heading of a section, or is said of each.
      const isOfSeveral = new Set(its.map(({ price }) => price.value)).size > 1;
      for (const { line, price } of its) {
        const end = starts[line]! + lines[line]!.text.length;
        const isFar = lines[line]!.name!.by === 'heading' && price.from - end > FAR;
        if (!isOfSeveral && !isFar) names.set(price.line, name);
        else {
          canName[line] = false;
          unnamed.push(price);
        }
      }
    }
  }
  return names;
}

/** The line that names the innermost box around a price that has a name. */
function nameOfEntry(lines: readonly ShownLine[], price: number, canName: readonly boolean[]): number | null {
  for (const { first, end, level } of boxesAround(lines, price)) {
    const named: number[] = [];
    for (let line = first; line < end; line += 1)
      if (canName[line] && lines[line]!.name!.within <= level) named.push(line);
    const heading = named.findLast((line) => line < price && lines[line]!.name!.by === 'heading');
    const own = named.find((line) => !lines[line]!.name!.isPart);
    if (named.length > 0) return heading ?? own ?? named[0]!;
  }
  return null;
}

/** The boxes around a line as the lines that they hold, from the innermost on. */
export function* boxesAround(
  lines: readonly ShownLine[],
  at: number,
): Generator<{ first: number; end: number; level: number }> {
  let [first, end] = [at, at + 1];
  const above = () => (first > Math.max(at - LONGEST_ENTRY, 0) ? lines[first]!.level : -1);
  const below = () => (end < at + LONGEST_ENTRY ? (lines[end]?.level ?? -1) : -1);
  for (let level = Number.POSITIVE_INFINITY; level >= 0; level = Math.max(above(), below())) {
    while (above() >= level) first -= 1;
    while (below() >= level) end += 1;
    yield { first, end, level };
  }
}

/** A name with the occasion below it: "Call-out", then "After hours." */
export function withOccasion(
  text: string,
  lines: readonly ShownLine[],
  name: number,
  price: number,
  { common }: Kind,
): string {
  // "Nights and weekends" below "After-hours call-out" only describes it.
  if (!tellingWords(text, common).isDisjointFrom(OCCASIONS)) return text;
  const occasions = lines.slice(name + 1, price).filter((line) => {
    const words = tellingWords(line.text, common);
    return words.size > 0 && words.isSubsetOf(OCCASIONS);
  });
  return [text, ...occasions.map((line) => line.text)].join(' ');
}

/**
 * The words around something that name it, where no line does so by its form. The name comes before what describes it:
 * sentences are passed over at first.
 */
export function wordsAround({ text, lines, starts }: LinedText, alone: Alone, kind: Kind): string {
  const before = text.slice(Math.max(starts[alone.line]!, alone.after), alone.from);
  const own = nearestName(before, '', kind);
  if (own) return own;
  for (const { first, end } of boxesAround(lines, alone.line)) {
    const [from, to] = [starts[first]!, starts[end] ?? text.length];
    const above = withoutSentences(text.slice(Math.max(from, alone.after), alone.from), kind);
    const below = withoutSentences(text.slice(alone.to, Math.min(to, alone.before)), kind);
    const isOnly = alone.after <= from && to <= alone.before + 1;
    const pieces = isOnly
      ? above.split(PIECE_ENDS).filter((piece) => namingWordsIn(piece, kind).size > 0)
      : [];
    const thing = pieces.find((piece) => !isCase(piece, kind));
    const name = thing
      ? [thing, ...pieces.filter((piece) => isCase(piece, kind))].join(' ').trim()
      : nearestName(above, below, kind);
    if (name || (from <= alone.after && to >= alone.before)) return name;
  }
  return '';
}

function withoutSentences(part: string, kind: Kind): string {
  return part.replaceAll(SENTENCE, (found) => (isCase(found, kind) ? found : ' '.repeat(found.length)));
}

/** The nearest piece above that speaks of something, or else the first below. */
function nearestName(above: string, below: string, kind: Kind): string {
  const isName = (piece: string) => namingWordsIn(piece, kind).size > 0;
  const named = above.split(PIECE_ENDS).filter(isName);
  if (named.length > 0) {
    // "Call-out", then "After hours.", then "$180" speaks of one thing.
    const first = named.findLastIndex((piece) => !isCase(piece, kind));
    return named.slice(first).join(' ').trim();
  }
  const name = below.split(PIECE_ENDS).find(isName)?.trim() ?? '';
  return kind.category === 'warranty' && ANOTHER_TERM.test(name) ? '' : name;
}

/** What a piece can name a thing by. "Standard" and "Family" name a price where nothing else does. */
export function namingWordsIn(piece: string, { category, common }: Kind): ReadonlySet<string> {
  return category === 'price' ? namingWords(piece, common) : tellingWords(piece, common);
}

/** Whether it only says when or for how long, such as "After hours." */
function isCase(piece: string, { common }: Kind): boolean {
  return tellingWords(piece, common).isSubsetOf(CASES);
}
