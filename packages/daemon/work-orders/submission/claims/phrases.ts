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
  /** All lines of its entry that can name something. */
  around: readonly string[];
  /** In a table, what its row and column are called, and the cells between. */
  cells: readonly string[];
  /** In a table, what its row and column are called. Then the headings that it stands below, the nearest first. */
  headings: readonly string[];
  /** All lines that it stands below, the farthest first, and then what others before it in the same sentence are called. */
  context: readonly string[];
}

type Names = Pick<Phrase, 'intro' | 'labels' | 'around' | 'context'>;

/** Where a sentence or an entry ends. A full stop doesn't end it after words that are mostly cut short. */
const ENDS =
  /[\n;|•·!?{}]|(?<!\b(?:lic|nos?|inc|incl|excl|approx|ph|tel|mob|vs|min|max|hrs?|yrs?|st|pty|ltd))\.(?=\s|["'<]|$)/gi;
/** In characters: pages are often stored as one line. */
const LONGEST = 240;
/** What sets apart the words between two things in one sentence, the widest first. */
const SIGNS = [/(?<= to )"/g, /[,;(]| - /g, /[&+]| \/ |\b(?:and|but|or|plus|then)\b/gi];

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
  /** The lines of these, the nearest first. */
  headings: readonly number[];
  /** Other lines above it, in their order. What stands above a list is above each of its entries. */
  above: readonly number[];
}

/** What belongs to each of several things in a text, in its order. */
export function phrasesOf(page: Page, said: readonly Said[], naming: Naming): Phrase[] {
  const { canName, refersBack } = naming;
  const { text, lines } = page;
  const parts = partsOf(text, said, naming);
  const places = placesOf(said, lines, canName);
  const phrases: Phrase[] = [];
  for (const [at, each] of said.entries()) {
    const { from, to, isFurther } = parts[at]!;
    const last = phrases.at(-1);
    const place = places[at]!;
    const cell = nameOfCell(lines[place.line]!, canName);
    const textOf = (line: number) => lines[line]!.text;
    // Where names stand behind, the heading above is that of the last one.
    const headings = place.headings.filter(
      (line) => !last?.around.includes(textOf(line)) || last.headings.includes(textOf(line)),
    );
    phrases.push({
      ...each,
      before: text.slice(from, each.start),
      behind: text.slice(each.end, to),
      isFurther,
      cells: [cell, ...lines[place.line]!.heads.slice(2)],
      headings: [cell, ...headings.map(textOf)].filter(Boolean),
      ...(isFurther
        ? namesBeside(last!, canName)
        : {
            intro: sentenceBefore(text, from, refersBack),
            context: [...place.headings, ...place.above].sort((one, other) => one - other).map(textOf),
            ...namesIn(lines, place, places[at + 1], canName),
          }),
    });
  }
  return phrases;
}

/** What names all of a sentence: "Full groom: small dog $85, large dog $130". */
const SHARED = /^.*:(?=.*[a-z])/is;

/** What the thing before it in the same sentence is called names the next one too. */
function namesBeside(last: Phrase, canName: Naming['canName']): Names {
  const { intro, labels, around, context, before, behind, isFurther } = last;
  if (!canName(`${before}$${behind}`)) return { intro, labels, around, context };
  const shared = isFurther ? intro : (SHARED.exec(before)?.[0] ?? '');
  const beside = [before].filter(canName);
  const all = [...context, ...beside].slice(-MOST_AROUND);
  return { intro: canName(shared) ? shared : '', labels: beside, around, context: all };
}

/** What says something by itself names nothing else: "“Lovely people!” - Ana", "Call 0400 111 222", "Weekdays 9-5". */
const CLAIM = /[.!](?:$|["'])|“|\d{3}|\d ?[ap]m\b|\d-\d/i;

function placesOf(said: readonly Said[], lines: readonly PageLine[], canName: Naming['canName']): Place[] {
  let [line, read] = [0, lines[0]?.text.length ?? 0];
  let headings: readonly number[] = [];
  let above: readonly number[] = [];
  const places: Place[] = [];
  for (const { start } of said) {
    const last = places.at(-1);
    const passed: number[] = [];
    while (start > read) {
      const { level, text } = lines[line]!;
      // Only a menu and the like stand above the page's own heading.
      if (level === 1) {
        above = [];
        passed.length = 0;
      }
      if (level > 0) headings = [line, ...headings.filter((heading) => lines[heading]!.level < level)];
      else if (canName(text) && !CLAIM.test(text)) passed.push(line);
      line += 1;
      read += lines[line]!.text.length + 1;
    }
    const first = last ? widestGap(lines, last.line, line) : 0;
    if (last) last.end = first;
    const own = passed.filter((at) => at >= first).slice(-MOST_AROUND);
    // Each line of an entry takes the place of one that the last entry had.
    above = [...above.slice(0, -own.length || undefined), ...own];
    places.push({ line, first, end: lines.length, headings, above });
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
/** In lines: each price of a long sentence is held against all of them. */
const MOST_AROUND = 100;

/** What may name something by where it stands: the heading of its entry, and lines that are nearer. */
function namesIn(
  lines: readonly PageLine[],
  place: Place,
  next: Place | undefined,
  canName: Naming['canName'],
): Pick<Names, 'labels' | 'around'> {
  const line = lines[place.line]!;
  const cell = nameOfCell(line, canName);
  const names = canName(line.heads[1]) ? [] : linesAround(lines, place).filter(({ text }) => canName(text));
  // Of a row without names above its columns, also the second price is that of the row.
  if (names.length === 0 && cell) return { labels: [cell], around: [] };
  const heading = names.find(({ level }) => level > 0);
  const limit = heading?.distance ?? Number.POSITIVE_INFINITY;
  const likeliest = names.toSorted((one, other) => one.distance - other.distance || one.at - other.at);
  const nearer = likeliest.filter(({ distance }) => distance < limit);
  const isFar = limit - (nearer[0]?.distance ?? limit) > FAR;
  // A heading with several things below it names them all, and the line before each names that.
  const isOfSeveral = heading && next?.headings.includes(heading.at);
  const hasOwn = isOfSeveral && nearer[0] && !/[.!]$/.test(nearer[0].text);
  const labels = hasOwn ? nearer : isFar ? [...nearer, heading] : [heading, ...nearer];
  return {
    labels: labels.slice(0, MOST_AROUND).flatMap((name) => name?.text ?? []),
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
      if (isInSection || headings.includes(at)) around.push({ ...line, at, distance });
    }
  }
  return around;
}
