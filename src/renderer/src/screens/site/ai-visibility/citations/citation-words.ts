/*
 * Puts the states and figures of a citation comparison into the words that the list of questions,
 * the compared batches and their samples show. The functions are pure and share only the small
 * tables at the top. Values that are null get words of their own, so that an unknown figure never
 * reads as zero or as "No".
 */
import type { AnswerBatch, AnswerCount, CitationComparison } from '#shared/visibility/citation-history.ts';

const SOURCES: Readonly<Record<CitationComparison['source'], string>> = {
  manual: 'Manual import',
  dfs_serp: 'Search results',
  dfs_llm_scraper: 'Assistant check',
};

/**
 * The one location code that gets a name. Another code, say 2840, reads "Location 2840".
 */
const AUSTRALIA = 2036;

/** Tells a question from the others, also after new answers came in. */
export function selectionKey(row: CitationComparison): string {
  const { engine, source, locationCode, prompt, languageCode, forceWebSearch } = row;
  // JSON quotes the text and keeps null apart from the word "null", so two different scopes can't
  // run together into one key.
  return JSON.stringify([engine, source, locationCode, prompt, languageCode, forceWebSearch]);
}

export function locationLabel(code: number | null): string {
  if (code === null) return 'Location unknown';
  return code === AUSTRALIA ? `Australia (${code})` : `Location ${code}`;
}

/** How a question was asked */
export function scopeLabel({
  source,
  locationCode,
  languageCode,
  forceWebSearch,
}: CitationComparison): string {
  const words = [SOURCES[source], locationLabel(locationCode)];
  // Language and web setting are told for this source only. The web setting has three values, so
  // null is tested before true and false.
  if (source === 'dfs_llm_scraper') {
    words.push(languageCode?.toUpperCase() || 'Language unknown');
    words.push(
      forceWebSearch === null ? 'Web setting unknown' : forceWebSearch ? 'Web required' : 'Web optional',
    );
  }
  return words.join(' · ');
}

export function linkSummary({ state, previous, current }: CitationComparison): string {
  // Without a previous batch there is nothing to set side by side, whatever the state says. From 1
  // of 3 to 2 of 3 assessed answers reads "Linked 1/3 → 2/3".
  if (state !== 'compared' || !previous) return state === 'baseline' ? 'First check' : 'Limited data';
  const figures = ({ citations }: AnswerBatch) => `${citations.count}/${citations.assessed}`;
  return `Linked ${figures(previous)} → ${figures(current)}`;
}

export function score({ count, assessed }: AnswerCount): string {
  return count === null ? 'Unknown' : `${count} of ${assessed}`;
}

export function match(flag: number | null): string {
  // Compares with 1 and 0 by value, so that null stays "Unknown".
  return flag === 1 ? 'Yes' : flag === 0 ? 'No' : 'Unknown';
}

/** What keeps a batch from being compared */
export function batchProblem({ state, received, expected }: AnswerBatch): string | null {
  switch (state) {
    case 'ready':
      return null;
    case 'partial':
      // The figures appear only where they explain the gap: 3 received of 5 expected gives "3 of 5
      // samples here".
      return expected === null || received === expected
        ? 'Incomplete batch'
        : `Incomplete batch · ${received} of ${expected} samples here`;
    case 'unverified':
      return 'Batch size or settings unverified';
    case 'cached':
      return 'This batch includes cached answers';
  }
}

export function comparisonNote({ state, addedDomains }: CitationComparison): string {
  switch (state) {
    case 'baseline':
      return 'This is the first saved check in this view. A second check with the same question and settings allows a comparison.';
    case 'same_time':
      return 'These runs have the same timestamp. Their order is unknown.';
    case 'incomplete':
      return 'Available samples only. A comparison needs two complete, independently collected batches.';
    case 'unassessed':
      return 'At least one check has no assessed links. A change cannot be measured yet.';
    case 'compared':
      // An empty list of added domains is still a list and gets the first sentence. Only a missing
      // one gets the second.
      return addedDomains
        ? 'Links and mentions describe these answers only. Responses can vary between checks.'
        : 'Counts use assessed answers only. Unknown links prevent a domain comparison.';
  }
}
