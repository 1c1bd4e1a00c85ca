/*
 * Follows a release from its creation through a freeze to its sign-off, and beside it a merged
 * release that has no read-back yet. The steps share one workspace and must run in this order,
 * because the list and the sign-off rely on the freeze set before them.
 */
import { expect, test } from 'vitest';
import { createRelease } from '#engine/storage/workspace/releases.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test('a logged release shows its read-back, and a merged one waits for its deployment', async () => {
  const world = await startWorld();
  const { workspace } = world.service.context.stores;
  const { ask } = await askBridge(world);
  const siteUid = siteIn(workspace, { time_zone: 'Australia/Sydney' });
  const logged = await ask('releases.create', { siteUid, releaseDate: '2026-12-01', label: 'New menu' });
  // The window before the release runs from 17 to 30 November, which is 14 days with both ends
  // counted, and stops the day before the release.
  expect(logged).toMatchObject({
    commit_sha: null,
    affected_prefixes: [],
    freeze_active: false,
    verdict: 'waiting_gsc_lag',
    verdict_signed_at: null,
    metrics: {
      preWindow: '2026-11-17 → 2026-11-30',
      postWindow: 'Waiting GSC lag',
      preClicks: null,
      windowDays: 14,
    },
    provenance: {
      source: 'gsc.db + site_releases',
      observedAt: '2026-12-18',
      note: 'Waiting for final Search Console data after the release.',
    },
  });
  const merged = {
    siteUid,
    releaseDate: '2026-12-02',
    label: 'Merged',
    detectionSource: 'pr_merge',
  } as const;
  // Written straight to the store, which lets the test set the detection source itself.
  createRelease(workspace, merged);
  const releaseId = logged.id;
  expect(await ask('releases.toggleFreeze', { releaseId, freezeActive: true })).toMatchObject({
    freeze_active: true,
  });
  const { releases, activeFreeze } = await ask('releases.list', { siteUid });
  // The release of 2 December is expected ahead of that of 1 December, although it was added
  // later.
  expect(releases).toMatchObject([
    {
      label: 'Merged',
      awaitingDeployment: true,
      metrics: null,
      verdict: null,
      provenance: { observedAt: '2026-12-02', note: 'Equal-window lag-aware GSC comparison' },
    },
    { label: 'New menu' },
  ]);
  // The field must be missing altogether here, so false would not do.
  expect(releases[1]).not.toHaveProperty('awaitingDeployment');
  expect(activeFreeze).toEqual({ active: true, until: '2026-12-18' });
  // Nothing lifts the freeze in between, so it is the sign-off that ends it.
  expect(await ask('releases.signOff', { releaseId, verdict: 'inconclusive' })).toMatchObject({
    verdict: 'inconclusive',
    verdict_signed_at: expect.any(String),
    freeze_active: false,
    metrics: { evidenceSource: 'signed' },
  });
});
