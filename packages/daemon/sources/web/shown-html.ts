import { TagParser } from './flat-parser.ts';
import { UNSEEN } from './read-content.ts';

const SIGNS: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

/** A page with nothing in it but its text, as `readContent` has it, and the bare tags around that. */
export function shownHtml(html: string): string {
  const shown: string[] = [];
  let unseen: string | null = null;
  const closed = (tag: string) => {
    if (unseen === null) shown.push(`</${tag}>`);
    if (tag === unseen) unseen = null;
  };
  const parser = new TagParser(html, closed, {
    onopentag(tag) {
      if (unseen !== null) return;
      if (UNSEEN.has(tag)) unseen = tag;
      shown.push(unseen === null ? `<${tag}>` : ' ');
    },
    ontext(text) {
      if (unseen === null) shown.push(text.replaceAll(/[&<>]/g, (sign) => SIGNS[sign]!));
    },
  });
  parser.end(html);
  return shown.join('');
}
