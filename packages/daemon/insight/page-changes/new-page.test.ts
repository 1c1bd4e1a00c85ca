/*
 * Runs a table of made-up crawls through foundChanges and then newPageOf. For each case, /prices
 * is checked in the first and the last crawl and gains the listed links in between. Extra checks
 * then settle whether the linked page was there before. The order of times within a crawl matters,
 * as a page counts as new only by when a later full audit began.
 */
import { expect, test } from 'vitest';
import { startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { foundChanges } from './found-changes.ts';
import { newPageOf } from './new-page.ts';

test('a change is about the new page that it links to, unless that was there before', () => {
  const store = workspaceStore();
  const crawls = ['2026-12-01', '2026-12-04', '2026-12-08'] as const;
  const [first, between, last] = crawls;
  const now = new Date('2026-12-09T00:00:00Z');
  // The added word count of 60 is more than the 40 that one link may bring, so that case isn't a
  // menu change.
  const cases: [what: string, added: string[], found: object, checked: string[], newPage: string | null][] = [
    ['a new page', ['/new'], {}, [`${last} /new`], '/new'],
    ['one that a look at a few pages found', ['/new'], {}, [`${between} /new`], '/new'],
    ['one at two addresses', ['/new/index.html', '/new/'], {}, [`${last} /new/`], '/new/'],
    ['one that was there', ['/old'], {}, [`${first} /old`, `${last} /old`], null],
    ['one that was there last summer', ['/new'], {}, ['2026-01-20 /new', `${last} /new`], '/new'],
    ['its folder', ['/old/'], {}, [`${first} /old/index.html`, `${last} /old/`], null],
    ['its index file', ['/old/index.php'], {}, [`${first} /old`], null],
    ['its other host', ['/old'], {}, [`${first} //www.a.example/old`], null],
    ['two new pages', ['/new', '/newer'], {}, [`${last} /new`, `${last} /newer`], null],
    ['a new title too', ['/new'], { title: 'New' }, [`${last} /new`], null],
    ['a new text too', ['/new'], { wordCount: 160 }, [`${last} /new`], null],
    ['a file', ['/a.pdf'], {}, [], null],
    ['a file in the menu', ['/menu.pdf'], {}, [], '/menu.pdf'],
  ];
  for (const [what, added, found, checked, expected] of cases) {
    const siteUid = siteIn(store);
    // The start of the first full audit after the older check of /prices is the border: 4
    // December, 01:00. A page first seen at 02:30 that day is new, one seen on 1 December isn't.
    for (const day of crawls) {
      startCollectionRun(store, { siteUid, runKind: 'full_audit', startedAt: `${day}T01:00:00Z` });
    }
    const check = (day: string, time: string, path: string, more: object = {}) =>
      recordPageContentHash(store, {
        siteUid,
        pageUrl: new URL(path, 'https://a.example').href,
        observedAt: `${day}T${time}Z`,
        httpStatus: 200,
        rawHtmlSha256: 'a',
        wordCount: 100,
        ...more,
      });
    check(first, '01:01:00', '/prices', { internalLinks: ['/'] });
    check(last, '01:01:00', '/prices', { internalLinks: ['/', ...added], ...found });
    check(first, '01:02:00', '/about', { internalLinks: ['/'] });
    // A second page that gains /menu.pdf on the same day makes that file one of the menu, while
    // /a.pdf has no such witness.
    check(last, '01:02:00', '/about', { internalLinks: ['/', '/menu.pdf'] });
    for (const page of checked) {
      const [day, path] = page.split(' ') as [string, string];
      // Later than the check of /prices, as a crawl may reach a page hours after the one that
      // links to it.
      check(day, '02:30:00', path);
    }
    const changes = foundChanges(store, getSite(store, siteUid)!, now);
    const change = changes.find(({ url }) => url.endsWith('/prices'))!;
    expect.soft(newPageOf(store, change, changes, now), what).toBe(expected);
  }
});
