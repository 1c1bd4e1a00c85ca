import { cutText } from './cut-text.ts';

export const LONGEST_WORK_ORDER_TITLE = 180;

/** A title that can be saved, whatever searches or headings it quotes. */
export function workOrderTitle(text: string): string {
  return cutText(text, LONGEST_WORK_ORDER_TITLE);
}

/** How the titles begin that are suggested for making one page of several. */
export const MERGE_PAGES = 'Consolidate cannibalisation for ';

/** How a title says that something new is wrong, rather than what was done. */
const SAYS_WRONG = String.raw`\b(broken|missing|slow|too \w+|lost|wrong|hidden|(?<!drop.)down|not|never|(are|ca|do|does|is|wo)n['’]?t|is|are|has|have|goes|shows?|looks?|keeps?|overlaps?|fails?|(404s?|errors?)(?! page))\b`;
/** Before a title that says by itself what was done. */
const NEEDLESS_REPAIR = new RegExp(
  String.raw`(?<=^|, )Repair: (?=repair|fix|(add|change|make|put|remove|replace|set|update)\b|new\b(?!((?!, Repair: ).)*${SAYS_WRONG}))`,
  'gi',
);

/** A release's label, which can name several orders, with "Repair: " only where it's needed. */
export function withoutNeedlessRepair(label: string): string {
  return label.replaceAll(NEEDLESS_REPAIR, '');
}

/** What was done, as a client reads it, who knows none of the trade's own words. */
export function inClientsWords(label: string): string {
  // Earlier versions put "Repair: " before these titles too.
  return withoutNeedlessRepair(label).replaceAll(MERGE_PAGES, 'One page instead of several for ');
}
