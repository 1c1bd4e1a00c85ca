import type { PageHead } from './read-head.ts';

/** Where a page asks search engines to leave it out, in its own words. */
export interface NoIndex {
  where: 'page' | 'header';
  says: string;
}

const MOST_SHOWN = 100;
/** Directives of the header that themselves hold a colon. Any other word before one names a crawler. */
const WITH_VALUE = /^(unavailable_after|max-[a-z-]+)$/;

/** Whether a page or the headers it came with ask Google, or everybody, to leave it out. Null when not. */
export function findNoIndex(
  { robots }: Pick<PageHead, 'robots'>,
  headers: Headers,
  now: Date,
): NoIndex | null {
  const meta = robots.find(({ content }) => forbids(content.split(','), now));
  if (meta) return { where: 'page', says: meta.content.slice(0, MOST_SHOWN) };
  const header = headers.get('x-robots-tag');
  if (header === null || !forbids(forGoogle(header), now)) return null;
  return { where: 'header', says: header.slice(0, MOST_SHOWN) };
}

export function noIndexInWords({ where, says }: NoIndex): string {
  return `${where === 'page' ? 'Its robots meta tag' : 'Its header X-Robots-Tag'} says "${says}".`;
}

function forbids(directives: string[], now: Date): boolean {
  return directives.some(
    (directive, index) =>
      /^(noindex|none)$/i.test(directive.trim()) || hasRunOut(directives.slice(index, index + 2), now),
  );
}

/** Whether a page was only to be listed until a day that has gone by. Some ways to write one hold a comma. */
function hasRunOut([directive = '', next = '']: string[], now: Date): boolean {
  const until = /^\s*unavailable_after\s*:(.*)/i.exec(directive)?.[1];
  if (until === undefined) return false;
  const times = [until, `${until},${next}`].flatMap((text) => [text, text.replace(/ [A-Z]+\s*$/, '')]);
  // Only a few time zones are known by their letters. Without them it is still the right day.
  const time = times.map((text) => Date.parse(text)).find((parsed) => !Number.isNaN(parsed));
  return time !== undefined && time < now.getTime();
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
