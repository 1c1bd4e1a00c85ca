import { TagParser } from '../sources/web/flat-parser.ts';

/** How a page points to an app. */
export interface StoreSigns {
  /** The app that Safari offers above the page. Null without a banner. */
  bannerAppId: string | null;
  hasBanner: boolean;
  /** Search engines are told that the page is about an app. */
  hasStructuredData: boolean;
  /** Into the App Store and Google Play. */
  storeLinks: string[];
}

const STORES = /^(apps|itunes)\.apple\.com$|^play\.google\.com$/;
const MOST_LINKS = 50;
/** The type itself, and those that are kinds of it. */
const APP_TYPES = ['SoftwareApplication', 'MobileApplication', 'WebApplication', 'VideoGame'];

export function readStoreSigns(html: string, address: string): StoreSigns {
  const links = new Set<string>();
  const data: string[] = [];
  let banner: string | null = null;
  let isData = false;
  const closed = (tag: string) => {
    if (tag === 'script') isData = false;
  };
  const parser = new TagParser(html, closed, {
    onopentag(tag, { name, content, href, type }) {
      if (tag === 'meta' && name?.trim().toLowerCase() === 'apple-itunes-app') banner ??= content ?? '';
      if (tag === 'script' && type?.trim().toLowerCase() === 'application/ld+json') {
        isData = true;
        data.push('');
      }
      const link = tag === 'a' && href ? URL.parse(href, address) : null;
      if (link && STORES.test(link.hostname) && links.size < MOST_LINKS) links.add(link.href);
    },
    ontext(text) {
      if (isData) data.push(data.pop() + text);
    },
  });
  parser.end(html);
  return {
    bannerAppId: /app-id\s*=\s*(\d+)/i.exec(banner ?? '')?.[1] ?? null,
    hasBanner: banner !== null,
    hasStructuredData: data.some(isAboutApp),
    storeLinks: [...links],
  };
}

/** The app that a link into the App Store leads to. */
export function appIdIn(link: string): string | null {
  return link.includes('apple.com/') ? (/\/id(\d+)/.exec(link)?.[1] ?? null) : null;
}

function isAboutApp(json: string): boolean {
  try {
    let found = false;
    JSON.parse(json, (key, value) => {
      // One thing can be of several types, named by their whole address or without it.
      const types = key === '@type' ? [value].flat() : [];
      found ||= types.some((type) =>
        APP_TYPES.includes(String(type).replace(/^https?:\/\/schema\.org\//, '')),
      );
      return value;
    });
    return found;
  } catch {
    // Search engines can't read it either.
    return false;
  }
}
