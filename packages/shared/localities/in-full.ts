/** A word of a place's name as it is compared: "Mt Lawley" is Mount Lawley. */
export function inFull(word: string): string {
  if (word === 'mt') return 'mount';
  return word === 'st' ? 'saint' : word;
}
