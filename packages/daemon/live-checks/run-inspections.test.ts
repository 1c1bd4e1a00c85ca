import { expect, test } from 'vitest';
import { HOUR_MS } from '#shared/durations.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { refusals } from '#test/world/google/refusals.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld } from '#test/world/world.ts';
import { runBookedInspections } from './run-inspections.ts';

const URL = 'https://acme.example/prices';
const KNOWN = {
  ...{ verdict: 'PASS', coverageState: 'Submitted and indexed', indexingState: 'INDEXING_ALLOWED' },
  ...{ googleCanonical: `${URL}/`, userCanonical: URL },
};

test('Google is asked about pages now, later, and no more than it allows', async () => {
  const world = await startWorld({ dueTasks: [runBookedInspections] });
  await signInToGoogle(world);
  const { ask } = await askBridge(world);
  const siteUrl = 'sc-domain:acme.example';
  world.google.searchConsole.properties.push({
    siteUrl,
    inspections: { [URL]: { indexStatusResult: KNOWN } },
  });
  const siteUid = siteIn(world.service.context.stores.workspace, {
    ...{ slug: 'acme', url: 'https://acme.example/', gsc_property: siteUrl },
  });
  const run = () => ask('urlInspection.run', { siteUid, urls: [URL] });
  expect(await run()).toMatchObject({
    results: [{ url: URL, coverageState: 'Submitted and indexed', canonicalDrift: true, error: null }],
    ...{ quotaUsedToday: 1, quotaDailyLimit: 2000 },
  });

  const booked = await world.call('urlInspection.run', { siteUid, urls: [URL], scheduleInHours: 1.5 });
  expect(booked).toMatchObject({ scheduled: true, results: [] });
  const inspections = async () => (await world.call('urlInspection.list', { siteUid })).inspections;
  await world.clock.sleep(HOUR_MS);
  await world.call('runs.runDue', { async: false });
  expect(await inspections()).toMatchObject([{ status: 'pending' }]);
  await world.clock.sleep(HOUR_MS);
  world.google.instead('urlInspection', () => refusals.inspectionQuota(siteUrl));
  await world.call('runs.runDue', { async: false });
  expect(await inspections()).toMatchObject([
    { status: 'pending', note: expect.stringContaining('used up') },
  ]);
  // Nobody asks again on the same day.
  const asked = world.google.askedFor('urlInspection').length;
  expect(await run()).toMatchObject({
    results: [{ error: expect.stringContaining('used up') }],
    quotaUsedToday: 2000,
  });
  expect(world.google.askedFor('urlInspection')).toHaveLength(asked);
  await world.clock.sleep(25 * HOUR_MS);
  const { result } = await world.call('runs.runDue', { async: false });
  expect(result).toMatchObject({ urlInspectionsProcessed: 1 });
  expect(await inspections()).toMatchObject([{ status: 'completed', completed_at: expect.any(String) }]);
});
