import { FlatParser } from './flat-parser.ts';
import { pageBase } from './page-base.ts';

/** What a page asks of Googlebot, or of all crawlers, which it calls "robots". */
export interface RobotsTag {
  agent: string;
  content: string;
}

/** What a page says about itself to search engines and browsers. */
export interface PageHead {
  robots: RobotsTag[];
  /** The addresses that it names as its own. */
  canonicals: string[];
  /** The addresses of its icons, those made for browsers first. */
  icons: string[];
}

/** Reads the HTML of a page that came from an address. */
export function readHead(html: string, address: string): PageHead {
  const robots: PageHead['robots'] = [];
  const canonicals: string[] = [];
  const icons = { browser: [] as string[], touch: [] as string[] };
  let base = address;
  const parser = new FlatParser({
    onopentag(tag, { name, content, rel, href, type }) {
      if (tag === 'meta') robots.push(...robotsTag(name, content));
      if (tag === 'base') base = pageBase(href, address) ?? base;
      if (tag !== 'link' || !rel || !href) return;
      const relations = rel.toLowerCase().split(/\s+/);
      if (relations.includes('canonical')) canonicals.push(href);
      if (type?.includes('svg')) return;
      if (relations.includes('icon')) icons.browser.push(href);
      else if (relations.includes('apple-touch-icon')) icons.touch.push(href);
    },
  });
  parser.end(html);
  const addresses = (hrefs: string[]) => hrefs.flatMap((href) => URL.parse(href, base)?.href ?? []);
  return {
    robots,
    canonicals: addresses(canonicals).filter((address) => /^https?:/.test(address)),
    icons: addresses([...icons.browser, ...icons.touch]),
  };
}

/** What a meta tag asks, if it asks anything of these crawlers. */
export function robotsTag(name = '', content = ''): RobotsTag[] {
  const agent = name.trim().toLowerCase();
  return content && (agent === 'robots' || agent === 'googlebot') ? [{ agent, content }] : [];
}
