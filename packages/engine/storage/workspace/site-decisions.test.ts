/*
 * Runs the decision upsert and listing against a workspace store created inside the test.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { listSiteDecisions, upsertSiteDecision } from './site-decisions.ts';

test('a changed decision keeps its site and its day, and stands again unless told otherwise', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const decision = { siteUid, category: 'content', title: 'No blog', rationale: 'Nobody reads it.' };
  const { id } = upsertSiteDecision(store, {
    ...decision,
    status: 'superseded',
    metadata: { by: 'owner' },
    decidedAt: '2026-01-05T00:00:00Z',
  });
  // Status and metadata are left out here, so the defaults overwrite 'superseded' and the owner
  // note. The second site and the August date are ignored, because the conflict branch sets
  // neither column.
  const changed = upsertSiteDecision(store, {
    ...decision,
    id,
    siteUid: siteIn(store),
    title: 'A small blog',
    decidedAt: '2026-08-05T00:00:00Z',
  });
  expect(changed).toMatchObject({
    site_uid: siteUid,
    title: 'A small blog',
    status: 'active',
    metadata_json: '{}',
    decided_at: '2026-01-05T00:00:00Z',
  });
  // Without an id the same title makes a second row, dated now and so listed first.
  const later = upsertSiteDecision(store, decision);
  expect(listSiteDecisions(store, siteUid)).toEqual([later, changed]);
});
