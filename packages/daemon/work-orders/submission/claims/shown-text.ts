import { decodeHTML } from 'entities';

/** A data file of PHP begins with "<?php", and its first ">" belongs to an arrow. */
const TAG = /<(?!\?[^<>]*[^<>?]>)[^<>]*>/g;
const ENTRY_END = /<\/(?:article|li|tr)>/i;
/** Ends of what a reader takes for one piece. */
const PIECE_END =
  /<\/?(?:p|li|tr|h[1-6]|div|section|article|ul|ol|table|header|footer|nav|dl|title)\b[^<>]*>|<br\b[^<>]*>|<\/dd\b[^<>]*>/gi;
/** Marked as in Markdown. */
const HEADING = /<h([1-6])\b[^<>]*>/gi;
const CELL_END = /<\/(?:td|th|dt|span|label|button)\b[^<>]*>/gi;
/** What stands in these is for programs. */
const FOR_PROGRAMS =
  /\s(?:class|className|id|style|src|srcset|rel|target|data-[\w-]+)=(?:"[^"]*"|'[^']*'|\{[^{}]*\})/g;
/** In data for search engines, "Service" and "Offer" name no service, and what a program returns is no tax return. */
const WORD_OF_CODE = /"@type"\s?:\s?"[^"]*"|^[ \t]*return(?= ?[<([{"'`])/gm;

/**
 * A text as a reader sees it, with an empty line between the entries of a list, and what its tags hold besides, such as
 * descriptions and phone links.
 */
export function shownTexts(text: string): string[] {
  const plain = plainText(text);
  const tags = plain.match(TAG)?.map((tag) => tag.replaceAll(FOR_PROGRAMS, '')) ?? [];
  const seen = plain
    .split(ENTRY_END)
    .map((entry) =>
      entry
        .replaceAll(WORD_OF_CODE, '')
        .replaceAll(HEADING, (_, level) => `\n${'#'.repeat(level)} `)
        .replaceAll(PIECE_END, '\n')
        .replaceAll(CELL_END, ' ')
        .replaceAll(TAG, '')
        .split('\n')
        .map((line) => line.trim())
        .filter((line) => line !== '')
        .join('\n'),
    )
    .filter((entry) => entry !== '')
    .join('\n\n');
  const told = tags.filter((tag) => /\d|(?:content|alt|title|label)=/i.test(tag)).join('\n');
  // Characters can be written as their name or number.
  return [seen, told].map((each) => plainText(decodeHTML(each))).filter((each) => each !== '');
}

/** Without what nobody sees, and with the plain form of hyphens that don't break and of longer dashes. */
function plainText(text: string): string {
  return text
    .normalize('NFKC')
    .replaceAll(/\p{DI}/gu, '')
    .replaceAll(/[\u2010-\u2015\u2212]/g, '-');
}
