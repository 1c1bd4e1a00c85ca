/** What people search for, or the page they reach: the two things whose figures are compared one by one. */
export type SearchItem = 'query' | 'page';

/** Where each has its daily figures and its text. */
export const FIGURES = {
  query: { figures: 'gsc_daily_query', id: 'query_id', labels: 'gsc_queries', label: 'query_text' },
  page: { figures: 'gsc_daily_page', id: 'page_id', labels: 'gsc_pages', label: 'page_url' },
} as const;
