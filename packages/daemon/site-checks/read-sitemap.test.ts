/*
 * Runs the sitemap reader over small bodies in each form it takes, and over broken or foreign
 * ones, which must give null.
 */
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { readSitemap, type Sitemap } from './read-sitemap.ts';

/**
 * Counts as two pages: the empty url element is an entry too, while the image inside the first is
 * not.
 */
const PAGES = '<urlset><url><loc>https://a.example/</loc><image:image/></url><url/></urlset>';

test.each<[what: string, body: string | Buffer, sitemap: Sitemap | null]>([
  ['pages', `\uFEFF<?xml version="1.0"?>\n<!-- by hand -->${PAGES}`, { pages: 2 }],
  ['pages whose elements have a prefix', '<s:urlset><s:url></s:url></s:urlset>', { pages: 1 }],
  ['pages in a packed file', gzipSync(PAGES), { pages: 2 }],
  ['more pages than are counted, in a packed file', gzipSync(PAGES.repeat(1_000)), { pages: null }],
  ['a packed file that breaks off', gzipSync(PAGES).subarray(0, 40), null],
  ['none', '<urlset/>', { pages: 0 }],
  [
    'further sitemaps',
    '<sitemapindex><sitemap><loc>\n https://a.example/?a=1&amp;b=é </loc></sitemap></sitemapindex>',
    { sitemaps: ['https://a.example/?a=1&b=é'] },
  ],
  ['a feed', '<rss><channel><item/><item/></channel></rss>', { pages: 2 }],
  ['a list', 'https://a.example/\r\nhttps://a.example/b\r\n', { pages: 2 }],
  ['what breaks off', '<urlset><url></url><url>', null],
  ['what goes deeper and deeper', `<urlset>${'<a>'.repeat(1_000_000)}`, null],
  ['a page', '<!doctype html><html><body>Not found</body></html>', null],
  ['a text', 'Not found', null],
  ['nothing', '', null],
])('%s', async (_what, body, sitemap) => {
  // The limit of 10,000 bytes applies to packed bodies once unpacked. The deep file of some 3 MB
  // is plain, so it is its depth that gets it refused.
  expect(await readSitemap(Buffer.from(body), 10_000)).toEqual(sitemap);
});
