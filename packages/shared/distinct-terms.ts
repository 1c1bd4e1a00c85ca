/** The terms in their order, each in the way it first stands there: without blank ones, and whatever capitals differ. */
export function distinctTerms(terms: readonly string[]): string[] {
  const kept = new Map<string, string>();
  for (const term of terms) if (term.trim() !== '') kept.getOrInsert(term.trim().toLowerCase(), term.trim());
  return [...kept.values()];
}
