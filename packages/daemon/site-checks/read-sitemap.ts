import { setImmediate as turn } from 'node:timers/promises';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import { Parser } from 'htmlparser2';

/** What a sitemap lists: how many pages, null for more than are counted, or which further sitemaps. */
export type Sitemap = { pages: number | null } | { sitemaps: string[] };

/** The element that holds an entry, by the root element of the file. */
const ENTRY_OF = new Map([
  ['urlset', 'url'],
  ['sitemapindex', 'sitemap'],
  ['rss', 'item'],
  ['feed', 'entry'],
]);

const CHUNK = 256 * 1024;
/** No sitemap goes anywhere near as deep, and the deeper a file goes the longer each of its elements takes. */
const DEEPEST = 100;

/** Reads a sitemap in any form that search engines take. Null when it is none, or broken. */
export async function readSitemap(body: Buffer, maxBytes: number): Promise<Sitemap | null> {
  const unpacked = await unpack(body, maxBytes);
  if (unpacked === 'too_large') return { pages: null };
  if (unpacked === 'broken') return null;
  const isXml = new TextDecoder().decode(unpacked.subarray(0, 100)).trimStart().startsWith('<');
  return isXml ? readXml(unpacked) : readLines(unpacked.toString());
}

/** Some servers don't say that a file is packed. */
async function unpack(body: Buffer, maxBytes: number): Promise<Buffer | 'too_large' | 'broken'> {
  if (body[0] !== 0x1f || body[1] !== 0x8b) return body;
  return promisify(gunzip)(body, { maxOutputLength: maxBytes }).catch(({ code }) =>
    code === 'ERR_BUFFER_TOO_LARGE' ? 'too_large' : 'broken',
  );
}

async function readXml(body: Buffer): Promise<Sitemap | null> {
  const addresses: string[] = [];
  const open: string[] = [];
  let root = '';
  let pages = 0;
  const isInAddress = () => open.join('/') === 'sitemapindex/sitemap/loc';
  const parser = new Parser(
    {
      onopentag(tag) {
        // The elements may all carry a prefix.
        const name = tag.slice(tag.indexOf(':') + 1);
        root ||= name;
        open.push(name);
        if (open.length > DEEPEST) parser.pause();
        if (name === ENTRY_OF.get(root)) pages += 1;
        if (isInAddress()) addresses.push('');
      },
      ontext(text) {
        if (isInAddress()) addresses.push(addresses.pop() + text);
      },
      onclosetag() {
        open.pop();
      },
    },
    { xmlMode: true },
  );
  const decoder = new TextDecoder();
  for (let at = 0; at < body.length; at += CHUNK) {
    parser.write(decoder.decode(body.subarray(at, at + CHUNK), { stream: true }));
    if (open.length > DEEPEST) return null;
    // The service goes on answering while it reads.
    await turn();
  }
  // The end closes whatever is still open.
  const isComplete = open.length === 0;
  parser.end();
  if (!isComplete || !ENTRY_OF.has(root)) return null;
  return root === 'sitemapindex' ? { sitemaps: addresses.map((address) => address.trim()) } : { pages };
}

/** A plain list of addresses, one a line. */
function readLines(text: string): Sitemap | null {
  const lines = text.split(/[\r\n]+/).filter((line) => line.trim() !== '');
  const isList = lines.length > 0 && lines.every((line) => /^\s*https?:\/\/\S+\s*$/i.test(line));
  return isList ? { pages: lines.length } : null;
}
