/** Terms in a box, one a line or between commas, each once in the way it was first typed. */
export function parseTermList(text: string): string[] {
  return distinctTexts(text.split(/[\n,]/).map((piece) => piece.trim()));
}

/** Leaves out blank texts, and those that differ from an earlier one only in capitals. */
export function distinctTexts(texts: readonly string[]): string[] {
  const kept = new Map<string, string>();
  for (const text of texts) if (text !== '') kept.getOrInsert(text.toLowerCase(), text);
  return [...kept.values()];
}
