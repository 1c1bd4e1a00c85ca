/*
 * Builds a small crawled site by hand, with links given as places in its page list, and checks the
 * exact wording and order of what the finder tells about it.
 */
import { expect, test } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { findStarvedPages } from './find-starved-pages.ts';
import { KnownAddresses } from './known-addresses.ts';

const HOME = 'https://a.example';

test('a page that people search for and one page links to is found, whatever the link leads through', () => {
  const store = workspaceStore();
  const addresses = new KnownAddresses(getSite(store, siteIn(store, { url: HOME }))!);
  const paths = [
    '/',
    '/a',
    '/b',
    '/c',
    '/lonely',
    '/lost',
    '/old-home',
    '/hot-water/',
    '/hot-water',
    '/lawns/',
  ];
  // The finder reads nothing of a page but its url, so the fields left out here don't matter.
  const pages = paths.map((path) => ({
    ...{ url: HOME + path, title: path, hasDescription: true, canonical: null, gap: null },
  }));
  for (const path of paths) addresses.add(HOME + path, 0);
  // Places in `paths`: the home page, /a and /b. Without its link to itself, /a still has two, one
  // more than counts as few.
  for (const place of [0, 1, 2]) {
    // Google counts the last two of them with a slash, at which they answer too.
    for (const path of ['/', '/a', '/b', '/c', '/hot-water', '/lawns/index.html'])
      addresses.add(HOME + path, 1, place);
  }
  addresses.add(`${HOME}/lonely-before`, 1, 1)!.leadsTo = `${HOME}/lonely`;
  // A page's link to itself brings nobody there.
  addresses.add(`${HOME}/lost`, 1, 5);
  // 90 impressions pass the minimum of 50. Nobody read /elsewhere, so it is skipped.
  const searched = ['/', '/a', '/lonely', '/lost', '/hot-water/', '/lawns/', '/elsewhere'].map((path) => ({
    path,
    clicks: 4,
    impressions: 90,
  }));
  const crawled = { outcome: 'completed', pages, addresses, isWhole: true, missing: [] } as const;
  // Nothing links to /old-home either, but 3 impressions are too few to tell of it.
  const found = findStarvedPages(crawled as never, [
    ...searched,
    { path: '/old-home', clicks: 0, impressions: 3 },
  ]);
  // Ten paths make nine pages, as both spellings of /hot-water share a key; less the page itself,
  // 8 are left.
  expect(found.map(({ title, detail }) => `${title}: ${detail}`)).toEqual([
    'Hardly any page links to /lonely: 1 of 8 other pages links to it. In 56 days, searches showed it 90 times and brought 4 clicks.',
    'No page links to /lost: None of 8 other pages link to it. In 56 days, searches showed it 90 times and brought 4 clicks.',
  ]);
});
