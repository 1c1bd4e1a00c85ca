const IN_FULL = new Map([
  ['mt', 'mount'],
  ['st', 'saint'],
  ['nth', 'north'],
  ['sth', 'south'],
]);

/** The words of a text, however it is written: "O’Connor" and "oconnor" have the same. */
export function wordsOf(text: string): string[] {
  // Most searches are plain already, and there are many.
  if (!/[^a-z\d ]/.test(text)) return text.match(/\S+/g) ?? [];
  const plain = text
    .toLowerCase()
    .normalize('NFD')
    .replace(/['’\p{M}]/gu, '');
  return plain.match(/[\p{L}\p{N}]+/gu) ?? [];
}

/** A word as it is compared in the names of places. */
export function inFull(word: string): string {
  return IN_FULL.get(word) ?? word;
}

/** A text as names of places are compared: "Mt. Barker" is mount barker. */
export function wordsInFull(text: string): string {
  return wordsOf(text).map(inFull).join(' ');
}

/** Finds the phrases that stand in a row of words, the longest first: "North Sydney" isn't Sydney. */
export function phraseFinder(phrases: Iterable<string>): (words: readonly string[]) => string[] {
  const longestFirst = [...phrases]
    .filter((phrase) => phrase !== '')
    .map((phrase) => ({ phrase, own: phrase.split(' ') }))
    .sort((a, b) => b.own.length - a.own.length);
  // By their first word, so that long lists cost no more than short ones.
  const byFirstWord = Map.groupBy(longestFirst, ({ own }) => own[0]!);
  return (words) => {
    const found: string[] = [];
    for (let at = 0; at < words.length; at += 1) {
      const next = byFirstWord
        .get(words[at]!)
        ?.find(({ own }) => own.every((word, offset) => words[at + offset] === word));
      if (!next) continue;
      found.push(next.phrase);
      at += next.own.length - 1;
    }
    return found;
  };
}

/** Finds words that stand alone. Where one has an asterisk, it may go on. */
export function wordPattern(words: string | readonly string[]): RegExp {
  const any = typeof words === 'string' ? words.split(/\s+/) : words;
  return new RegExp(`(?<!\\S)(?:${any.join('|').replaceAll('*', '\\S*') || '(?!)'})(?!\\S)`);
}
