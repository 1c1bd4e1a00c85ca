const IN_FULL = new Map([
  ['mt', 'mount'],
  ['st', 'saint'],
  ['nth', 'north'],
  ['sth', 'south'],
]);

/** A word of a place's name as it is compared: "Mt Lawley" is Mount Lawley. */
export function inFull(word: string): string {
  return IN_FULL.get(word) ?? word;
}
