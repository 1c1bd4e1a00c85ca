import { parseJson } from '#shared/parse-json.ts';
import { TagParser } from '../sources/web/flat-parser.ts';
import { type PageContent, readContent, wordsOf } from '../sources/web/read-content.ts';

export interface Asset {
  url: string;
  kind: 'script' | 'stylesheet' | 'image';
}

/** What a page offers to whoever opens it, as it is served. */
export interface LivePage extends Pick<PageContent, 'h1' | 'canonical' | 'robots'> {
  wordCount: number;
  hasNav: boolean;
  /** Something to call, write to, fill in or order by. */
  hasCta: boolean;
  jsonLdTypes: string[];
  /** All of its structured data can be read. */
  isDataSound: boolean;
  assets: Asset[];
}

const LEADS_TO_CONTACT =
  /\b(?:contact|call|book|quote|enquir\w+|inquir\w+|buy|order|shop|cart|sign up|subscribe|download|get (?:started|in touch|the app)|appointment|reserve|donate|apply)\b/i;

export function readLivePage(html: string, address: string): LivePage {
  const { h1, canonical, robots, text } = readContent(html, address);
  const assets = new Map<string, Asset>();
  const data: string[] = [];
  let hasNav = false;
  let hasCta = false;
  let isData = false;
  let isLink = false;
  let base = address;
  const add = (kind: Asset['kind'], link: string | undefined) => {
    const url = link ? URL.parse(link, base) : null;
    if (url && /^https?:$/.test(url.protocol)) assets.getOrInsert(url.href, { url: url.href, kind });
  };
  const closed = (tag: string) => {
    if (tag === 'script') isData = false;
    if (tag === 'a') isLink = false;
  };
  const parser = new TagParser(html, closed, {
    onopentag(tag, { href, src, rel, type, role }) {
      if (tag === 'base' && href) base = URL.parse(href, address)?.href ?? base;
      if (tag === 'nav' || role === 'navigation') hasNav = true;
      if (tag === 'form' || tag === 'button' || (tag === 'a' && /^(?:tel|mailto|sms):/i.test(href ?? ''))) {
        hasCta = true;
      }
      if (tag === 'a') isLink = true;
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
  const read = data.map((json) => parseJson(json));
  return {
    h1,
    canonical,
    robots,
    wordCount: wordsOf({ text }).length,
    hasNav,
    hasCta,
    jsonLdTypes: typesIn(read),
    isDataSound: read.every((value) => value !== undefined),
    assets: [...assets.values()],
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
