/*
 * Exercises the stored findings of a crawl against a workspace store made anew in each test. The
 * first test replaces one kind of finding for one site, once with a batch that fails and once with
 * one that succeeds, and compares the ids left. The second takes one finding through resolving and
 * being stored again under the same id.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  type FindingInput,
  listCrawlFindings,
  replaceFindingsForKind,
  resolveCrawlFinding,
  upsertCrawlFinding,
} from './crawl-findings.ts';

const broken: FindingInput = {
  pageUrl: 'https://bakery.example/',
  severity: 'high',
  title: 'Broken',
  detail: 'It does not load.',
};

test('a replacement leaves resolved findings, other kinds and other sites, and is all or nothing', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const saved = (id: string, findingKind: string, site = siteUid) =>
    upsertCrawlFinding(store, { ...broken, id, findingKind, siteUid: site });
  saved('open', 'health');
  saved('resolved', 'health');
  saved('other kind', 'quick_win');
  saved('other site', 'health', siteIn(store));
  resolveCrawlFinding(store, 'resolved');
  const ids = () =>
    listCrawlFindings(store, null, { unresolvedOnly: false })
      .map((finding) => finding.id)
      .sort();

  const before = ids();
  // The deletion spares `resolved`, so inserting that id again breaks the unique key. By then
  // `open` is deleted and the first finding inserted, and both steps must be undone for the ids to
  // match.
  expect(() =>
    replaceFindingsForKind(store, siteUid, 'health', [broken, { ...broken, id: 'resolved' }]),
  ).toThrow('UNIQUE');
  expect(ids()).toEqual(before);
  expect(replaceFindingsForKind(store, siteUid, 'health', [{ ...broken, id: 'new' }])).toBe(1);
  expect(ids()).toEqual(['new', 'other kind', 'other site', 'resolved']);
});

test('a finding is resolved once, and opens again when it is found again', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const { id } = upsertCrawlFinding(store, { ...broken, siteUid, findingKind: 'health' });
  expect([resolveCrawlFinding(store, id), resolveCrawlFinding(store, id)]).toEqual([true, false]);
  expect(listCrawlFindings(store, siteUid)).toEqual([]);
  // The conflict update leaves `site_uid` alone, so the new site passed here is ignored.
  const again = upsertCrawlFinding(store, { ...broken, id, siteUid: siteIn(store), findingKind: 'health' });
  expect(again).toMatchObject({ id, site_uid: siteUid, resolved_at: null });
  // A limit of 0 is raised to 1, so the finding still comes back.
  expect(listCrawlFindings(store, siteUid, { findingKind: 'health', limit: 0 })).toEqual([again]);
});
