import type { Page } from './page.ts';
import { ENTRY_NAME, type PageLine } from './page-lines.ts';
import type { Said } from './said.ts';

/** What a text says, with the words that belong to it: those that stand nearer to it than to another one. */
export interface Phrase extends Said {
  /** Its part of a sentence or line, as far as it stands before it, and behind it. */
  before: string;
  behind: string;
  /** Another one comes before it in the same sentence. */
  isFurther: boolean;
  /** What leads to it: the sentence that it answers or refers back to or, if it is a further one, what names them all. */
  intro: string;
  /** The lines that may name it, the likeliest first. */
  labels: readonly string[];
  /** The likeliest line above it that is no heading. What follows in a list has that of the first. */
  above: string;
  /** All lines of its entry that can name something. */
  around: readonly string[];
  /** In a table, what its row and column are called, and the cells between. */
  cells: readonly string[];
  /** In a table, what its row and column are called. Then the headings that it stands below, the nearest first. */
  headings: readonly string[];
}

type Names = Pick<Phrase, 'intro' | 'labels' | 'above' | 'around'>;

/** Where a sentence or an entry ends. A full stop doesn't end it after words that are mostly cut short. */
const ENDS =
  /[\n;|•·!?{}]|(?<!\b(?:lic|nos?|inc|incl|excl|approx|ph|tel|mob|vs|min|max|hrs?|yrs?|st|pty|ltd))\.(?=\s|["'<]|$)/gi;
/** In characters: pages are often stored as one line. */
const LONGEST = 240;
/** What sets apart the words between two things in one sentence, the widest first. */
const SIGNS = [/[,;(]| - /g, /[&+]| \/ |\b(?:and|but|or|plus|then)\b/gi];

/** How things of one kind are named. */
export interface Naming {
  canName(text: string): boolean;
  /** "It's $89" speaks of what the sentence before does. */
  refersBack: boolean;
}

/** Where something stands. */
interface Place {
  line: number;
  /** The line with which its entry begins, and the one behind its last. */
  first: number;
  end: number;
  headings: readonly PageLine[];
}

/** What belongs to each of several things in a text, in its order. */
export function phrasesOf(page: Page, said: readonly Said[], naming: Naming): Phrase[] {
  const { canName, refersBack } = naming;
  const { text, lines } = page;
  const parts = partsOf(text, said, naming);
  const places = placesOf(said, lines);
  const phrases: Phrase[] = [];
  for (const [at, each] of said.entries()) {
    const { from, to, isFurther } = parts[at]!;
    const last = phrases.at(-1);
    const { line } = places[at]!;
    const cell = nameOfCell(lines[line]!, canName);
    const between = last ? lines.slice(places[at - 1]!.line + 1, line) : [];
    const isInList = !between.some(({ level, text }) => level > 0 || canName(text));
    phrases.push({
      ...each,
      before: text.slice(from, each.start),
      behind: text.slice(each.end, to),
      isFurther,
      cells: [cell, ...lines[line]!.heads.slice(2)],
      // Where names stand behind, the heading above is that of the last one.
      headings: [cell, ...places[at]!.headings.map(({ text }) => text)].filter(
        (text) => text !== '' && (!last?.around.includes(text) || last.headings.includes(text)),
      ),
      ...(isFurther
        ? namesBeside(last!, canName)
        : {
            intro: sentenceBefore(text, from, refersBack),
            ...namesIn(lines, places[at]!, places[at + 1], canName, last && (isInList ? last.above : '')),
          }),
    });
  }
  return phrases;
}

/** What names all of a sentence: "Full groom: small dog $85, large dog $130". */
const SHARED = /^.*:(?=.*[a-z])/is;

/** What the thing before it in the same sentence is called names the next one too. */
function namesBeside(last: Phrase, canName: Naming['canName']): Names {
  const { intro, labels, above, around, before, behind, isFurther } = last;
  if (!canName(`${before}$${behind}`)) return { intro, labels, above, around };
  const shared = isFurther ? intro : (SHARED.exec(before)?.[0] ?? '');
  return { intro: canName(shared) ? shared : '', labels: [before].filter(canName), above, around };
}

function placesOf(said: readonly Said[], lines: readonly PageLine[]): Place[] {
  let [line, read] = [0, lines[0]?.text.length ?? 0];
  let headings: readonly PageLine[] = [];
  const places: Place[] = [];
  for (const { start } of said) {
    const last = places.at(-1);
    while (start > read) {
      const passed = lines[line]!;
      if (passed.level > 0) headings = [passed, ...headings.filter(({ level }) => level < passed.level)];
      line += 1;
      read += lines[line]!.text.length + 1;
    }
    const first = last ? widestGap(lines, last.line, line) : 0;
    if (last) last.end = first;
    places.push({ line, first, end: lines.length, headings });
  }
  return places;
}

/** The line with which the text between two others turns to the second one: the one that is set apart most. */
function widestGap(lines: readonly PageLine[], one: number, other: number): number {
  let widest = Math.min(one + 1, other);
  for (let line = widest + 1; line <= other; line += 1)
    if (lines[line]!.gap > lines[widest]!.gap) widest = line;
  return widest;
}

/** The question that a sentence answers or, where it may refer back, whatever the line says before. */
function sentenceBefore(text: string, from: number, refersBack: boolean): string {
  const before = text.slice(Math.max(from - LONGEST, 0), from);
  const [, sentences = '', end] = /^(.*?)([?.!;])["'*]*\s*$/s.exec(before) ?? [];
  const isRight = end === '?' || (refersBack && end !== undefined && !before.endsWith('\n'));
  return isRight ? `${sentences.split(ENDS).at(-1)!.trim()}${end}` : '';
}

type Part = Pick<Phrase, 'isFurther'> & { from: number; to: number };

/** The part of a sentence or line that belongs to each. */
function partsOf(text: string, said: readonly Said[], { canName }: Naming): Part[] {
  const parts: Part[] = [];
  // "Call-out $89, hot water $1,850" or "$89 call-out, $1,850 hot water": that tells the first of a sentence.
  let areNamesFirst = true;
  for (const [at, { start, end }] of said.entries()) {
    const lead = text.slice(Math.max(start - LONGEST, 0), start);
    const before = lead.split(ENDS).at(-1)!;
    const [rest] = text.slice(end, end + LONGEST).split(ENDS, 1) as [string];
    const part = { from: start - before.length, to: end + rest.length, isFurther: false };
    const last = said[at - 1];
    if (last && last.end > part.from) {
      part.from = last.end + cutOf(text.slice(last.end, start), areNamesFirst);
      part.isFurther = true;
      parts.at(-1)!.to = part.from;
    } else {
      // "$85 new clients $95" ends with one.
      areNamesFirst = canName(before) || /\d\W*$/.test(rest);
    }
    parts.push(part);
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

/** By so many more signs a heading can be set apart than other words and still be the name. Two boxes open and close with four. */
const FAR = 4;
const SENTENCE = /[.!]$/;
/** In lines: each price of a long sentence is held against all of them. */
const MOST_AROUND = 100;

/** What may name something by where it stands: the heading of its entry, and lines that are nearer. */
function namesIn(
  lines: readonly PageLine[],
  place: Place,
  next: Place | undefined,
  canName: Naming['canName'],
  aboveLast: string | undefined,
): Omit<Names, 'intro'> {
  const line = lines[place.line]!;
  const cell = nameOfCell(line, canName);
  if (canName(line.heads[1])) return { labels: [cell], above: '', around: [] };
  const names = linesAround(lines, place).filter(({ text }) => canName(text));
  // Of a row without names above its columns, also the second price is that of the row.
  if (names.length === 0 && cell) return { labels: [cell], above: '', around: [] };
  const heading = names.find(({ level }) => level > 0);
  const limit = heading?.distance ?? Number.POSITIVE_INFINITY;
  const likeliest = names.toSorted((one, other) => one.distance - other.distance || one.at - other.at);
  const nearer = likeliest.filter(({ distance }) => distance < limit);
  const isFar = limit - (nearer[0]?.distance ?? limit) > FAR;
  // A heading with several things below it names them all, and the line before each names that.
  const isOfSeveral = heading && next?.headings.includes(lines[heading.at]!);
  const hasOwn = isOfSeveral && nearer[0] && !SENTENCE.test(nearer[0].text);
  const labels = hasOwn ? nearer : isFar ? [...nearer, heading] : [heading, ...nearer];
  // Above the first one, a page says much else.
  const above = (aboveLast === undefined ? names : likeliest).find(
    ({ at, level, text }) => at < place.line && level === 0 && !SENTENCE.test(text),
  );
  return {
    labels: labels.slice(0, MOST_AROUND).flatMap((name) => name?.text ?? []),
    above: above?.text ?? aboveLast ?? '',
    around: names
      .filter(({ distance }) => distance <= limit)
      .slice(0, MOST_AROUND)
      .map(({ text }) => text),
  };
}

/** What its row and its column are called together. In a row of prices, the first names nothing. */
function nameOfCell({ heads: [row, column] }: PageLine, canName: Naming['canName']): string {
  return [canName(row.replace(/\$.*/s, '')) && row, canName(column) && column].filter(Boolean).join(' ');
}

/** The other lines of an entry, first those above, with the widest gap on the way to each as its distance. */
function linesAround(lines: readonly PageLine[], { line: place, first, end, headings }: Place) {
  const around: (PageLine & { at: number; distance: number })[] = [];
  // What comes behind it belongs to it as far as all this is set apart from what comes before.
  let reach = lines[first]!.gap;
  for (const step of [-1, 1]) {
    let distance = 0;
    let isInSection = true;
    for (let at = place + step; at >= first && at < end; at += step) {
      // The lower of two lines tells the gap between them.
      distance = Math.max(distance, lines[Math.max(at, at - step)]!.gap);
      if (step === 1 && distance >= reach) break;
      const line = lines[at]!;
      if (step === -1 && isInSection) {
        // Below "Pricing", nothing of the section before names it. An entry's name does, also above "Most popular".
        isInSection = line.level === 0 || line.level >= ENTRY_NAME;
        reach = isInSection ? Math.max(reach, distance) : distance;
      }
      if (isInSection || headings.includes(line)) around.push({ ...line, at, distance });
    }
  }
  return around;
}
