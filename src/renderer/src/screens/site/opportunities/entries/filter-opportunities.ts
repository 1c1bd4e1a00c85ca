/*
 * Narrows the three lists of opportunities to the entries that mention the words, ignoring case
 * and outer spaces.
 */
import type { Lists } from './inspectable.ts';

/** What mentions the words, wherever it does. */
export function filterOpportunities<Answer extends Lists>(answer: Answer, words: string): Answer {
  // The words stay together as one phrase: "gas plumber" matches only where both stand side by
  // side in a single text.
  const needle = words.trim().toLowerCase();
  // Hands back the very same object, not a copy.
  if (!needle) return answer;
  // A null text becomes undefined through ?. and counts as no match.
  const mentions = (...texts: (string | null)[]) =>
    texts.some((text) => text?.toLowerCase().includes(needle));
  return {
    ...answer,
    quickWins: answer.quickWins.filter(({ query, pageUrl }) => mentions(query, pageUrl)),
    cannibalisation: answer.cannibalisation.filter(({ query, primaryUrl, competingUrl, competingUrls }) =>
      mentions(query, primaryUrl, competingUrl, ...competingUrls),
    ),
    findings: answer.findings.filter(({ title, url, detail, category }) =>
      mentions(title, url, detail, category),
    ),
  };
}
