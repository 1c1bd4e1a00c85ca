/** The searches that are still tracked, each once: one may be tracked at several places. */
export function activeQueries(targets: readonly { query_text: string; active: number }[]): string[] {
  return [...new Set(targets.filter(({ active }) => active !== 0).map(({ query_text }) => query_text))];
}
