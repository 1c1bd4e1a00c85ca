import { fingerprintOf, readContent } from '../../../sources/web/read-content.ts';
import { shownHtml } from '../../../sources/web/shown-html.ts';
import type { ChangedText } from './audit-claims.ts';

/** A page as it is served now, and the title and the fingerprint of the text that a crawl read there. */
export interface StandingPage {
  html: string;
  title: string | null;
  textSha256: string | null;
}

/** In characters. A page has a few thousand, and a long price list some hundred thousand. */
const MOST_READ = 2_000_000;

/**
 * A text that was handed in for pages, with what they said before. Whoever may change a page could put a price there first,
 * so a page counts only while it still says what a crawl read, and without all that its fingerprint leaves out. Of its title,
 * the crawl has kept the words themselves.
 */
export function pageTexts(text: string, pages: readonly StandingPage[]): ChangedText[] {
  let room = MOST_READ;
  const stood = pages.flatMap(({ html, textSha256 }) => {
    const removed = shownHtml(html);
    const isAsCrawled = fingerprintOf(readContent(removed, '').text) === textSha256;
    if (removed.length > room || !isAsCrawled) return [];
    room -= removed.length;
    const { own, around } = partsOf(removed);
    return [
      { added: '', removed: own },
      { added: '', removed: around, stays: true },
    ];
  });
  const titles = pages.flatMap(({ title }) => (title === null ? [] : { added: '', removed: title }));
  return [{ added: text, removed: '' }, ...titles, ...stood];
}

/** A text for a page has neither what stands above its heading nor its footer, so these stay. */
function partsOf(page: string): { own: string; around: string } {
  const start = Math.max(page.indexOf('<h1>'), 0);
  const footer = page.lastIndexOf('<footer>');
  const end = footer > start ? footer : page.length;
  return { own: page.slice(start, end), around: `${page.slice(0, start)}\n\n${page.slice(end)}` };
}
