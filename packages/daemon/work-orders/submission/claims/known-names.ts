import { type LinedText, plainLines } from './lined-text.ts';
import { boxesAround, type Kind, withOccasion } from './names-around.ts';
import { type Phrase, phrasesOf, pieceEnd, pieceStart, type Said } from './phrases.ts';
import { CASES, tellingWords, UNITS } from './wording.ts';

/** "field_price" says no more than "price". */
const PRICE_FIELD = /^\W*\w*price\w*["']?\s?[:=][^a-z]*$/i;
const SAYS_NOTHING = CASES.union(UNITS);
/** "Massage 60 min" is another one than "Massage 90 min". */
const SIZE = /^(?:[\s,(-]*\d[\w.]*(?:\s?[a-z]+)?)?/i;

/**
 * How a price reads below what the facts know by name in its entry, however that is written: "Pool service: $98". Null where
 * it has words of its own.
 */
export function phraseByKnownName(
  lined: LinedText,
  said: readonly Said[],
  which: number,
  kind: Kind,
): Phrase | null {
  const { text, lines } = lined;
  const { start, end } = said[which]!;
  const next = said[which + 1];
  // In a row, each price has a name of its own at the head of its column.
  const isInRow = next && !/[a-z]/i.test(text.slice(end, next.start) + lines[lined.lineAt(next.start)]!.told);
  if (isInRow) return null;
  const at = lined.lineAt(start);
  const after = said[which - 1]?.end ?? 0;
  const before = next?.start ?? text.length;
  const from = Math.max(after, pieceStart(text, start));
  const own = text.slice(from, Math.min(before, pieceEnd(text, end)));
  const isField = PRICE_FIELD.test(own);
  if (!isField && !tellingWords(own, kind.common).isSubsetOf(SAYS_NOTHING)) return null;
  const name = knownNameAround(lined, { at, from, after, before }, kind);
  if (!name) return null;
  const heading = `${name}: ${isField ? '' : text.slice(from, start)}`;
  const its = { ...said[which]!, start: heading.length, end: heading.length + end - start };
  const [phrase] = phrasesOf(
    plainLines(heading + text.slice(start, isField ? end : from + own.length)),
    [its],
    kind,
  );
  return phrase!;
}

function knownNameAround(
  { lines, starts, text }: LinedText,
  { at, from, after, before }: { at: number; from: number; after: number; before: number },
  kind: Kind,
): string {
  for (const { first, end } of boxesAround(lines, at)) {
    const isEntry = after <= starts[first]! && (starts[end] ?? text.length) <= before + 1;
    for (let line = first; line < (isEntry ? end : at); line += 1) {
      if (line !== at && starts[line]! < after) continue;
      const its = line === at ? text.slice(Math.max(after, starts[at]!), from) : lines[line]!.text;
      const name = knownNameIn(`${its}"${lines[line]!.told}`, kind);
      if (name) return withOccasion(name, lines, line, at, kind);
    }
    if (!isEntry) return '';
  }
  return '';
}

/** A text, or what a tag tells, up to the end of a known name in it. */
function knownNameIn(text: string, { known = [], common }: Kind): string {
  for (const part of text.split(/["=]/)) {
    const telling = [...tellingWords(part, common)];
    const words = ` ${telling.join(' ')} `;
    const [name] = known
      .filter((name) => words.includes(` ${[...name].join(' ')} `))
      .toSorted((a, b) => b.size - a.size);
    if (!name) continue;
    if (telling.length <= name.size + 1) return part;
    const ends = [...part.matchAll(/\b/g)].map(({ index }) => index);
    const end = ends.find((end) => name.isSubsetOf(tellingWords(part.slice(0, end), common)));
    return part.slice(0, end) + SIZE.exec(part.slice(end))![0];
  }
  return '';
}
