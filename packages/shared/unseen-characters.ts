/**
 * Control characters, and those that turn the direction of all text after them: whoever writes them can have others read
 * something else than what is stored. Marks beside single letters, which Hebrew and Arabic need, are none of them.
 */
const UNSEEN = /[\p{Cc}\u2028-\u202E\u2066-\u2069]/u;
const UNSEEN_BETWEEN_LINES = /[[\p{Cc}\u2028-\u202E\u2066-\u2069]--[\n\t]]+/gv;
const UNSEEN_OR_BLANK = /[\s\p{Cc}\u2028-\u202E\u2066-\u2069]+/gu;

export function hasUnseen(text: string): boolean {
  return UNSEEN.test(text);
}

/** A text of one or more lines as it reads. */
export function asItReads(text: string): string {
  return text.replace(/\r\n?|[\u2028\u2029]/g, '\n').replace(UNSEEN_BETWEEN_LINES, '');
}

/** The same in one line. */
export function inOneLine(text: string): string {
  return text.replace(UNSEEN_OR_BLANK, ' ').trim();
}
