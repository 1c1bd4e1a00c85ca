import type { Page } from './page.ts';
import type { PageLine } from './page-lines.ts';

/** Something that a text says, where it stands. */
export interface Said {
  /** As it is written. */
  extracted: string;
  /** One spelling for the same, however it is written. */
  value: string;
  start: number;
  end: number;
}

/** The same with the words that belong to it: those that stand nearer to it than to another one. */
export interface Phrase extends Said {
  /** Its part of a sentence or line, as far as it stands before it, and behind it. */
  before: string;
  behind: string;
  /** Another one comes before it in the same sentence. */
  isFurther: boolean;
  /** Where it stands alone, the lines that may name it, the likeliest first. */
  labels: readonly string[];
  /** The sentence that it answers or refers back to. */
  question: string;
  /** Further lines of its entry. */
  around: readonly string[];
}

/** Where a sentence or an entry ends. A full stop doesn't end it after words that are mostly cut short. */
const ENDS =
  /[\n;|•·!?{}]|(?<!\b(?:lic|nos?|inc|incl|excl|approx|ph|tel|mob|vs|min|max|hrs?|yrs?|st|pty|ltd))\.(?=\s|["'<]|$)/gi;
/** In characters: pages are often stored as one line. */
const LONGEST = 240;
/** What sets apart the words between two things in one sentence, the widest first. */
const SIGNS = [
  /(?<![\w-])[A-Z][a-z]*(?: [a-z]+)?:\s*$/g,
  /[,;(]| - /g,
  /[&+]| \/ |\b(?:and|but|or|plus|then)\b/gi,
];

/** Whether words tell what something is, and what can do so where nothing else does: "30 minutes", "Standard". */
export interface Naming {
  speaks(text: string): boolean;
  canName(text: string): boolean;
  /** "It's $89" speaks of what the sentence before does. */
  refersBack: boolean;
}

/** What belongs to each of several things in a text, in its order. */
export function phrasesOf(page: Page, said: readonly Said[], naming: Naming): Phrase[] {
  const { speaks, canName, refersBack } = naming;
  const { text, lines } = page;
  const parts = partsOf(text, said, naming);
  const places = linesOf(said, lines);
  const phrases: Phrase[] = [];
  let question = '';
  let heading: readonly string[] = [];
  let read = 0;
  for (const [at, each] of said.entries()) {
    const { from, to, isFurther } = parts[at]!;
    const place = places[at]!;
    const [before, behind] = [text.slice(from, each.start), text.slice(each.end, to)];
    const own = `${before}$${behind}`;
    for (; read < place; read += 1) if (lines[read]!.isLabel) heading = [lines[read]!.text];
    const last = phrases.at(-1);
    if (!isFurther) question = sentenceBefore(text, from, refersBack && !speaks(own));
    let labels: readonly string[] = [];
    let around: readonly string[] = [];
    if (isFurther && !speaks(own)) labels = speaks(last!.before) ? [last!.before] : last!.labels;
    else if (question && !canName(own)) labels = [question];
    else if (!question && !speaks(own)) {
      const first = at === 0 ? 0 : widestGap(lines, places[at - 1]!, place);
      const end = at === said.length - 1 ? lines.length : widestGap(lines, place, places[at + 1]!);
      const entry = entryOf(lines, place, first, end, naming);
      labels = entry.labels;
      around = entry.around;
    } else if (!question) {
      // "Men" may stand below "Cut", and again below "Colour".
      around = heading;
    }
    phrases.push({ ...each, before, behind, isFurther, labels, question, around });
  }
  return phrases;
}

/** The line of each, in their order. */
function linesOf(said: readonly Said[], lines: readonly PageLine[]): number[] {
  let [line, end] = [0, lines[0]?.text.length ?? 0];
  return said.map(({ start }) => {
    while (start > end) {
      line += 1;
      end += lines[line]!.text.length + 1;
    }
    return line;
  });
}

/** The question that a sentence answers or, where that only refers to it, whatever the line says before. */
function sentenceBefore(text: string, from: number, isReferred: boolean): string {
  const before = text.slice(Math.max(from - LONGEST, 0), from);
  const [, sentences = '', end] = /^(.*?)([?.!;])["'*]*\s*$/s.exec(before) ?? [];
  const isRight = end === '?' || (isReferred && end !== undefined && !before.endsWith('\n'));
  return isRight ? `${sentences.split(ENDS).at(-1)!.trim()}${end}` : '';
}

interface Part extends Pick<Phrase, 'isFurther'> {
  from: number;
  to: number;
}

/** The part of a sentence or line that belongs to each. */
function partsOf(text: string, said: readonly Said[], { speaks, canName }: Naming): Part[] {
  const parts = said.map(({ start, end }) => {
    const lead = text.slice(Math.max(start - LONGEST, 0), start);
    const last = [...lead.matchAll(ENDS)].at(-1);
    const rest = text.slice(end, end + LONGEST);
    const next = rest.search(ENDS);
    return {
      from: start - lead.length + (last ? last.index + 1 : 0),
      to: end + (next === -1 ? rest.length : next),
      isFurther: false,
    };
  });
  // "Call-out $89, hot water $1,850" or "$89 call-out, $1,850 hot water": that tells the first of a sentence.
  let areNamesFirst = true;
  for (const [at, part] of parts.entries()) {
    const { start, end } = said[at]!;
    const [before, last] = [parts[at - 1], said[at - 1]];
    if (!before || !last || last.end <= part.from) {
      const rest = text.slice(end, part.to);
      const isLast = /\d\W*$/.test(rest);
      areNamesFirst = canName(text.slice(part.from, start)) || isLast || !speaks(rest.split(',')[0]!);
      continue;
    }
    const cut = last.end + cutOf(text.slice(last.end, start), areNamesFirst);
    before.to = cut;
    part.from = cut;
    part.isFurther = true;
  }
  return parts;
}

/** Where the words between two things part: at the widest sign. */
function cutOf(between: string, areNamesFirst: boolean): number {
  const open = between.replaceAll(/\([^()]*\)/g, (inner) => ' '.repeat(inner.length));
  // "Windows ($8 each), oven ($60)"
  if (open.includes(')')) return open.indexOf(')') + 1;
  for (const sign of SIGNS) {
    const places = [...open.matchAll(sign)].map(({ index }) => index);
    if (places.length > 0) return areNamesFirst ? places[0]! : places.at(-1)!;
  }
  return areNamesFirst ? 0 : between.length;
}

/** The line with which the text between two others turns to the second one: the one that is set apart most. */
function widestGap(lines: readonly PageLine[], one: number, other: number): number {
  let widest = Math.min(one + 1, other);
  for (let line = widest + 1; line <= other; line += 1)
    if (lines[line]!.gap > lines[widest]!.gap) widest = line;
  return widest;
}

/**
 * By so many more signs a heading is set apart than other words, where these are the name, as templates often mark none. Two
 * boxes open and close with four.
 */
const FAR = 5;

/**
 * What may name something that stands alone in its line: the heading above, and lines that stand nearer than that. How near
 * one is, the widest gap on the way tells. The others in reach tell more of it.
 */
function entryOf(
  lines: readonly PageLine[],
  place: number,
  first: number,
  end: number,
  { canName }: Naming,
): Pick<Phrase, 'labels' | 'around'> {
  const { row, column } = lines[place]!;
  if (canName(column)) {
    // In a table, the head of the row and that of the column name it together.
    let head = place;
    while (lines[head - 1]?.row === row) head -= 1;
    return { labels: [head < place ? `${lines[head]!.text} ${column}` : column], around: [] };
  }
  const near: { line: PageLine; at: number; distance: number }[] = [];
  let distance = 0;
  for (let at = place - 1; at >= first; at -= 1) {
    distance = Math.max(distance, lines[at + 1]!.gap);
    near.push({ line: lines[at]!, at, distance });
  }
  // What comes behind it belongs to it as far as all this is set apart from what comes before.
  const reach = Math.max(distance, lines[first]!.gap);
  distance = 0;
  for (let at = place + 1; at < end; at += 1) {
    distance = Math.max(distance, lines[at]!.gap);
    if (distance >= reach) break;
    near.push({ line: lines[at]!, at, distance });
  }
  const names = near.filter(({ line }) => canName(line.text));
  const label = names.find(({ line }) => line.isLabel);
  const nearer = names
    .filter(({ distance }) => !label || distance < label.distance)
    .sort((one, other) => one.distance - other.distance || one.at - other.at);
  const isFar = label && nearer[0] && label.distance - nearer[0].distance >= FAR;
  return {
    labels: (isFar ? [...nearer, label] : [label, ...nearer]).flatMap((each) => each?.line.text ?? []),
    around: names.filter(({ distance }) => !label || distance <= label.distance).map(({ line }) => line.text),
  };
}
