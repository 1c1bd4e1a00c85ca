/*
 * Runs the scheduler in a test world whose clock is moved by hand, and looks at what was done,
 * which jobs exist and what people are told. Tasks with `start` begin jobs of their own, while
 * those with `run` are done within one `run_due` job, which a person's request can join. What went
 * well isn't due again until its time has passed; what failed stays due and is reported until a
 * pass goes well. The last cases try the daily schedule by itself, without a world.
 */
import { expect, test } from 'vitest';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { jobTable } from '#test/support/job-table.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { SetClock } from '#test/world/set-clock.ts';
import { addSite, nextRound, watchingWorld } from '#test/world/watching-world.ts';
import { startWorld } from '#test/world/world.ts';
import { alertRounds } from '../alerts/alert-checks.ts';
import type { DueTask } from './due-task.ts';
import { dailyFrom, everyMinutes } from './schedules.ts';

test('work is done when it is due, and once after a sleep', async () => {
  const done: string[] = [];
  const world = await startWorld({
    jobKinds: jobTable({ alert_checks: async () => ({ done: done.push('checks') }) }),
    dueTasks: [
      {
        name: 'checks',
        isDue: everyMinutes(5),
        start: ({ jobs }) => void jobs.start('alert_checks', { payload: {} as never, actor: 'scheduler' }),
      },
      {
        name: 'hourly',
        isDue: everyMinutes(60),
        run: async () => {
          done.push('hourly');
          return {};
        },
      },
    ],
  });
  // The list is emptied first, so that each answer holds only what this stretch of time brought.
  // Jobs go on after the pass that began them, hence the short real wait, and they may end in
  // either order, hence the sorting.
  const doneIn = async (pass: () => Promise<void>) => {
    done.length = 0;
    await pass();
    await new Promise((resolve) => setTimeout(resolve, 20));
    return done.toSorted();
  };
  // Nothing has ever been done, so the first look finds both tasks due.
  expect(await doneIn(() => world.clock.advance(MINUTE_MS))).toEqual(['checks', 'hourly']);
  // Ten minutes hold two passes, five minutes apart. The hourly task is due only after 57.5
  // minutes, which is 60 less half the interval between passes.
  expect(await doneIn(() => world.clock.advance(10 * MINUTE_MS))).toEqual(['checks', 'checks']);
  // However many times were missed in nine hours, each task is done once.
  expect(await doneIn(() => world.clock.sleep(9 * HOUR_MS))).toEqual(['checks', 'hourly']);
  await world.restart();
  // A new scheduler remembers no last pass, so its first look makes one. It finds nothing due,
  // because the times at which the tasks were last done outlive the restart and the checks need at
  // least 2.5 minutes.
  expect(await doneIn(() => world.clock.advance(MINUTE_MS))).toEqual([]);

  // Only the latest of the routine runs that went well is kept.
  const { jobs } = await world.call('jobs.list');
  expect(jobs.map(({ kind }) => kind).toSorted()).toEqual(['alert_checks', 'run_due']);
});

test('whoever asks for what is due joins the pass under way, and what failed is tried again', async () => {
  // Holds the first task open, so that the scheduler's job is still running when others ask for
  // the same.
  const collected = Promise.withResolvers<void>();
  let failures = 0;
  const world = await startWorld({
    dueTasks: [
      {
        name: 'collect',
        isDue: everyMinutes(60),
        run: async () => {
          await collected.promise;
          return { collectedPendingTasks: 2, sitesSnapshotted: ['a'] };
        },
      },
      {
        name: 'more',
        isDue: everyMinutes(60),
        run: async () => ({ collectedPendingTasks: 1, leadReceiptsSynced: 4 }),
      },
      {
        name: 'offline',
        isDue: everyMinutes(60),
        run: async () => {
          failures += 1;
          throw Object.assign(new Error('getaddrinfo ENOTFOUND'), { code: 'ENOTFOUND' });
        },
      },
    ],
  });
  await world.clock.advance(MINUTE_MS);
  // The job keeps the actor who started it, so the one that is joined still says "scheduler". An
  // async call doesn't wait, hence no result yet.
  const asked = await world.call('runs.runDue', { async: true });
  expect(asked).toMatchObject({
    deduplicated: true,
    result: null,
    job: { kind: 'run_due', actor: 'scheduler' },
  });
  // Awaiting this here would never end, since the job can't finish before `collected` is resolved
  // below.
  const waited = world.call('runs.runDue');
  // Requests are taken in their order, so by its answer the one before has begun.
  await world.call('jobs.list');
  collected.resolve();
  // The counts of the tasks are added up, 2 + 1 = 3, and the one that failed adds an error without
  // taking away what the others did.
  expect(await waited).toMatchObject({
    deduplicated: true,
    job: { id: asked.job.id, state: 'succeeded' },
    result: {
      collectedPendingTasks: 3,
      sitesSnapshotted: ['a'],
      leadReceiptsSynced: 4,
      errors: [{ siteUid: null, message: 'The host name could not be looked up.' }],
    },
  });

  // The two tasks that went well were saved as done and are left out, so nothing is collected. The
  // failed one was not, so it runs a second time.
  expect(await world.call('runs.runDue')).toMatchObject({
    deduplicated: false,
    job: { actor: 'owner' },
    result: { collectedPendingTasks: 0, errors: [{}] },
  });
  expect(failures).toBe(2);
});

test('what keeps the work from being begun is told for as long as it does, and each time anew', async () => {
  const full = Object.assign(new Error('database or disk is full'), {
    code: 'ERR_SQLITE_ERROR',
    errcode: 13,
  });
  // The task reads this anew at each call, so the test can put an obstacle in place or take it
  // away between rounds. An error from `start` is caught for that task alone, one from `isDue`
  // ends the whole pass; both have to be told alike.
  let inTheWay: { start?: Error; isDue?: Error } = {};
  const backups: DueTask = {
    name: 'backups',
    isDue() {
      if (inTheWay.isDue) throw inTheWay.isDue;
      return true;
    },
    start() {
      if (inTheWay.start) throw inTheWay.start;
    },
  };
  const world = await watchingWorld({ dueTasks: [alertRounds, backups] });
  world.internet.host('cafe.example', () => new Response('<title>Cafe</title>'));
  await addSite(world, 'cafe');
  // Goes through one more round, then gathers the four places where a standstill shows: the inbox,
  // the site's state, its reason, and what blocks the backups.
  const told = async () => {
    await nextRound(world);
    const { items } = await world.call('inbox.list');
    const { sites } = await world.call('sites.health');
    const { blockedReason } = await world.call('backup.saveSchedule', {
      folder: temporaryFolder(),
      passphrase: 'eight or more',
    });
    return [
      items.find(({ key }) => key === 'scheduler')?.detail,
      sites[0]!.state,
      sites[0]!.reason,
      blockedReason,
    ];
  };
  const well = [undefined, 'ok', 'The site answers, and nothing has stopped or failed.', null];
  const isFull = (time: string) => [
    `Nothing has been collected, watched or backed up since 7 Dec 2026, ${time} pm UTC. Free up disk space and try again. The service also tries again by itself, every few minutes.`,
    'unknown',
    'The site is not being watched. The drive holding the workspace is full.',
    'The drive holding the workspace is full.',
  ];

  expect(await told()).toEqual(well);
  inTheWay = { start: full };
  expect(await told()).toEqual(isFull('10:06'));
  inTheWay = { isDue: full };
  // The time stays that of the first failure, though this is a later one and comes from another
  // step.
  expect(await told()).toEqual(isFull('10:06'));
  const { items } = await world.call('inbox.list');
  const { action } = items.find(({ key }) => key === 'scheduler')!;
  expect(action).toMatchObject({ label: 'Review Job', target: { tab: 'daemon_mcp', focus: 'job:' } });
  await world.call('inbox.dismiss', { key: 'scheduler' });
  // Put aside, it is still the reason why nobody knows how the site is.
  expect(await told()).toEqual([undefined, ...isFull('').slice(1)]);
  // One pass without a failure clears the standstill. The next failure therefore counts from its
  // own time, 10:26, four rounds of five minutes after 10:06.
  inTheWay = {};
  expect(await told()).toEqual(well);
  inTheWay = { start: full };
  expect(await told()).toEqual(isFull('10:26'));
});

test('a job that ended long ago is forgotten', async () => {
  const world = await startWorld({ jobKinds: jobTable({ crawl: async () => ({}) }) });
  const { job } = world.service.context.jobs.start('crawl', { payload: {} as never, actor: 'owner' });
  const kinds = async () => (await world.call('jobs.list')).jobs.map(({ kind }) => kind);
  await world.call('jobs.wait', { jobId: job.id });
  // The job is still there after 59 days and gone after 61, so the limit lies between them. Each
  // time the due work is asked for and awaited before the list is read.
  await world.clock.sleep(59 * DAY_MS);
  await world.call('runs.runDue');
  expect(await kinds()).toContain('crawl');
  await world.clock.sleep(2 * DAY_MS);
  await world.call('runs.runDue');
  expect(await kinds()).not.toContain('crawl');
});

// What counts is the latest 6.15 that has passed. At 6.10 on the 8th that is the one of the 7th,
// so work done on the 7th at 6.30 isn't due; at 6.16 it is the one of the 8th, and the same work
// is due.
test.each([
  ['a quarter past, not yet that day', '2026-12-07T06:30', '2026-12-08T06:10', false],
  ['a quarter past, since the day before', '2026-12-07T06:30', '2026-12-08T06:16', true],
  ['done that day already', '2026-12-08T06:16', '2026-12-08T23:00', false],
  ['days ago', '2026-12-01T06:16', '2026-12-08T05:00', true],
  ['in the future, by a clock that was wrong', '2027-12-01T06:16', '2026-12-08T05:00', true],
])('daily work from 6.15 am: %s', (_case, lastDone, now, due) => {
  // Made only for its effect on the current time, which `dailyFrom` reads for itself.
  new SetClock(now);
  expect(dailyFrom(6, 15)(new Date(lastDone))).toBe(due);
});
