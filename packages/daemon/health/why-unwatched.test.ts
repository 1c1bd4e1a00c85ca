/*
 * Lets one round of alert checks fail and holds the next one open, to see which reason
 * sites.health gives meanwhile.
 */
import { expect, test } from 'vitest';
import { MINUTE_MS } from '#shared/durations.ts';
import { jobTable } from '#test/support/job-table.ts';
import { addSite, nextRound, watchingWorld } from '#test/world/watching-world.ts';

test('after a failed round of checks no site is called well until a later one succeeds', async () => {
  // The second entry names next before it is declared, which works because it only runs once a
  // round starts.
  const rounds = [
    () => Promise.reject(Object.assign(new Error('disk full'), { code: 'ENOSPC' })),
    () => next.promise,
  ];
  const next = Promise.withResolvers<object>();
  const world = await watchingWorld({ jobKinds: jobTable({ alert_checks: async () => rounds.shift()!() }) });
  await addSite(world, 'cafe');
  const reason = async () => (await world.call('sites.health')).sites[0]!.reason;
  const full = 'The site is not being watched. The drive is full.';

  await nextRound(world);
  expect(await reason()).toBe(full);
  await world.clock.advance(5 * MINUTE_MS);
  // The second round is still pending, so the failed one remains the latest finished job and its
  // message stands.
  expect(await reason()).toBe(full);
  next.resolve({});
  await expect.poll(reason).not.toBe(full);
});
