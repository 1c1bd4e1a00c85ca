/*
 * Takes one fact through an insert, two overwrites, a refused overwrite and two deletes. The steps
 * build on each other: the id from the first write is the one that the later steps expect, pass
 * back and delete by.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { deleteVerifiedFact, listVerifiedFacts, upsertVerifiedFact } from './verified-facts.ts';

test('a site has one fact under a key, which keeps its first id', () => {
  const store = workspaceStore();
  const phone = {
    siteUid: siteIn(store),
    factKey: 'phone_primary',
    value: '08 5550 0100',
    sourceKind: 'owner_confirmed',
  } as const;
  const first = upsertVerifiedFact(store, { ...phone, expiresAt: '2027-01-01T00:00:00Z' });
  const second = upsertVerifiedFact(store, { ...phone, id: 'fact_other', value: { office: null } });
  expect(second).toMatchObject({ id: first.id, value_json: '{"office":null}', expires_at: null });
  // The way an edited fact comes back: with its own id.
  const third = upsertVerifiedFact(store, { ...phone, id: first.id, value: false });
  expect(third).toMatchObject({ id: first.id, value_json: 'false' });

  // The key `abn` is new to the site, so this is an insert and not an overwrite, and the id
  // already in use makes it fail. The listing below shows that the stored fact is untouched.
  expect(() => upsertVerifiedFact(store, { ...phone, id: first.id, factKey: 'abn' })).toThrow('UNIQUE');
  expect(listVerifiedFacts(store, phone.siteUid)).toEqual([third]);
  expect(deleteVerifiedFact(store, first.id)).toBe(true);
  expect(deleteVerifiedFact(store, first.id)).toBe(false);
});
