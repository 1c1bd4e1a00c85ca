import { parseJson } from '#shared/parse-json.ts';
import { TagParser } from '../sources/web/flat-parser.ts';
import { pageBase } from '../sources/web/page-base.ts';
import { fingerprintOf, type PageContent, readContent, wordsOf } from '../sources/web/read-content.ts';

export interface Asset {
  url: string;
  kind: 'script' | 'stylesheet' | 'image';
}

/** What a page offers to whoever opens it, as it is served. */
export interface LivePage extends Pick<PageContent, 'title' | 'h1' | 'canonical' | 'robots'> {
  wordCount: number;
  hasNav: boolean;
  /** Something to call, write to, fill in or order by. */
  hasCta: boolean;
  jsonLdTypes: string[];
  /** All of its structured data can be read. */
  isDataSound: boolean;
  assets: Asset[];
  /** Fingerprints of its visible text, as a crawl keeps it, and of all that it says. */
  textSha256: string;
  contentSha256: string;
}

const LEADS_TO_CONTACT =
  /\b(?:contact|call|book|quote|enquir\w+|inquir\w+|buy|order|shop|cart|sign up|subscribe|download|get (?:started|in touch|the app)|appointment|reserve|donate|apply)\b/i;

/** What a menu can be made of. Other elements have no end tag, or hold the whole page. */
const MAY_BE_MENU = /^(?:header|footer|section|aside|div|table|td|ul|ol|menu)$/;
/** In an id, a class or a tag, but for "navy" and "unavailable". */
const SAYS_MENU = /nav(?![ay])|menu/i;
/** What old browsers needed around scripts, and some sites still put around their data. Search engines pass over it. */
const AROUND_DATA = /^(\/[/*] ?)?<!(--|\[CDATA\[)( ?\*\/)?|(\/[/*] ?)?(--|\]\])>( ?\*\/)?$/g;
/** What can differ in an address with each request: times, tokens, and the code that stands for a hidden e-mail address. */
const PASSING = /#.*|=(?=[a-z_-]*\d)[\w-]{8,}(?=[?&#]|$)/gi;

export function readLivePage(html: string, address: string): LivePage {
  const { title, description, h1, canonical, robots, text } = readContent(html, address);
  const assets = new Map<string, Asset>();
  const data: string[] = [];
  /** Where its links lead, and what it shows besides its text. */
  const parts: string[] = [];
  let hasNav = false;
  let hasCta = false;
  let isData = false;
  let isLink = false;
  /** The tag of the menu that is being read, and how many of its kind are open. */
  let menu: string | null = null;
  let depth = 0;
  let base = address;
  const add = (kind: Asset['kind'], link: string | undefined) => {
    const url = link ? URL.parse(link, base) : null;
    if (url && /^https?:$/.test(url.protocol)) assets.getOrInsert(url.href, { url: url.href, kind });
  };
  const closed = (tag: string) => {
    if (tag === 'script') isData = false;
    if (tag === 'a') isLink = false;
    if (tag === menu && --depth === 0) menu = null;
  };
  const parser = new TagParser(html, closed, {
    onopentag(tag, { id, class: classes, href, src, alt, rel, type, role }) {
      if (tag === 'base') base = pageBase(href, address) ?? base;
      if (tag === 'nav' || role === 'navigation') hasNav = true;
      if (MAY_BE_MENU.test(tag) && SAYS_MENU.test([tag, id, classes].join(' '))) menu ??= tag;
      if (tag === menu) depth += 1;
      // The dishes of a restaurant and the choices in a form lead nowhere.
      if (menu && tag === 'a' && href && !/^(?:#$|javascript:)/i.test(href)) hasNav = true;
      if (tag === 'form' || tag === 'button' || (tag === 'a' && /^(?:tel|mailto|sms):/i.test(href ?? ''))) {
        hasCta = true;
      }
      if (tag === 'a') isLink = true;
      // Scripts and stylesheets have another name whenever a site is built.
      if (tag !== 'script' && tag !== 'link') {
        const links = [href, src].map((link) => link?.replaceAll(PASSING, ''));
        parts.push(...[alt, ...links].filter((part) => part !== undefined));
      }
      if (tag === 'img') add('image', src);
      if (tag === 'link' && /\bstylesheet\b/i.test(rel ?? '')) add('stylesheet', href);
      if (tag === 'script') {
        add('script', src);
        isData = type?.trim().toLowerCase() === 'application/ld+json';
        if (isData) data.push('');
      }
    },
    ontext(piece) {
      if (isData) data.push(data.pop() + piece);
      if (isLink && LEADS_TO_CONTACT.test(piece)) hasCta = true;
    },
  });
  parser.end(html);
  const read = data
    .map((json) => json.trim().replaceAll(AROUND_DATA, ''))
    // Some is left empty for a script to fill, such as that of reviews.
    .filter((json) => json.trim() !== '')
    .map(parseJson);
  return {
    title,
    h1,
    canonical,
    robots,
    wordCount: wordsOf({ text }).length,
    hasNav,
    hasCta,
    jsonLdTypes: typesIn(read),
    isDataSound: read.every((value) => value !== undefined),
    assets: [...assets.values()],
    textSha256: fingerprintOf(text),
    contentSha256: fingerprintOf(JSON.stringify([title, description, text, data, parts])),
  };
}

/** All types that structured data names. A loop, since a page can nest its data deeper than calls can go. */
function typesIn(data: readonly unknown[]): string[] {
  const types = new Set<string>();
  const open = [...data];
  for (const value of open) {
    if (value === null || typeof value !== 'object') continue;
    const own = '@type' in value ? [value['@type']].flat() : [];
    for (const type of own) if (typeof type === 'string') types.add(type);
    for (const inner of Object.values(value)) open.push(inner);
  }
  return [...types];
}
