/*
 * Lets a site go down while the clock is months ahead, sets the clock back and follows what
 * becomes of the alert, the snooze and the collected runs. Each round waits until no job is
 * active, so that what is read next is complete.
 */
import { expect, test } from 'vitest';
import { HOUR_MS } from '#shared/durations.ts';
import { addSite, alertKinds, nextRound, SOON } from '#test/world/watching-world.ts';
import { startWorld } from '#test/world/world.ts';

test('what a clock that was ahead has left behind is not the latest for long', async () => {
  const world = await startWorld();
  const { clock, internet, call, service } = world;
  // Read anew for each request, so changing it later brings the site back up.
  let status = 503;
  internet.host('shop.example', () => new Response('', { status }));
  await addSite(world, 'shop');
  const idle = () => expect.poll(() => service.context.jobs.active(), SOON).toEqual([]);
  const rounds = async (count: number) => {
    for (let round = 0; round < count; round += 1) {
      await nextRound(world);
      await idle();
    }
  };
  const now = new Date();
  clock.set('2027-06-01T09:00:00Z');
  await rounds(3);
  expect(await alertKinds(world)).toEqual(['site_down']);
  const [down] = (await call('inbox.list')).items;
  await call('inbox.snooze', { key: down!.key, until: '2027-06-02T09:00:00Z' });

  clock.set(now);
  await rounds(1);
  // Not away until June.
  expect((await call('inbox.list')).items[0]).toMatchObject({ kind: 'site_down', decision: null });
  status = 200;
  await rounds(2);
  expect(await alertKinds(world)).toEqual([]);
  await clock.advance(HOUR_MS);
  await idle();
  await rounds(3);
  const [site] = (await call('sites.health')).sites;
  expect(site!.checks.find(({ key }) => key === 'answering')).toMatchObject({ state: 'ok' });
  // Not one in each pass.
  const { runs } = await call('runs.list');
  // Nine rounds were run, three of them in 2027. If the run of 2027 still counted as the latest,
  // each later pass would collect again.
  expect(runs.filter(({ run_kind }) => run_kind === 'daily_free')).toHaveLength(2);
});
