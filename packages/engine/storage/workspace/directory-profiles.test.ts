/*
 * Checks that a site has one listing for each directory name, which a second check overwrites, and
 * that deleting it works only once.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import {
  deleteDirectoryProfile,
  listDirectoryProfiles,
  upsertDirectoryProfile,
} from './directory-profiles.ts';

test('a new check of a directory replaces all of its listing but the id', () => {
  const store = workspaceStore();
  const listing = { siteUid: siteIn(store), directoryName: 'Pages', profileUrl: 'https://pages.example/1' };
  const { id } = upsertDirectoryProfile(store, { ...listing, napMatch: false, rating: 4.5, notes: 'Old' });
  // Site and directory name match the stored row, so `dir_other` is dropped. Fields left out
  // become null rather than keeping 4.5 or `Old`, while a count of 0 stays 0.
  const checked = upsertDirectoryProfile(store, { ...listing, id: 'dir_other', reviewCount: 0 });
  expect(checked).toMatchObject({ id, nap_match: null, rating: null, review_count: 0, notes: null });
  expect(listDirectoryProfiles(store, listing.siteUid)).toEqual([checked]);
  expect([deleteDirectoryProfile(store, id), deleteDirectoryProfile(store, id)]).toEqual([true, false]);
});
