import type { PageChange } from './page-changes.ts';

/** What a link may bring to a page's text: entries in the menu and the footer, and some lines about where it leads. */
const WORDS_OF_LINK = 40;

/** Whether other links, and what is said of them, may be all that changed: a new page changes the menus of all others. */
export function isMenuChange(
  fields: PageChange['fields'],
  links: number,
  wordsBefore: number | null,
  wordsAfter: number | null,
): boolean {
  // An unknown count is no few words.
  const words = Math.abs((wordsAfter ?? Number.NaN) - (wordsBefore ?? Number.NaN));
  const mayBeMenu = fields.includes('links') && fields.every((field) => ['text', 'links'].includes(field));
  return mayBeMenu && words <= links * WORDS_OF_LINK;
}
