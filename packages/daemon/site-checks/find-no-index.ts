import type { Page } from './read-page.ts';

/** Where a page asks search engines to leave it out, in its own words. */
export interface NoIndex {
  where: 'page' | 'header';
  says: string;
}

const MOST_SHOWN = 100;
/** Directives of the header that themselves hold a colon. Any other word before one names a crawler. */
const WITH_VALUE = /^(unavailable_after|max-[a-z-]+)$/;

/** Whether a page or the headers it came with ask Google, or everybody, to leave it out. Null when not. */
export function findNoIndex(page: Page, headers: Headers): NoIndex | null {
  const meta = page.robots.find(({ content }) => forbids(content.split(',')));
  if (meta) return { where: 'page', says: meta.content.slice(0, MOST_SHOWN) };
  const header = headers.get('x-robots-tag');
  if (header === null || !forbids(forGoogle(header))) return null;
  return { where: 'header', says: header.slice(0, MOST_SHOWN) };
}

function forbids(directives: string[]): boolean {
  return directives.some((directive) => /^(noindex|none)$/i.test(directive.trim()));
}

/** The directives for everybody and for Googlebot. One after a crawler's name is for that crawler. */
function forGoogle(header: string): string[] {
  let agent = 'googlebot';
  return header.split(',').flatMap((part) => {
    const [, name, directive = part] = /^\s*([\w-]+)\s*:\s*(.*)$/.exec(part) ?? [];
    if (!name || WITH_VALUE.test(name.toLowerCase())) return agent === 'googlebot' ? part : [];
    agent = name.toLowerCase();
    return agent === 'googlebot' ? directive : [];
  });
}
