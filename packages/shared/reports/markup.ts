import { asItReads } from '../unseen-characters.ts';

/** HTML that is safe to insert. Only `html` makes it. */
export interface Markup {
  readonly __html: string;
}

type Part = string | number | Markup | readonly Part[];

const made = new WeakSet<object>();
const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/**
 * Escapes whatever is put into the template, save for markup that was made the same way. What can't be seen is left out:
 * it could turn the text around it.
 */
export function html(texts: TemplateStringsArray, ...parts: readonly Part[]): Markup {
  const markup = {
    __html: texts.map((text, at) => text + (at < parts.length ? written(parts[at]!) : '')).join(''),
  };
  made.add(markup);
  return markup;
}

function written(part: Part): string {
  if (Array.isArray(part)) return part.map(written).join('');
  if (typeof part === 'object' && made.has(part)) return (part as Markup).__html;
  return asItReads(String(part)).replace(/[&<>"']/g, (character) => ENTITIES[character]!);
}
