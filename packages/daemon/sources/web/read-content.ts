import { hash } from 'node:crypto';
import { cutText } from '#shared/cut-text.ts';
import { TagParser } from './flat-parser.ts';
import { LONGEST_ADDRESS, pageBase } from './page-base.ts';
import { type RobotsTag, robotsTag } from './read-head.ts';

/** What a page says to its readers, and where it leads. */
export interface PageContent {
  title: string | null;
  h1: string | null;
  /** Many hold nothing but a logo without words, or what a script types there. */
  hasH1: boolean;
  description: string | null;
  canonical: string | null;
  robots: RobotsTag[];
  /** All text between the tags that a reader without scripts would see. */
  text: string;
  /** The addresses it links to, each once and without its fragment. */
  links: string[];
  /** There are more than are kept. */
  hasMoreLinks: boolean;
  /** What it holds may change once it is shown. */
  hasScripts: boolean;
}

/** A page that links to more than this is a trap or a list for machines. */
const MOST_LINKS = 1_000;
const LONGEST_LINE = 500;

/** Elements whose text is for programs, or only for readers without scripts. */
export const UNSEEN = new Set(['script', 'style', 'noscript', 'template', 'title', 'iframe', 'noframes']);
/** Scripts of other types hold data. */
const RUNS = /^$|javascript|ecmascript|^module$/i;

/** Reads the HTML of a page that came from an address, as it was served or as a browser shows it. */
export function readContent(html: string, address: string): PageContent {
  const text: string[] = [];
  const title: string[] = [];
  const h1: string[] = [];
  const robots: RobotsTag[] = [];
  const hrefs = new Set<string>();
  let base = address;
  let description: string | null = null;
  let canonical: string | null = null;
  let hasScripts = false;
  let unseen: string | null = null;
  /** Where the text goes besides: a page has one title and one first heading. */
  let line: string[] | null = null;
  let isHeaded = false;
  let isInPicture = false;

  const heading = (piece: string) => {
    h1.push(piece);
    isHeaded ||= piece.trim() !== '';
  };
  const closed = (tag: string) => {
    if (tag === unseen) unseen = null;
    text.push(' ');
    line?.push(' ');
    if (tag === 'h1' || (tag === 'title' && !isInPicture)) line = null;
    if (tag === 'svg') isInPicture = false;
  };
  const parser = new TagParser(html, closed, {
    onopentag(tag, { name, content, rel, href: written = '', type, alt }) {
      if (unseen !== null) return;
      const href = written.length > LONGEST_ADDRESS ? '' : written;
      text.push(' ');
      line?.push(' ');
      if (UNSEEN.has(tag)) unseen = tag;
      // Pictures have titles too.
      if (tag === 'svg') isInPicture = true;
      if (tag === 'title' && title.length === 0 && !isInPicture) line = title;
      // Many a first one holds nothing but the logo.
      if (tag === 'h1' && !isHeaded) line = h1;
      if (tag === 'img' && line === h1) heading(alt ?? '');
      if (tag === 'script' && RUNS.test(type ?? '')) hasScripts = true;
      if (tag === 'base') base = pageBase(href, address) ?? base;
      if (tag === 'meta' && name?.trim().toLowerCase() === 'description') description ??= tidy(content);
      if (tag === 'meta') robots.push(...robotsTag(name, tidy(content) ?? ''));
      const relations = rel?.toLowerCase().split(/\s+/) ?? [];
      if (tag === 'link' && href && relations.includes('canonical')) canonical ??= webAddress(href, base);
      // What a page asks crawlers not to follow is often a button: into the basket, or out of an account.
      if ((tag !== 'a' && tag !== 'area') || !href || relations.includes('nofollow')) return;
      if (hrefs.size <= MOST_LINKS) hrefs.add(href);
    },
    ontext(piece) {
      if (unseen === null) text.push(piece);
      if (line === title) title.push(piece);
      // A drawing's title stands for it, as the text of any other picture does.
      else if (line === h1 && (unseen === null || unseen === 'title')) heading(piece);
    },
  });
  parser.end(html);

  const links = new Set([...hrefs].flatMap((href) => webAddress(href, base) ?? []));
  return {
    title: tidy(title.join('')),
    h1: tidy(h1.join('')),
    hasH1: h1.length > 0,
    description,
    canonical,
    robots,
    text: text.join('').replace(/\s+/g, ' ').trim(),
    links: [...links].slice(0, MOST_LINKS),
    hasMoreLinks: hrefs.size > MOST_LINKS,
    hasScripts,
  };
}

export function wordsOf({ text }: Pick<PageContent, 'text'>): string[] {
  return text === '' ? [] : text.split(' ');
}

export function fingerprintOf(text: string | Uint8Array): string {
  return hash('sha256', text);
}

/** A line of its own: a part of the page's text would keep the whole page in memory. */
function tidy(text: string | undefined): string | null {
  const line = cutText((text ?? '').replace(/\s+/g, ' ').trim(), LONGEST_LINE);
  return line === '' ? null : Buffer.from(line).toString();
}

function webAddress(href: string, base: string): string | null {
  const url = URL.parse(href.trim(), base);
  if (!url || !/^https?:$/.test(url.protocol)) return null;
  url.hash = '';
  url.username = '';
  url.password = '';
  return url.href;
}
