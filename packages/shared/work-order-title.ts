import { cutText } from './cut-text.ts';

export const LONGEST_WORK_ORDER_TITLE = 180;

/** A title that can be saved, whatever searches or headings it quotes. */
export function workOrderTitle(text: string): string {
  return cutText(text, LONGEST_WORK_ORDER_TITLE);
}

/** How the titles begin that are suggested for making one page of several. */
export const MERGE_PAGES = 'Consolidate cannibalisation for ';

/** What was done, as a client reads it, who knows none of the trade's own words. A release can name several orders. */
export function inClientsWords(titles: string): string {
  return titles.replaceAll(MERGE_PAGES, 'One page instead of several for ');
}
