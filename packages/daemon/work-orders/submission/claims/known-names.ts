import type { ShownLine } from './boxed-lines.ts';
import type { LinedText } from './lined-text.ts';
import { boxesAround, type Kind, withOccasion } from './names-around.ts';
import { pieceStart, type Said } from './phrases.ts';
import { OCCASIONS, tellingWords } from './wording.ts';

/** "Massage 60 min" is another one than "Massage 90 min". */
const SIZE = /^(?:[\s,(-]*\d[\w.]*(?:\s?[a-z]+)?)?/i;

/** Tells what the facts know by name in the entry of a price, however that is written. */
export function knownNames(lined: LinedText, prices: readonly Said[], kind: Kind): (which: number) => string {
  const { lines, starts, text } = lined;
  const lineSays = new Map<number, { name: string; hasWords: boolean }>();
  const read = (line: string, { told }: ShownLine) => ({
    name: knownNameIn(`${line}"${told}`, kind),
    hasWords: tellingWords(line, kind.common).size > 0,
  });
  return (which) => {
    const [price, next] = [prices[which]!, prices[which + 1]];
    const at = lined.lineAt(price.start);
    const [after, before] = [prices[which - 1]?.end ?? 0, next?.start ?? text.length];
    // In a row, each price has a name of its own at the head of its column.
    const isInRow = next && !/[a-z]/i.test(text.slice(price.end, before) + lines[lined.lineAt(before)]!.told);
    if (isInRow) return '';
    const sentence = Math.max(after, pieceStart(text, price.start));
    const beforeSentence = text.slice(Math.max(after, starts[at]!), sentence);
    const firstOwn = after === 0 ? 0 : lined.lineAt(after) + 1;
    let hasWords = false;
    for (const { first, end } of boxesAround(lines, at)) {
      // With another price in it, the box is a list, of which only what stands between the two can belong to this one.
      const isEntry = after <= starts[first]! && (starts[end] ?? text.length) <= before + 1;
      if (!isEntry && hasWords) return '';
      const start = Math.max(first, firstOwn);
      for (let line = Math.min(start, at); line < (isEntry ? end : at); line += 1) {
        const its =
          line === at
            ? { ...read(beforeSentence, lines[at]!), hasWords: false }
            : lineSays.getOrInsertComputed(line, () => read(lines[line]!.text, lines[line]!));
        if (its.name) return withOccasion(its.name, lines, start - 1, at, kind);
        hasWords ||= its.hasWords;
      }
      if (!isEntry) return '';
    }
    return '';
  };
}

/** A text, or what a tag tells, up to the end of a known name in it. */
function knownNameIn(text: string, { knownNames = [], common }: Kind): string {
  for (const part of text.split(/["=]/)) {
    const telling = [...tellingWords(part, common)];
    const words = ` ${telling.join(' ')} `;
    const [name] = knownNames
      .filter((name) => words.includes(` ${[...name].join(' ')} `))
      .toSorted((a, b) => b.size - a.size);
    if (!name) continue;
    if (telling.length <= name.size + 1) return part;
    const ends = [...part.matchAll(/\b/g)].map(({ index }) => index);
    const end = ends.find((end) => name.isSubsetOf(tellingWords(part.slice(0, end), common)));
    // "Monday at 6, yoga with Sam" is yoga, but "Weekend call-out" no call-out on any day.
    const own = name.union(tellingWords(part.slice(0, end), common).intersection(OCCASIONS));
    const start = ends.findLast((start) => own.isSubsetOf(tellingWords(part.slice(start, end), common)));
    const size = /(?:\d[\w.]*\s)?$/.exec(part.slice(0, start))![0];
    return size + part.slice(start, end) + SIZE.exec(part.slice(end))![0];
  }
  return '';
}
