/*
 * Kills a real service process in the middle of its jobs, once or several times over the same data
 * folder, then opens that folder in a test world to see what became of the jobs. A backfill is
 * either taken up again from its saved cursor or given up as interrupted, while crawls are left as
 * interrupted. The kills have to come one after another, since each run builds on what the one
 * before had stored.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { jobTable } from '#test/support/job-table.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { startWorld } from '#test/world/world.ts';
import type { JobHelpers } from './job.ts';

/** Runs a service with two jobs under way, a Search Console backfill and a crawl, and kills it. */
async function killAmidJobs(dataDir: string, stepsDone: number): Promise<void> {
  const script = join(import.meta.dirname, '../../../test/support/serve-until-killed.ts');
  const service = spawn(process.execPath, [script, dataDir, String(stepsDone)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // The first output is awaited, so that the kill doesn't hit a process that is still starting up.
  await once(service.stdout, 'data');
  service.kill('SIGKILL');
  // Until the old process is gone, it could still hold the folder that the next one opens.
  await once(service, 'exit');
}

/**
 * Answering with the cursor it was given makes the job's result show from where it was taken up.
 */
const finish = async (_payload: object, { cursor }: JobHelpers) => ({ cursor });
const jobKinds = jobTable({ gsc_backfill: finish, crawl: finish });

// A backfill that succeeds has one attempt more than there were kills, as the last one runs
// undisturbed in the world. In the third case all 3 attempts were cut short and no fourth is made.
test.each([
  [1, 0, { state: 'succeeded', attempts: 2, result: { cursor: 1 } }],
  [3, 1, { state: 'succeeded', attempts: 4, result: { cursor: 3 } }],
  // By then the job may be what ends the service.
  [3, 0, { state: 'interrupted', attempts: 3, error: { code: 'interrupted', next: expect.any(String) } }],
])('after %i kills in a row, each after %i steps, a resumable job is %o', async (kills, steps, backfill) => {
  const dataDir = temporaryFolder();
  for (let count = 0; count < kills; count += 1) await killAmidJobs(dataDir, steps);
  const world = await startWorld({ dataDir, jobKinds });
  const { jobs } = await world.call('jobs.list');
  const found = jobs.find(({ kind }) => kind === 'gsc_backfill')!;
  expect((await world.call('jobs.wait', { jobId: found.id })).job).toMatchObject(backfill);

  const crawls = jobs.filter(({ kind }) => kind === 'crawl');
  // A crawl isn't taken up again, so there is a separate one for each kill.
  expect(crawls).toHaveLength(kills);
  for (const crawl of crawls) {
    expect(crawl).toMatchObject({
      state: 'interrupted',
      error: { message: 'The background service stopped while it ran.', next: expect.any(String) },
    });
  }
  // A crawl that was cut short must not be given as the answer to a new request: this one has to
  // start a job of its own.
  const request = { payload: {} as never, actor: 'owner', idempotencyKey: 'key' };
  expect(world.service.context.jobs.start('crawl', request).deduplicated).toBe(false);
});
