import { cutText } from './cut-text.ts';

export const LONGEST_WORK_ORDER_TITLE = 180;

/** A title that can be saved, whatever searches or headings it quotes. */
export function workOrderTitle(text: string): string {
  return cutText(text, LONGEST_WORK_ORDER_TITLE);
}

/** How the titles begin that are suggested for making one page of several. */
export const MERGE_PAGES = 'Consolidate cannibalisation for ';

/** How a title begins that says by itself what was done. */
const SAYS_WHAT_WAS_DONE = /^(repair|fix|(add|change|make|new|put|remove|replace|set|update)\b)/i;
/** But "New contact form doesn't send emails" says what is wrong with it, and "New texts where they were missing" doesn't. */
const NEW_IS_WRONG =
  /^new\b((?!\b(for the|that|where|which)\b).)*\b(an error|are|broken|cannot|fails|goes|has|is|leads|missing|not|nothing|overlaps|returns?|shows|slow(ly)?|too|wrong|(are|ca|do|does|is|wo)n['’]?t)\b/i;

/** A release's label, which can name several orders, with "Repair: " only where it's needed. */
export function withoutNeedlessRepair(label: string): string {
  return label.replaceAll(/(?<=^|, )Repair: (.*?)(?=, Repair: |$)/gi, (whole, title) =>
    SAYS_WHAT_WAS_DONE.test(title) && !NEW_IS_WRONG.test(title) ? title : whole,
  );
}

/** What was done, as a client reads it, who knows none of the trade's own words. */
export function inClientsWords(label: string): string {
  // Earlier versions put "Repair: " before these titles too.
  return withoutNeedlessRepair(label).replaceAll(MERGE_PAGES, 'One page instead of several for ');
}
