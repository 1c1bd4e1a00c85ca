import { cutText } from './cut-text.ts';

export const LONGEST_WORK_ORDER_TITLE = 180;

/** A title that can be saved, whatever searches or headings it quotes. */
export function workOrderTitle(text: string): string {
  return cutText(text, LONGEST_WORK_ORDER_TITLE);
}

/** How the titles begin that are suggested for making one page of several. */
export const MERGE_PAGES = 'Consolidate cannibalisation for ';

/** "New form isn't sent" says what was wrong, and "New fee is $90" what was done. */
const WAS_WRONG = String.raw`n['’]t\b|\b(?:not|is|are|has|have)\b(?! now| \$)`;
/** How a title begins that says what was done. "Make-up" and "Newtown" are names of pages. */
const DONE = String.raw`(?:add|change|make|new(?![^,:]*(?:${WAS_WRONG}))|put|remove|replace|set|update)(?![\p{L}\p{Pd}])`;
const NEEDLESS_REPAIR = new RegExp(`(?<=^|, )Repair: (?=repair|fix|${DONE})`, 'giu');

/** A release's label, which can name several orders, without "Repair: " where a title says by itself what was done. */
export function withoutNeedlessRepair(label: string): string {
  return label.replaceAll(NEEDLESS_REPAIR, '');
}

/** What was done, as a client reads it, who knows none of the trade's own words. */
export function inClientsWords(label: string): string {
  // Earlier versions stored it before every repair.
  return withoutNeedlessRepair(label).replaceAll(MERGE_PAGES, 'One page instead of several for ');
}
