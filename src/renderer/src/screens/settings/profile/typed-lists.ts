/** Terms in a box, one a line or between commas. */
export function parseTermList(text: string): string[] {
  return distinctTexts(text.split(/[\n,]/));
}

/** Searches as they are pasted from anywhere: one a line, or between commas or semicolons. */
export function splitPastedQueries(text: string): string[] {
  return distinctTexts(text.split(/[\n\r,;]/).map((piece) => piece.replace(/\s+/g, ' ')));
}

/** Each text once, in the way it was first typed, whatever capitals it has later. */
function distinctTexts(pieces: readonly string[]): string[] {
  const kept = new Map<string, string>();
  for (const text of pieces.map((piece) => piece.trim())) {
    if (text !== '') kept.getOrInsert(text.toLowerCase(), text);
  }
  return [...kept.values()];
}
