/*
 * Stores two samples of one prompt, one with a verdict and one with hardly any optional field,
 * then checks the stored columns, the order of the listing and its engine filter.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { insertVisibilityObservation, listVisibilityObservations } from './visibility-observations.ts';

test('a sample keeps apart what was judged false and what was not judged', () => {
  const store = workspaceStore();
  const siteUid = siteIn(store);
  const sample = { siteUid, batchId: 'b', source: 'manual', prompt: 'best bakery' } as const;
  const older = insertVisibilityObservation(store, {
    ...sample,
    engine: 'claude',
    mentioned: false,
    citations: ['https://bakery.example/'],
    observedAt: '2026-08-01T00:00:00Z',
  });
  const newer = insertVisibilityObservation(store, { ...sample, engine: 'gemini' });
  // `mentioned` was given as false and is stored as 0, while `cited` was left out and stays null.
  // The index falls back to 1 and the missing competitors to an empty JSON array.
  expect(older).toMatchObject({
    mentioned: 0,
    cited: null,
    sample_index: 1,
    citations_json: '["https://bakery.example/"]',
    competitors_json: '[]',
  });
  expect(listVisibilityObservations(store, siteUid)).toEqual([newer, older]);
  expect(listVisibilityObservations(store, siteUid, { engine: 'claude' })).toEqual([older]);
});
