/*
 * Exercises the record of what pages looked like, against a store made anew in each test that
 * needs one: which link lists are kept, what a repeated record overwrites, how the listings choose
 * and order rows, and what forgetting links leaves behind.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { pragma } from '../query.ts';
import {
  forgetOldLinks,
  listChangedPages,
  listLatestPageContentHashes,
  listPageContentHashes,
  pageLinkPaths,
  recordPageContentHash,
} from './page-content-hashes.ts';

/**
 * Distinct paths of exactly `length` characters, slash included: `numbered(2)` gives "/0000000"
 * and "/0000001". The zero padding makes them sorted as text already, so the expected JSON needs
 * no sorting.
 */
const numbered = (count: number, length = 8) =>
  Array.from({ length: count }, (_, index) => `/${String(index).padStart(length - 1, '0')}`);

// The limits are tried on both sides. Repeats are dropped before counting, so 600 paths of which
// 88 are repeats pass as 512. 32 paths of 1024 characters make exactly 32768, and one more "/"
// tips the total over. A single unacceptable path makes the whole list null rather than being left
// out, and an empty list stays "[]", distinct from null.
test.each<[string, string[] | null, string | null]>([
  ['no list', null, null],
  ['a page without links', [], '[]'],
  ['any order and repetition', ['/b', '/a', '/Z', '/', '/b'], '["/","/Z","/a","/b"]'],
  ['512 distinct paths among 600', [...numbered(512), ...numbered(88)], JSON.stringify(numbered(512))],
  ['513 paths', numbered(513), null],
  ['a path of 1024 characters', numbered(1, 1024), JSON.stringify(numbered(1, 1024))],
  ['a path of 1025 characters', numbered(1, 1025), null],
  ['32768 characters', numbered(32, 1024), JSON.stringify(numbered(32, 1024))],
  ['32769 characters', [...numbered(32, 1024), '/'], null],
  ...['', 'shop', '//shop', '/shop?page=2', '/shop#top', '/our shop', '/our\\shop'].map(
    (path): [string, string[], null] => [`the path "${path}"`, ['/', path], null],
  ),
])('link paths of %s', (_, paths, stored) => {
  expect(pageLinkPaths(paths)).toBe(stored);
});

test('a second record of the same instant replaces the first whole', () => {
  const store = workspaceStore();
  const page = {
    siteUid: siteIn(store),
    pageUrl: 'https://bakery.example/',
    observedAt: '2026-03-02T01:00:00Z',
    httpStatus: 200,
    rawHtmlSha256: 'aa',
  };
  recordPageContentHash(store, {
    ...page,
    subject: 'competitor',
    title: 'Bakery',
    wordCount: 120,
    internalLinks: ['/menu'],
  });
  // The title, word count, links and subject are left out here, and must fall back to their
  // defaults instead of surviving from the first record.
  const second = recordPageContentHash(store, { ...page, httpStatus: 404, rawHtmlSha256: 'bb' });
  expect(second).toMatchObject({
    http_status: 404,
    raw_html_sha256: 'bb',
    subject: 'site',
    title: null,
    word_count: null,
    internal_links_json: null,
  });
  expect(listPageContentHashes(store, page.siteUid)).toEqual([second]);
});

test('observations are listed by page, by subject and by their newest', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const see = (pageUrl: string, day: number, subject: 'site' | 'competitor') =>
    recordPageContentHash(store, {
      siteUid,
      pageUrl,
      observedAt: `2026-03-0${day}T01:00:00Z`,
      httpStatus: 200,
      rawHtmlSha256: `day ${day}`,
      subject,
    });
  const homeBefore = see('https://bakery.example/', 1, 'site');
  const home = see('https://bakery.example/', 2, 'site');
  const rivalBefore = see('https://rival.example/', 1, 'competitor');
  const rival = see('https://rival.example/', 3, 'competitor');
  const about = see('https://bakery.example/about', 1, 'site');

  expect(listPageContentHashes(store, siteUid, home.page_url)).toEqual([home, homeBefore]);
  // The limit cuts across pages: day 3 of the rival and day 2 of the home page are the newest two.
  expect(listPageContentHashes(store, siteUid, null, 2)).toEqual([rival, home]);
  expect(listPageContentHashes(store, siteUid, null, 100, 'competitor')).toEqual([rival, rivalBefore]);
  // Ordered by URL and not by time, so the rival comes last although it was seen most recently.
  expect(listLatestPageContentHashes(store, siteUid)).toEqual([home, about, rival]);
  expect(listLatestPageContentHashes(store, siteUid, 'competitor')).toEqual([rival]);
});

test('each day on which pages changed is listed, however many changed on later ones', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  // How many of the four pages change on each day. The counts must not fall from one day to the
  // next, because a page going back to "the same" would count as changed too. The first day lists
  // nothing, having no earlier observation to differ from.
  const changedOn = { '03-01': 0, '03-05': 1, '03-12': 4, '03-19': 4 };
  for (const [day, changed] of Object.entries(changedOn)) {
    for (const page of [0, 1, 2, 3]) {
      recordPageContentHash(store, {
        siteUid,
        pageUrl: `https://bakery.example/${page}`,
        observedAt: `2026-${day}T01:00:0${page}Z`,
        httpStatus: 200,
        rawHtmlSha256: page < changed ? day : 'the same',
      });
    }
  }
  const listed = (inAll: number) =>
    listChangedPages(store, siteUid, '2026-03-02', { ofEachDay: 2, inAll }).map(({ observed_at }) =>
      observed_at.slice(5, 10),
    );
  // One change on the 5th, then two of the four on each later day, as `ofEachDay` allows.
  expect(listed(100)).toEqual(['03-05', '03-12', '03-12', '03-19', '03-19']);
  // With room for three, each day gets its first before any gets a second, so the single change of
  // the 5th isn't crowded out.
  expect(listed(3)).toEqual(['03-05', '03-12', '03-19']);
});

test('the room of forgotten links can be used again', () => {
  const store = workspaceStore();
  const page = { siteUid: siteIn(store), pageUrl: 'https://a.example/', httpStatus: 200, rawHtmlSha256: 'a' };
  // Twenty observations, each with about 2300 characters of links, enough to fill many database
  // pages. Their dates lie well beyond the 60 days that links are kept.
  for (let day = 10; day < 30; day += 1) {
    recordPageContentHash(store, {
      ...page,
      observedAt: `2025-01-${day}T00:00:00Z`,
      internalLinks: numbered(100, 20),
    });
  }
  forgetOldLinks(store, page.siteUid, page.pageUrl);
  expect(listPageContentHashes(store, page.siteUid)).toHaveLength(20);
  // Counts the database's unused pages: all twenty rows are still there, yet the space of their
  // links has been released.
  expect(pragma(store.db, 'freelist_count')).toBeGreaterThan(10);
});
