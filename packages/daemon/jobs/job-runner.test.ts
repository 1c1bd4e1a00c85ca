/*
 * Drives the job runner inside a started service, where the test decides what jobs of a kind do,
 * and checks what callers, events and stored jobs show. Jobs are started straight on the runner,
 * while waiting, cancelling and listing go through the service's calls. Promises that the test
 * resolves hold a job at a known point. Two kinds of time are at work: the runner's deadlines go
 * by world.clock and pass when a test advances it, while turn() only gives pending work a moment
 * to get on. So a deadline must have been set before the clock is advanced past it.
 */
import { expect, test } from 'vitest';
import type { JobKind } from '#engine/storage/control/jobs.ts';
import { run } from '#engine/storage/query.ts';
import { upsertSite } from '#engine/storage/workspace/upsert-site.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { jobTable } from '#test/support/job-table.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { type JobFunction, type JobHelpers, JobPause } from './job.ts';
import type { JobRequest, StartedJob } from './job-runner.ts';

/** A world whose jobs do what a test wants, however their kinds usually work. */
async function worldWith(functions: Partial<Record<JobKind, JobFunction>>) {
  const world = await startWorld({ jobKinds: jobTable(functions) });
  // Answers at once with the job as it was added, without waiting for its work. The request comes
  // last in the spread, so a test may replace the payload and the actor. The cast is needed
  // because a payload's type depends on the kind, which is open here.
  const start = (kind: JobKind, request: Partial<JobRequest> = {}): StartedJob =>
    world.service.context.jobs.start(kind, { payload: {}, actor: 'owner', ...request } as never);
  return { world, start };
}

/** A job that runs until the test lets it go on. */
function heldJob() {
  // Names in the order in which their work began, which is how tests see who got a turn.
  const begun: string[] = [];
  const holds = new Map<string, PromiseWithResolvers<object>>();
  // Whichever of run, finish or an abort comes first creates the promise, so a job may even be
  // finished before it has begun.
  const hold = (name: string) => holds.getOrInsertComputed(name, () => Promise.withResolvers<object>());
  return {
    begun,
    run: ({ name }: { name: string }, { signal }: JobHelpers) => {
      begun.push(name);
      // Without this a held job would ignore a cancellation or a stopping service and stay
      // pending. After finish it has no effect, as the promise is settled by then.
      signal.addEventListener('abort', () => hold(name).reject(signal.reason));
      return hold(name).promise;
    },
    finish: (name: string, result: object = {}) => hold(name).resolve(result),
  };
}

function site({ service }: World, slug: string): string {
  const { workspace } = service.context.stores;
  return upsertSite(workspace, { slug, name: slug, url: `https://${slug}.example/` }).site_uid;
}

/**
 * Lets jobs that are free to go on do so, without advancing world.clock, so that no deadline of
 * the runner is brought nearer.
 */
const turn = () => new Promise((resolve) => setTimeout(resolve, 20));

test('a job is followed from its start to its result, by any number of callers', async () => {
  // Holds the job between its progress and its result, so that the waits below meet it while it
  // runs.
  const step = Promise.withResolvers<void>();
  const { world, start } = await worldWith({
    crawl: async ({ pages }: { pages: number }, { progress }) => {
      progress({ done: 1, total: pages, label: 'Reading pages' });
      await step.promise;
      return { pagesCrawled: pages };
    },
  });
  const siteUid = site(world, 'roofing');
  await world.call('jobs.list');
  const { job } = start('crawl', { siteUid, payload: { pages: 4 } });
  // The slug was looked up from the site's uid at the start and is kept in the job's own row.
  expect(job).toMatchObject({
    state: 'queued',
    terminal: false,
    siteSlug: 'roofing',
    paid: false,
    attempts: 0,
  });

  const tooShort = world.call('jobs.wait', { jobId: job.id, timeoutMs: 1000 });
  const waits = Array.from({ length: 50 }, () => world.call('jobs.wait', { jobId: job.id }));
  // Requests are taken in their order, so by its answer the waits have begun.
  await world.call('jobs.get', { jobId: job.id });
  // Ends the short wait alone. It counts as timed out because the job, read again after the wait,
  // is not terminal yet.
  await world.clock.advance(1000);
  expect(await tooShort).toMatchObject({
    timedOut: true,
    job: { state: 'running', progress: { done: 1, total: 4, label: 'Reading pages' }, result: null },
  });
  step.resolve();
  for (const { job: ended, timedOut } of await Promise.all(waits)) {
    expect(timedOut).toBe(false);
    expect(ended).toMatchObject({
      state: 'succeeded',
      terminal: true,
      result: { pagesCrawled: 4 },
      error: null,
    });
  }
  // One event each for adding, claiming, progress and end. Stage and progress are left out while
  // unknown, then 1 of 4 pages gives 0.25. The last event still says 0.25, since success doesn't
  // fill up the progress.
  const told = world.events.filter(({ type }) => type === 'job');
  expect(told.map(({ state, stage, progress }) => [state, stage, progress])).toEqual([
    ['queued', undefined, undefined],
    ['running', undefined, undefined],
    ['running', 'Reading pages', 0.25],
    ['succeeded', 'Reading pages', 0.25],
  ]);
  expect(told[0]).toMatchObject({ jobId: job.id, jobKind: 'crawl', siteUid });
  expect(world.events).toContainEqual(
    expect.objectContaining({ type: 'invalidate', domain: 'runs', siteUid }),
  );
});

test('asking again for work that is under way answers its job', async () => {
  const held = heldJob();
  const { world, start } = await worldWith({ crawl: held.run });
  const first = start('crawl', { payload: { name: 'a' }, idempotencyKey: 'k' });
  // Either match is enough: the same key with another payload, or the same payload from another
  // actor without a key.
  const again = [
    start('crawl', { payload: { name: 'b' }, idempotencyKey: 'k' }),
    start('crawl', { payload: { name: 'a' }, actor: 'agent:1' }),
  ];
  for (const { job, deduplicated } of again) {
    expect({ id: job.id, deduplicated }).toEqual({ id: first.job.id, deduplicated: true });
  }
  // The site is part of what makes work the same, so an equal payload for another site gets a job
  // of its own.
  expect(start('crawl', { payload: { name: 'a' }, siteUid: site(world, 'a') }).deduplicated).toBe(false);

  held.finish('a');
  await world.call('jobs.wait', { jobId: first.job.id });
  // A key holds only as long as its job is under way. Once that has ended, the key starts new
  // work.
  expect(start('crawl', { payload: { name: 'c' }, idempotencyKey: 'k' }).deduplicated).toBe(false);
});

test('jobs of one site wait for each other, and four sites have their turn at once', async () => {
  const held = heldJob();
  const { world, start } = await worldWith({
    crawl: held.run,
    site_export: held.run,
    // This job has no site of its own and so begins right away, but it must queue for the site it
    // names before it does the held part.
    snapshot: ({ on }: { on: string }, helpers) =>
      helpers.onSite(on, () => held.run({ name: 'snapshot' }, helpers)),
  });
  const sites = ['a', 'b', 'c', 'd', 'e'].map((slug) => site(world, slug));
  start('crawl', { payload: { name: 'a1' }, siteUid: sites[0]! });
  start('site_export', { payload: { name: 'a2' }, siteUid: sites[0]! });
  for (const [index, name] of ['b', 'c', 'd', 'e'].entries()) {
    start('crawl', { payload: { name }, siteUid: sites[index + 1]! });
  }
  start('snapshot', { payload: { on: sites[0] } });
  await turn();
  // The crawls a1, b, c and d fill the four places for sites, so e waits for one of them. The
  // export a2 has places of its own kind left but waits for site a, and the snapshot waits for
  // that site behind it.
  expect(held.begun).toEqual(['a1', 'b', 'c', 'd']);
  held.finish('b');
  await turn();
  expect(held.begun.slice(4)).toEqual(['e']);
  // Frees site a for one job only. The export asked for it before the snapshot did, so it goes
  // first.
  held.finish('a1');
  await turn();
  expect(held.begun.slice(5)).toEqual(['a2']);
  held.finish('a2');
  await turn();
  expect(held.begun.slice(6)).toEqual(['snapshot']);
});

test('a waiting job is cancelled at once, a running one at its next safe point, an ended one not at all', async () => {
  const steps = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  // Counts the steps that were done before a safe point could end the job.
  let saved = 0;
  const { world, start } = await worldWith({
    crawl: async (_payload: object, { safePoint }) => {
      for (const { promise } of steps) {
        await promise;
        saved += 1;
        safePoint();
      }
      return {};
    },
    site_purge: () => steps[1]!.promise.then(() => ({})),
  });
  const siteUid = site(world, 'roofing');
  const running = start('crawl', { siteUid }).job.id;
  // The differing payload keeps this from being taken for the same work as the running crawl. It
  // stays queued because that crawl has the site.
  const waiting = start('crawl', { siteUid, payload: { second: true } }).job.id;
  const removal = start('site_purge').job.id;
  await turn();

  expect(await world.call('jobs.cancel', { jobId: waiting })).toMatchObject({
    cancelled: true,
    job: { state: 'cancelled', startedAt: null },
  });
  const asked = await world.call('jobs.cancel', { jobId: running });
  expect(asked).toMatchObject({ cancelled: true, job: { state: 'running', cancelRequested: true } });
  // The payload equals that of the running crawl, but a job that was asked to stop no longer
  // stands for the same work, so a new one is added.
  const anew = start('crawl', { siteUid });
  expect(anew.deduplicated).toBe(false);
  // Left in the queue, it would get the site once the first crawl ends, and would raise the saved
  // count as well.
  await world.call('jobs.cancel', { jobId: anew.job.id });
  // The crawl finishes its first step, raising saved to 1, and is ended by the safe point after
  // it. It never gets to the second step.
  steps[0]!.resolve();
  const { job } = await world.call('jobs.wait', { jobId: running });
  expect(job).toMatchObject({ state: 'cancelled', error: null });
  expect(saved).toBe(1);

  expect(await world.call('jobs.cancel', { jobId: running })).toMatchObject({
    cancelled: false,
    message: 'This job has already ended.',
  });
  expect(await world.call('jobs.cancel', { jobId: removal })).toMatchObject({
    cancelled: false,
    message: expect.stringContaining('cannot be stopped'),
    job: { cancelRequested: false },
  });
  await expect(world.call('jobs.cancel', { jobId: 'none' })).rejects.toMatchObject({ code: 'not_found' });
  // The removal could not be cancelled and its function ignores the signal, so this is what lets
  // it end.
  steps[1]!.resolve();
});

// An AppError keeps its code, message and next step. A system error is translated by its code, and
// the path in its message doesn't reach the caller.
test.each([
  [
    new AppError('spend_cap', 'The cap is reached.', {}, 'Raise it.'),
    { code: 'spend_cap', message: 'The cap is reached.', next: 'Raise it.' },
  ],
  [
    Object.assign(new Error("ENOSPC: no space left on device, write '/x'"), { code: 'ENOSPC' }),
    { code: 'storage_unavailable', message: 'The drive is full.', next: 'Free up disk space and try again.' },
  ],
])('a failure is kept in plain words: %s', async (thrown, error) => {
  const { start, world } = await worldWith({ crawl: () => Promise.reject(thrown) });
  const { job } = await world.call('jobs.wait', { jobId: start('crawl').job.id });
  expect(job).toMatchObject({ state: 'failed', result: null, error });
});

test('a stopping service ends its jobs at a safe point and goes on with them later', async () => {
  // The cursor that each attempt was given: null at a first attempt, the saved day when a job goes
  // on.
  const tries: unknown[] = [];
  const work = async (_payload: object, { cursor, saveCursor, safePoint }: JobHelpers) => {
    tries.push(cursor);
    if (cursor !== null) return { from: cursor };
    // Has no end of its own: only the throw of safePoint leaves it. The cursor is saved before the
    // pause, so there is a day to go on from wherever the stop falls.
    for (let day = 1; ; day += 1) {
      saveCursor({ day });
      await turn();
      safePoint();
    }
  };
  const { world, start } = await worldWith({
    gsc_backfill: work,
    crawl: work,
    site_export: async () => ({}),
  });
  const siteUid = site(world, 'roofing');
  const backfill = start('gsc_backfill').job.id;
  const crawl = start('crawl', { siteUid }).job.id;
  // Waits behind the crawl for the same site, so it has not been claimed when the service stops.
  // That is why its later run counts as the first attempt.
  const waiting = start('site_export', { siteUid }).job.id;
  await turn();
  // The call may fail when the service goes away under it. Catching here keeps that from becoming
  // an unhandled rejection before it is awaited.
  const wait = world.call('jobs.wait', { jobId: crawl }).catch((error) => error);
  await world.restart();
  await wait;

  const ended = async (jobId: string) => (await world.call('jobs.wait', { jobId })).job;
  expect(await ended(backfill)).toMatchObject({
    state: 'succeeded',
    attempts: 2,
    result: { from: { day: expect.any(Number) } },
  });
  expect(await ended(waiting)).toMatchObject({ state: 'succeeded', attempts: 1 });
  expect(await ended(crawl)).toMatchObject({
    state: 'interrupted',
    error: { message: 'The background service stopped while it ran.', next: expect.any(String) },
  });
  // Two attempts of the backfill and one of the crawl, which is not resumed.
  expect(tries).toHaveLength(3);
});

test('a stopping service does not wait for ever, and a job that ends too late changes nothing', async () => {
  const { promise, resolve } = Promise.withResolvers<object>();
  const asked = Promise.withResolvers<void>();
  // Notes that it was asked to end but goes on regardless, as its promise is settled by the test
  // alone.
  const crawl = (_payload: object, { signal }: JobHelpers) => {
    signal.addEventListener('abort', () => asked.resolve());
    return promise;
  };
  const { world, start } = await worldWith({ crawl });
  const { id } = start('crawl').job;
  await turn();
  const restarted = world.restart();
  // The runner sets its ten-second limit before it asks jobs to end, so once the signal has come,
  // advancing the clock is sure to reach that limit.
  await asked.promise;
  await world.clock.advance(10_000);
  await restarted;
  // By now the old runner has stopped, and a stopped runner writes no more ends. The state below
  // comes from the next start, which found the job still marked as running.
  resolve({ pagesCrawled: 9 });
  await turn();
  expect((await world.call('jobs.get', { jobId: id })).job).toMatchObject({
    state: 'interrupted',
    result: null,
  });
});

test('a job may start jobs of sites and wait for them', async () => {
  const { world, start } = await worldWith({
    crawl: async () => ({ pagesCrawled: 3 }),
    // Without a site of its own this job holds no site's place, so the crawl that it waits for can
    // get its turn.
    snapshot: async ({ on }: { on: string }, { service: { jobs } }) => {
      const { job } = await jobs.finished(start('crawl', { siteUid: on }));
      return { crawl: job };
    },
  });
  const parent = start('snapshot', { payload: { on: site(world, 'roofing') } }).job.id;
  const { job } = await world.call('jobs.wait', { jobId: parent });
  // Nobody handed the parent's id over: the runner knows which job's work is calling start.
  expect(job.result).toMatchObject({ crawl: { parentJobId: parent, result: { pagesCrawled: 3 } } });
});

test('a job that waits for a quota goes on by itself, or as soon as somebody asks for it again', async () => {
  let quota = 0;
  const { world, start } = await worldWith({
    gsc_backfill: async (_payload: object, { cursor, saveCursor }) => {
      if (quota === 0) {
        // The cursor counts the pauses, from null to 1 to 2, which shows that it outlives each of
        // them.
        saveCursor(((cursor as number | null) ?? 0) + 1);
        const tomorrow = new Date(Date.now() + DAY_MS);
        throw new JobPause('daily_quota', tomorrow, 'The quota is used up.');
      }
      return { pauses: cursor };
    },
  });
  const { job } = start('gsc_backfill');
  // A paused job counts as ended for those who wait, so this answers now and not a day later.
  const paused = (await world.call('jobs.wait', { jobId: job.id })).job;
  expect(paused).toMatchObject({
    state: 'interrupted',
    result: { paused: true, pauseReason: 'daily_quota', resumeAfter: '2026-12-08T22:00:00Z' },
    error: { message: 'The quota is used up.' },
  });

  // Asking again puts the paused job back in the queue instead of adding another, even though its
  // time has not come.
  expect(start('gsc_backfill')).toMatchObject({ deduplicated: true, job: { id: job.id, state: 'queued' } });
  expect((await world.call('jobs.wait', { jobId: job.id })).job.state).toBe('interrupted');
  // Still an hour short of the time to resume, so the attempts stay at 2: the first and the one
  // that was asked for.
  await world.clock.advance(23 * HOUR_MS);
  quota = 1;
  expect((await world.call('jobs.get', { jobId: job.id })).job).toMatchObject({ attempts: 2 });
  // Makes 24 hours and a minute in all. The runner looks for jobs to resume every 30 seconds, so
  // the third attempt starts by itself.
  await world.clock.advance(61 * MINUTE_MS);
  expect((await world.call('jobs.wait', { jobId: job.id })).job).toMatchObject({
    state: 'succeeded',
    attempts: 3,
    result: { pauses: 2 },
  });
});

test('pages of jobs follow each other while new jobs arrive, and never outgrow an answer', async () => {
  const { world, start } = await worldWith({
    crawl: async ({ text }: { text: string }) => ({ text }),
    snapshot: async () => ({}),
  });
  const ids: string[] = [];
  const add = async (text = '') => {
    // Gives each job a later creation time than the one before, so the expected order doesn't
    // depend on ids.
    await world.clock.advance(1000);
    const { job } = start('crawl', { payload: { text } });
    await world.call('jobs.wait', { jobId: job.id });
    ids.unshift(job.id);
  };
  for (let count = 0; count < 5; count += 1) await add();
  // A job of another kind, which the filter must keep out of the pages below.
  start('snapshot');
  const list = async (input: object) => {
    const { jobs, nextCursor } = await world.call('jobs.list', input);
    return { ids: jobs.map(({ id }) => id), nextCursor };
  };

  const first = await list({ kind: 'crawl', state: 'succeeded', limit: 2 });
  expect(first.ids).toEqual(ids.slice(0, 2));
  // Arrives between two pages and moves every index in ids up by one. The first page ended at what
  // is now index 2, so the second begins at index 3, with no job repeated.
  await add();
  const second = await list({
    kind: 'crawl',
    state: ['succeeded', 'failed'],
    limit: 3,
    cursor: first.nextCursor!,
  });
  expect(second).toEqual({ ids: ids.slice(3), nextCursor: null });
  // A cursor is a creation time and an id with a space between them, so a single word is refused.
  await expect(list({ cursor: 'x' })).rejects.toMatchObject({ code: 'invalid_input' });

  // Two results come to about 1.8 million characters and a third would pass the limit of 2
  // million. So the page ends after two jobs, though its limit allows more, and its cursor leads
  // on to the third.
  for (let count = 0; count < 4; count += 1) await add('é'.repeat(900_000));
  const large = await list({ kind: 'crawl' });
  expect(large.ids).toEqual(ids.slice(0, 2));
  expect((await list({ kind: 'crawl', cursor: large.nextCursor! })).ids[0]).toBe(ids[2]);
});

test('the end of a job is stored once the database can be written again', async () => {
  const held = heldJob();
  const { world, start } = await worldWith({ crawl: held.run });
  const { id } = start('crawl', { payload: { name: 'a' } }).job;
  await turn();
  const { db } = world.service.context.stores.control;
  // Makes SQLite refuse writes on this connection while reads still work.
  run(db, 'PRAGMA query_only = ON');
  held.finish('a', { pages: 3 });
  // The first try to store the end must fail before writing is allowed again, or there would be
  // nothing to repeat.
  await turn();
  run(db, 'PRAGMA query_only = OFF');
  expect((await world.call('jobs.get', { jobId: id })).job.state).toBe('running');
  // The runner tries again after five seconds on its clock. Only the write is repeated, with the
  // result it already has, not the job's work.
  await world.clock.advance(5000);
  expect((await world.call('jobs.wait', { jobId: id })).job).toMatchObject({
    state: 'succeeded',
    result: { pages: 3 },
  });
});
