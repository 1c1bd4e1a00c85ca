import type { RivalAnswer } from '#shared/competitors/rival-monitor.ts';

/** Who was asked */
export const engines: Readonly<Record<RivalAnswer['engine'], string>> = {
  google_aio: 'AI Overviews',
  google_ai_mode: 'AI Mode',
  chatgpt: 'ChatGPT',
  gemini: 'Gemini',
  claude: 'Claude',
  perplexity: 'Perplexity',
};

/** How the answer was had */
export const sources: Readonly<Record<RivalAnswer['source'], string>> = {
  dfs_serp: 'Search results',
  dfs_llm_scraper: 'AI response',
  manual: 'Manual',
};
