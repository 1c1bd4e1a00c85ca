import { expect, test } from 'vitest';
import type { JobHelpers } from '#daemon/jobs/job.ts';
import { jobTable } from '#test/support/job-table.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

test('a repeated write is done once, also when both come at once and after a restart', async () => {
  const world = await startWorld();
  const siteUid = siteIn(world.service.context.stores.workspace);
  const decision = { siteUid, mode: 'decision', category: 'content', rationale: 'It sold nothing.' } as const;
  const save = (title: string) => world.call('facts.save', { ...decision, title, idempotencyKey: 'key' });
  const [first, second] = await Promise.all([save('No blog'), save('No blog')]);
  await world.restart();
  expect([second, await save('No blog')]).toEqual([first, first]);
  await expect(save('No shop')).rejects.toMatchObject({
    code: 'conflict',
    details: { reason: 'idempotency_key_reused' },
  });
  expect((await world.call('facts.listDecisions', { siteUid })).decisions).toHaveLength(1);
});

test('a repeated start answers with the job as it is now, and starts another after an interruption', async () => {
  let end = false;
  const snapshot = (_payload: object, { signal }: JobHelpers) =>
    new Promise<object>((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
      if (end) resolve({});
    });
  const world = await startWorld({ jobKinds: jobTable({ snapshot }), checkAnswer: () => {} });
  const start = () => world.call('runs.snapshot', { async: true, idempotencyKey: 'key' });
  const first = await start();
  expect(first.deduplicated).toBe(false);
  expect(await start()).toMatchObject({ deduplicated: true, job: { id: first.job.id, state: 'running' } });
  await world.restart();
  expect((await world.call('jobs.get', { jobId: first.job.id })).job.state).toBe('interrupted');
  end = true;
  const again = await start();
  expect(again).toMatchObject({ deduplicated: false, job: { state: 'queued' } });
  await world.call('jobs.wait', { jobId: again.job.id });
  expect(await start()).toMatchObject({ deduplicated: true, job: { id: again.job.id, state: 'succeeded' } });
});
