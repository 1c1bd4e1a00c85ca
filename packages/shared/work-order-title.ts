import { cutText } from './cut-text.ts';

export const LONGEST_WORK_ORDER_TITLE = 180;

/** A title that can be saved, whatever searches or headings it quotes. */
export function workOrderTitle(text: string): string {
  return cutText(text, LONGEST_WORK_ORDER_TITLE);
}
