/*
 * Each case plays a row of looks at one page, a day apart, into a fresh workspace, then checks
 * which advice missingPageAdvice draws from them. A look is a function that stores what a fetch, a
 * crawl or a noindex finding would leave behind. The cases turn on order: the same looks the other
 * way round can turn advice into null, as with a 404 before or after a 200.
 */
import { expect, test } from 'vitest';
import { startCollectionRun } from '#engine/storage/workspace/collection-runs.ts';
import { replaceFindingsForKind } from '#engine/storage/workspace/crawl-findings.ts';
import { recordPageContentHash } from '#engine/storage/workspace/page-content-hashes.ts';
import { addSiteFetch } from '#engine/storage/workspace/site-fetches.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { temporaryWarehouse } from '#test/support/temporary-warehouse.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { missingPageAdvice } from './missing-page.ts';

const PAGE = 'https://acme.example/menu';

type Look = (workspace: WorkspaceStore, siteUid: string, at: string) => void;

/**
 * A status of null stands for a fetch without an answer. The final address is the page's own
 * unless a case gives another, so that a plain 200 doesn't count as a move.
 */
const fetched =
  (httpStatus: number | null, finalUrl = PAGE): Look =>
  (workspace, siteUid, fetchedAt) =>
    addSiteFetch(workspace, { siteUid, target: 'url', url: PAGE, fetchedAt, httpStatus, finalUrl });
const missedByCrawl: Look = (workspace, siteUid, startedAt) => {
  const { id: runId } = startCollectionRun(workspace, { siteUid, runKind: 'full_audit', startedAt });
  // The finding is stored an hour after its run began. latestCrawl has to date it by the run's
  // start, or a page read meanwhile would look older than the broken link to it.
  const detectedAt = startedAt.replace('T00', 'T01');
  replaceFindingsForKind(workspace, siteUid, 'crawl', [
    {
      ...{ pageUrl: 'https://acme.example/', severity: 'medium', title: '', detail: '', detectedAt, runId },
      evidence: { rule: 'broken_link', links: ['https://acme.example/old', 'http://acme.example/menu'] },
    },
  ]);
};
const readByCrawl: Look = (workspace, siteUid, observedAt) =>
  recordPageContentHash(workspace, {
    ...{ siteUid, pageUrl: PAGE, observedAt, httpStatus: 200, rawHtmlSha256: 'menu' },
  });
const hidden =
  (findingKind: 'crawl' | 'health', evidence: object): Look =>
  (workspace, siteUid, detectedAt) =>
    replaceFindingsForKind(workspace, siteUid, findingKind, [
      {
        ...{ pageUrl: PAGE, severity: 'high', title: '', detail: '', detectedAt },
        evidence: { ...evidence, where: 'page' },
      },
    ]);
const hiddenByCrawl = hidden('crawl', { rule: 'noindex', says: 'noindex, follow' });
/**
 * One crawl finds a broken link to the http address at 00:00:00 and reads the https one at
 * 00:00:30. The reading is later than the start of the run, though earlier than the finding's
 * 01:00:00, so the page counts as there.
 */
const readAtOneAddress: Look = (workspace, siteUid, startedAt) => {
  missedByCrawl(workspace, siteUid, startedAt);
  readByCrawl(workspace, siteUid, startedAt.replace('00Z', '30Z'));
};

// A fetch without an answer doesn't outweigh an older crawl, so the page that a crawl missed stays
// gone. A noindex finding still holds after a later 200, as it isn't compared by date, but gives
// way to a 404, since being gone is told first.
test.each<[string, Look[], string | null]>([
  ['nobody looked at', [], null],
  ['that is gone', [fetched(200), fetched(404)], 'The page answers with HTTP 404: bring it back'],
  ['that is back', [missedByCrawl, fetched(404), fetched(200)], null],
  ['that leads home', [fetched(200, 'https://acme.example/')], 'The page redirects to the home page: '],
  ['that leads away', [fetched(200, 'https://parked.example/')], 'to the home page of parked.example: '],
  [
    'that moved',
    [fetched(200, 'https://www.acme.example/food/')],
    'The page now leads to /food/: count the clicks',
  ],
  [
    'that moved to another site',
    [fetched(200, 'https://bistro.example/menu')],
    'to https://bistro.example/menu: ',
  ],
  ['that only got a slash', [fetched(200, 'https://www.acme.example/menu/')], null],
  ['that only got a parameter', [fetched(200, 'https://www.acme.example/menu/?country=AU')], null],
  ['that moved, and came back', [fetched(200, 'https://acme.example/food'), readByCrawl], null],
  ['that a crawl missed', [fetched(200), missedByCrawl], 'The page no longer exists: bring it back'],
  ['that a crawl missed, and then gave no answer', [missedByCrawl, fetched(null)], 'no longer exists'],
  ['that a crawl found again', [fetched(404), missedByCrawl, readByCrawl], null],
  ['that a crawl found at one of its addresses only', [readAtOneAddress], null],
  [
    'that asks to be left out',
    [hiddenByCrawl, fetched(200)],
    'leave it out. Its robots meta tag says "noindex, follow".',
  ],
  ['that is the home page and asks the same', [hidden('health', { metaRobots: 'none' })], 'tag says "none".'],
  ['that asked to be left out and is gone since', [hiddenByCrawl, fetched(404)], 'HTTP 404: bring it back'],
])('of a page %s the last look tells', (_which, looks, advice) => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace, { slug: 'acme', url: 'https://acme.example' });
  looks.forEach((look, day) => {
    // The place in the list becomes the date: the first look is on 2026-12-01, the second on
    // 2026-12-02. One digit is enough for up to nine looks.
    look(workspace, siteUid, `2026-12-0${day + 1}T00:00:00Z`);
  });
  // The warehouse gets no search days here, so movedStep has nothing to tell, and a page on
  // another site is named by its full address.
  const found = missingPageAdvice(
    { gsc: temporaryWarehouse(), workspace },
    getSite(workspace, siteUid)!,
    PAGE,
  );
  if (advice === null) expect(found).toBeNull();
  else expect(found).toContain(advice);
});
