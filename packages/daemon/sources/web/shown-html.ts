import { TagParser } from './flat-parser.ts';
import { UNSEEN } from './read-content.ts';

const SIGNS: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };
/** What no element has in its name. But a page can have any tag, also <b$99>, and nobody sees it. */
const ODD_END = /[^\w:-].*/s;

/** A page with nothing in it but its text, as `readContent` has it, and the bare tags around that. */
export function shownHtml(html: string): string {
  const shown: string[] = [];
  let unseen: string | null = null;
  const showTag = (start: '<' | '</', tag: string) =>
    shown.push(unseen === null ? `${start}${tag.replace(ODD_END, '')}>` : ' ');
  const closed = (tag: string) => {
    showTag('</', tag);
    if (tag === unseen) unseen = null;
  };
  const parser = new TagParser(html, closed, {
    onopentag(tag) {
      if (UNSEEN.has(tag)) unseen ??= tag;
      showTag('<', tag);
    },
    ontext(text) {
      if (unseen === null) shown.push(text.replaceAll(/[&<>]/g, (sign) => SIGNS[sign]!));
    },
  });
  parser.end(html);
  return shown.join('');
}
