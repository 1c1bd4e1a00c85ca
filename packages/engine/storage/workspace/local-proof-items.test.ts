/*
 * Checks that storing a job under a known id changes its details but not where and when it was
 * first recorded, and that listing and deleting find the right jobs.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { deleteLocalProofItem, listLocalProofItems, upsertLocalProofItem } from './local-proof-items.ts';

afterEach(() => vi.useRealTimers());

test('a changed job stays with its site and its first day', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-02T01:00:00Z') });
  const store = workspaceStore();
  const job = { siteUid: siteIn(store), locality: 'Fremantle', jobDate: '2026-02-20', summary: 'New oven' };
  const first = upsertLocalProofItem(store, { ...job, postcode: '6160', source: 'gbp_review' });
  vi.setSystemTime('2026-04-01T01:00:00Z');
  // The update sets neither site_uid nor created_at, so the siteUid given here and the later clock
  // have no effect. Postcode and source are left out and go back to '' and 'manual'.
  const second = upsertLocalProofItem(store, {
    ...job,
    id: first.id,
    siteUid: siteIn(store),
    summary: 'Two ovens',
  });
  expect(second).toEqual({ ...first, postcode: '', source: 'manual', summary: 'Two ovens' });
});

test('jobs are found by locality in any letter case', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const add = (locality: string, jobDate: string) =>
    upsertLocalProofItem(store, { siteUid, locality, jobDate, summary: 'Oven' });
  const older = add('Fremantle', '2026-01-05');
  const newer = add('Fremantle', '2026-02-05');
  const other = add('Perth', '2026-01-20');
  // The newer job was added second but comes first, since the order is by job date.
  expect(listLocalProofItems(store, siteUid, 'FREMANTLE')).toEqual([newer, older]);
  expect(deleteLocalProofItem(store, newer.id)).toBe(true);
  expect(deleteLocalProofItem(store, newer.id)).toBe(false);
  expect(listLocalProofItems(store, siteUid)).toEqual([other, older]);
});
