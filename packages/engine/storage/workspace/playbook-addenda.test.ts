/*
 * Checks that saving a playbook's addendum again replaces only the one with the same scope, be it
 * a single site or every site.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { listPlaybookAddenda, upsertPlaybookAddendum } from './playbook-addenda.ts';

test('a playbook has one addendum for every site and one for each site', () => {
  const store = workspaceStore();
  const [bakery, florist] = [siteIn(store), siteIn(store)];
  const save = (contentMd: string, siteUid?: string) =>
    upsertPlaybookAddendum(store, { playbookSlug: 'refresh', contentMd, siteUid });
  const first = save('For all');
  save('For the bakery', bakery);
  save('For the florist', florist);
  // Without a site the scope is null, which must match the null already stored; the row is updated
  // and keeps its id.
  expect(save('For all, again')).toMatchObject({ id: first.id, site_uid: null });
  const contents = (siteUid?: string) => listPlaybookAddenda(store, siteUid).map((row) => row.content_md);
  expect(contents(bakery).sort()).toEqual(['For all, again', 'For the bakery']);
  expect(contents()).toHaveLength(3);
});
