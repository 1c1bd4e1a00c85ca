import type { CitationComparison } from '#shared/visibility/citation-history.ts';

type Names = Readonly<Record<CitationComparison['engine'], string>>;

export const assistantNames: Names = {
  chatgpt: 'ChatGPT',
  gemini: 'Gemini',
  claude: 'Claude',
  perplexity: 'Perplexity',
  google_aio: 'Google AI Overview',
  google_ai_mode: 'Google AI Mode',
};

/** Beside a site's own answers, where it matters which of them the owner brings in by hand. */
export const answerSourceNames: Names = {
  ...assistantNames,
  claude: 'Claude (Manual)',
  perplexity: 'Perplexity (Manual)',
  google_aio: 'Google AIO',
};

/** Where it is plain that Google is meant. */
export const shortAssistantNames: Names = {
  ...assistantNames,
  google_aio: 'AI Overviews',
  google_ai_mode: 'AI Mode',
};
