/*
 * Checks foundChanges against a workspace store filled with page checks and releases. The first
 * test settles which differences count as a change, on which day they fall and which release
 * covers them by path. The second settles when a change on a page outside a release still belongs
 * to it, because its links explain the change.
 */
import { expect, test } from 'vitest';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { foundChanges } from './found-changes.ts';

test('a change lies between two successful checks of a page, and belongs to a release of those days', () => {
  const store = workspaceStore();
  // Sydney is eleven hours ahead of UTC in December, so a check at 20:00Z on the 5th falls on the
  // 6th there.
  const siteUid = siteIn(store, { time_zone: 'Australia/Sydney' });
  // The HTML hash differs with each check time, so /same also proves that new HTML with equal
  // title and text is no change.
  const check = (path: string, observedAt: string, found: object) =>
    recordPageContentHash(store, {
      siteUid,
      pageUrl: `https://a.example${path}`,
      observedAt,
      httpStatus: 200,
      rawHtmlSha256: observedAt,
      title: 'Baker',
      rawVisibleTextSha256: 'a',
      ...found,
    });
  for (const path of ['/menu', '/shop/bread', '/shopping', '/same', '/away']) {
    check(path, '2026-12-01T20:00:00Z', {});
  }
  // A title that is gone counts as a change, an unknown text hash doesn't: only 'title' is
  // expected.
  check('/menu', '2026-12-05T20:00:00Z', { title: null, rawVisibleTextSha256: null });
  check('/shop/bread', '2026-12-04T20:00:00Z', { rawVisibleTextSha256: 'b' });
  // The release date fits this page too, but /shopping merely begins with the same letters as
  // /shop and isn't below it.
  check('/shopping', '2026-12-03T20:00:00Z', { title: 'Lists' });
  check('/same', '2026-12-04T20:00:00Z', {});
  // The failed check is passed over, so /away is compared with its earlier success and shows no
  // change.
  check('/away', '2026-12-04T20:00:00Z', { httpStatus: 500, title: 'Error' });
  check('/away', '2026-12-05T20:00:00Z', {});
  createRelease(store, { siteUid, releaseDate: '2026-12-03', label: 'Bread', affectedPrefixes: ['/shop'] });

  const changes = foundChanges(store, getSite(store, siteUid)!, new Date('2026-12-08T00:00:00Z'));
  expect(changes.map(({ url, day, fields, release }) => [url, day, fields, release?.label])).toEqual([
    ['https://a.example/menu', '2026-12-06', ['title'], undefined],
    ['https://a.example/shop/bread', '2026-12-05', ['text'], 'Bread'],
    ['https://a.example/shopping', '2026-12-04', ['title'], undefined],
  ]);
  // Eight weeks later the same changes are too old to be told.
  expect(foundChanges(store, getSite(store, siteUid)!, new Date('2027-02-01T00:00:00Z'))).toEqual([]);
});

test('a page whose menu leads to a new page, or no longer to a removed one, belongs to the release of that', () => {
  const store = workspaceStore();
  // Both the links and the number of words must fit. Two new links with 80 more words still pass,
  // one new link with 60 more doesn't.
  const cases: [
    what: string,
    links: string[],
    found: object,
    releases: string[][],
    release: string | null,
  ][] = [
    ['a new page', ['/', '/old', '/new/'], {}, [['/new']], '/new'],
    ['a removed page', ['/'], {}, [['https://a.example/old/?utm_source=mail#top']], '/old'],
    ['pages below one', ['/', '/old', '/new/a', '/new/b'], { wordCount: 180 }, [['/new']], '/new'],
    ['two releases at once', ['/', '/new'], {}, [['/new'], ['/old']], '/old'],
    ['a new page in the place of an old one', ['/', '/new'], {}, [['/new']], '/new'],
    ['an old page gone, and nothing of the new one logged', ['/', '/new'], {}, [['/old']], null],
    ['a link to another page too', ['/', '/old', '/new', '/newer'], {}, [['/new']], null],
    ['a new title too', ['/', '/old', '/new'], { title: 'New' }, [['/new']], null],
    ['a new text too', ['/', '/old', '/new'], { wordCount: 160 }, [['/new']], null],
    ['a new text alone', ['/', '/old'], {}, [['/old']], null],
    ['unknown links', [], { internalLinks: null }, [['/new']], null],
  ];
  for (const [what, internalLinks, found, releases, expected] of cases) {
    // A site for each case keeps the releases of the others out.
    const siteUid = siteIn(store);
    const page = { siteUid, pageUrl: 'https://a.example/prices', httpStatus: 200, rawHtmlSha256: 'a' };
    const was = { rawVisibleTextSha256: 'a', wordCount: 100, internalLinks: ['/', '/old'] };
    recordPageContentHash(store, { ...page, ...was, observedAt: '2026-12-01T20:00:00Z' });
    // Three more words are what a changed menu might bring. The case's own values come last and
    // override these.
    const is = { rawVisibleTextSha256: 'b', wordCount: 103, internalLinks, ...found };
    recordPageContentHash(store, { ...page, ...is, observedAt: '2026-12-04T20:00:00Z' });
    for (const affectedPrefixes of releases) {
      // Resolving against the page turns a full address into its path, so the query, the fragment
      // and the final slash are gone from the label.
      const label = new URL(affectedPrefixes[0]!, page.pageUrl).pathname.replace(/\/$/, '');
      createRelease(store, { siteUid, releaseDate: '2026-12-03', label, affectedPrefixes });
    }
    const [change] = foundChanges(store, getSite(store, siteUid)!, new Date('2026-12-08T00:00:00Z'));
    // A soft expectation lets the remaining cases run after a failure, and each is named by its
    // description.
    expect.soft(change!.release?.label ?? null, what).toBe(expected);
  }
});
