import { inFull } from '#shared/localities/in-full.ts';

/** Whether words hold one of some phrases, next to each other and in order. */
export type PhraseFinder = (words: string[]) => boolean;

/** The words of a text, however it is written: "St. Kilda" and "st kilda" have the same. */
export function wordsOf(text: string): string[] {
  // Most searches are plain already, and there are many.
  const plain = /[^a-z\d ]/.test(text)
    ? text
        .toLowerCase()
        .normalize('NFD')
        .replace(/['’\p{M}]/gu, '')
    : text;
  return plain.match(/[\p{L}\p{N}]+/gu) ?? [];
}

/** The same, with the words of places in one spelling: "Mt Barker" is Mount Barker. */
export function placeWords(text: string): string[] {
  return wordsOf(text).map(inFull);
}

/** Looks phrases up by their first word, so that long lists cost no more than short ones. */
export function phraseFinder(phrases: readonly string[]): PhraseFinder {
  const spelled = phrases.map(wordsOf).filter((words) => words.length > 0);
  const byFirstWord = Map.groupBy(spelled, ([first]) => first!);
  return (words) =>
    words.some((word, at) =>
      byFirstWord.get(word)?.some((phrase) => phrase.every((part, offset) => words[at + offset] === part)),
    );
}
