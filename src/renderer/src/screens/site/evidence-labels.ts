import type { RivalAnswer, RivalRank } from '#shared/competitors/rival-monitor.ts';

/** How its answer was had */
export const sources: Readonly<Record<RivalAnswer['source'], string>> = {
  dfs_serp: 'Search results',
  dfs_llm_scraper: 'AI response',
  manual: 'Manual',
};

/** Where a position was looked up */
export const search: Readonly<Record<RivalRank['kind'], string>> = {
  serp_google: 'Google',
  serp_bing: 'Bing',
  local_pack: 'Local pack',
  maps_pin: 'Maps',
};
