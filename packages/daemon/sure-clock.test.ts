/*
 * Runs the whole service in a simulated world whose clock is set wrong, and checks what it stores,
 * refuses or puts off until the clock is right again. Two helpers play the host that judgeClock
 * asks for the time: one answers with a time that stands still until a test moves it, the other
 * with one that runs along with the clock at a set distance. Many tests fill the stores, put the
 * clock off, let some passes go by and compare the rows before and after. Where the host must
 * disagree with the clock, its helper is set up before the clock goes wrong.
 */
import { readdirSync } from 'node:fs';
import type { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { addJob } from '#engine/storage/control/jobs.ts';
import { steadyTime } from '#engine/storage/control/noted-time.ts';
import { all } from '#engine/storage/query.ts';
import { reserveSpend } from '#engine/storage/spend/reserve-spend.ts';
import { todaySpendMicros } from '#engine/storage/spend/spend-sums.ts';
import { createWorkOrder } from '#engine/storage/workspace/work-orders.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/durations.ts';
import { SpendCapError } from '#shared/errors/app-error.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { jobTable } from '#test/support/job-table.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { START } from '#test/world/set-clock.ts';
import { addSite, nextRound, SOON } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { dueTasks } from './due-tasks.ts';
import { type JobHelpers, JobPause } from './jobs/job.ts';
import { capsFor } from './paid/spend-caps.ts';
import { readSetting, saveSetting } from './settings/workspace-settings.ts';
import { correctWhatIsAhead } from './times-ahead.ts';

/** Everything that the tables of a store hold. */
function contentOf(db: DatabaseSync): Record<string, unknown[]> {
  const tables = all<{ name: string }>(
    db,
    `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'`,
  );
  // A table's name can't be a bound parameter, so it goes into the SQL itself.
  return Object.fromEntries(tables.map(({ name }) => [name, all(db, `SELECT * FROM ${name}`)]));
}

/** Google tells the right time, whatever this computer's clock shows. */
function tellTime({ internet, clock }: World): (milliseconds: number) => void {
  // This stands still while world.clock.advance moves the clock, so a test has to pass on here
  // what it advanced there. After ten advances of a minute, passing on ten minutes has both at
  // START plus ten.
  let right = new Date(START).getTime();
  const answer = () => new Response(null, { headers: { date: new Date(right).toUTCString() } });
  internet.host('www.googleapis.com', answer);
  return (milliseconds) => {
    // The clock is set to the right time, not moved on from where it stood, so whatever error it
    // had is gone after this call.
    right += milliseconds;
    clock.set(new Date(right));
  };
}

test.each(['2020-01-01T00:00:00Z', '2027-12-07T22:00:00Z'])(
  'a service that starts while the clock shows %s leaves everything as it was',
  async (wrong) => {
    const world = await startWorld({ seeded: true, dueTasks: [...dueTasks] });
    const passTo = tellTime(world);
    // The control store is left out because judgeClock writes to it even by a wrong clock: it
    // notes the error there.
    const contents = () => {
      const { workspace, dfs } = world.service.context.stores;
      return { ...contentOf(workspace.db), ...contentOf(dfs.db) };
    };
    // Stopped before the clock is set, so that the service meets the wrong time as it starts and
    // not as a jump while it runs.
    await world.service.stop();
    world.clock.set(wrong);
    await world.restart();
    const before = contents();
    for (let minute = 0; minute < 10; minute += 1) await world.clock.advance(MINUTE_MS);
    const { result } = await world.call('runs.runDue');
    expect(result).toMatchObject({ errors: [{ message: expect.stringMatching(/clock is [\d,]+ days/) }] });
    const after = contents();
    // Table by table, so that a failure names the table that changed.
    for (const [table, rows] of Object.entries(before)) expect(after[table], table).toEqual(rows);

    passTo(10 * MINUTE_MS);
    // The pass that was refused a moment ago now does its work, which shows that it was put off
    // and not dropped.
    expect((await world.call('runs.runDue')).result!.sitesSnapshotted).not.toEqual([]);
    const { workspace } = world.service.context.stores;
    for (const table of ['alerts', 'inbox_decisions', 'metric_observations', 'collection_runs']) {
      const rows = all<{ id: number }>(workspace.db, `SELECT * FROM ${table}`);
      // Once the clock is right, rows may be added or corrected, but none of these tables may end
      // up with fewer.
      expect(rows.length, table).toBeGreaterThanOrEqual(before[table]!.length);
    }
  },
);

test('what was spent today counts by a clock that has jumped, and what was spent by that one once it is right', async () => {
  const { service, clock } = await startWorld({ dueTasks: [] });
  const { stores } = service.context;
  const buy = (dailyCapMicros: number) =>
    reserveSpend(stores.dfs, {
      ...{ command: 'dfs_run', endpoint: 'serp/google/organic' },
      ...{ estimatedMicros: 600, dailyCapMicros },
    });
  // buy hands its cap over itself, while capsFor is given none, so the same 1000 is saved as a
  // setting for it.
  saveSetting(stores.control, 'spend.caps', {
    ...readSetting(stores.control, 'spend.caps'),
    dailyCapMicros: 1000,
  });
  // Takes 600 of the 1000. A second purchase would make 1200, so it is refused for as long as this
  // one counts as today's.
  buy(1000);
  const today = new Date();
  for (const wrong of ['2020-01-01T00:00:00Z', '2027-12-07T22:00:00Z']) {
    clock.set(wrong);
    expect(() => buy(1000)).toThrow(SpendCapError);
    expect(capsFor(service.context, null, 600).exceeds).toEqual(['daily']);
  }
  // Exactly at the cap is still allowed: 600 and 600 make 1200. The clock shows 2027 here, so this
  // purchase is the one that lies ahead once the clock is set back.
  buy(1200);
  clock.set(today);
  // Brings the purchase of 2027 back to today. The sum of 1200 needs both, the one made before the
  // jump and the one made during it.
  correctWhatIsAhead(service.context, today);
  expect(todaySpendMicros(stores.dfs)).toBe(1200);
});

test('nothing is collected under the day of a clock that was set to another week', async () => {
  const world = await startWorld({ seeded: true });
  const passTo = tellTime(world);
  const { workspace } = world.service.context.stores;
  const figures = () => all(workspace.db, 'SELECT * FROM metric_observations');
  const before = figures();
  const [site] = (await world.call('sites.list')).sites;
  const collect = () => world.call('runs.snapshot', { siteUid: site!.site_uid });
  for (const days of [-7, 7]) {
    // Google goes on telling START, so the clock is seven days off each time, first behind and
    // then ahead. The job fails with the code that requireToday throws, before any figure is
    // stored.
    world.clock.set(new Date(Date.parse(START) + days * DAY_MS));
    expect((await collect()).job).toMatchObject({ state: 'failed', error: { code: 'provider_unavailable' } });
  }
  expect(figures()).toEqual(before);
  passTo(MINUTE_MS);
  expect((await collect()).job.state).toBe('succeeded');
});

test('after three weeks asleep all goes on once Google has told the time, and no lease ends before', async () => {
  const world = await startWorld({ dueTasks: [...dueTasks] });
  const passTo = tellTime(world);
  const { control } = world.service.context.stores;
  await world.clock.advance(HOUR_MS);
  // The clock is there already. This only brings Google's time up to it, so that the jump below is
  // 21 days and not an hour less.
  passTo(HOUR_MS);
  const before = steadyTime(control);
  world.internet.remove('www.googleapis.com');
  passTo(21 * DAY_MS);
  await world.clock.advance(2 * MINUTE_MS);
  // Steady time may neither run on with the unconfirmed clock nor fall far back: it has to stay
  // within the five minutes up to where it was. Leases that go by it thus don't end during the
  // sleep.
  expect(before.getTime() - steadyTime(control).getTime()).toBeLessThan(5 * MINUTE_MS);
  expect(steadyTime(control).getTime()).toBeLessThanOrEqual(before.getTime());

  // A new helper counts from START again, so it needs the first hour as well as the 21 days. It
  // also puts back the host that was removed.
  tellTime(world)(21 * DAY_MS + HOUR_MS);
  // Few clocks are right to the minute.
  world.clock.set(new Date(Date.now() + 20 * MINUTE_MS));
  await world.clock.advance(MINUTE_MS);
  await expect.poll(() => steadyTime(control), SOON).toEqual(new Date());
});

test('what began while the clock was in doubt holds once it is right', async () => {
  const world = await startWorld({ dueTasks: [...dueTasks] });
  const passTo = tellTime(world);
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace);
  const { id } = createWorkOrder(workspace, {
    ...{ siteUid, kind: 'page_refresh', title: 'Prices', playbookSlug: 'page-refresh' },
    ...{ briefMd: '', status: 'ready' },
  });
  await world.clock.advance(MINUTE_MS);
  const decision = { siteUid, mode: 'decision', category: 'content', rationale: 'It sold nothing.' } as const;
  const save = () => world.call('facts.save', { ...decision, title: 'No blog', idempotencyKey: 'key' });

  world.clock.set('2020-01-01T00:00:00Z');
  // The first reply is stored under its key while the clock shows 2020. The same key has to bring
  // back that reply, both now and after the clock has moved on to the right year.
  const first = await save();
  expect(await save()).toEqual(first);
  passTo(HOUR_MS);
  await world.clock.advance(6 * MINUTE_MS);
  expect(await save()).toEqual(first);

  // After a weekend asleep, before the internet is there.
  world.internet.remove('www.googleapis.com');
  passTo(3 * DAY_MS);
  const { workOrder } = await world.call('workOrders.claim', { id, action: 'claim' });
  // The lease must outlast the clock as it stands after the jump of three days, though nobody has
  // confirmed that time yet.
  expect(Date.parse(workOrder.lease_expires_at!)).toBeGreaterThan(Date.now());
});

test('work that was cut short waits for the right time, and so does work that was paused by a wrong one', async () => {
  const worked: unknown[] = [];
  const crawl = async (_: unknown, { cursor, saveCursor }: JobHelpers) => {
    worked.push(cursor);
    // Saved before the pause is thrown, so the second run starts with 1 where the first had null.
    saveCursor(worked.length);
    if (worked.length === 1) throw new JobPause('rate', new Date(Date.now() + HOUR_MS), 'Later.');
    return {};
  };
  const world = await startWorld({ dueTasks: [], jobKinds: jobTable({ crawl }) });
  const passTo = tellTime(world);
  world.clock.set('2027-12-07T22:00:00Z');
  const { job } = world.service.context.jobs.start('crawl', { payload: {} as never, actor: 'owner' });
  await expect.poll(() => worked, SOON).toEqual([null]);
  await world.clock.advance(5 * MINUTE_MS);
  expect(worked).toHaveLength(1);
  // The pause was set to end an hour after the wrong time, in December 2027. By the right clock
  // that is far off, yet the job must go on within the next minute.
  passTo(10 * MINUTE_MS);
  await world.clock.advance(MINUTE_MS);
  expect((await world.call('jobs.wait', { jobId: job.id })).job.state).toBe('succeeded');
  expect(worked).toEqual([null, 1]);

  // As left by a service that was killed before the job's turn came.
  const left = { kind: 'crawl', params: '{}', actor: 'owner' } as const;
  const none = { siteUid: null, siteSlug: null, idempotencyKey: null, parentJobId: null };
  // Added straight to the store, past jobs.start, so that no running service takes it up before
  // the restart.
  addJob(world.service.context.stores.control, { ...left, ...none }, isoUtcNow());
  await world.service.stop();
  world.clock.set('2020-01-01T00:00:00Z');
  await world.restart();
  await world.clock.advance(2 * MINUTE_MS);
  expect(worked).toHaveLength(2);
  // The job was stored at START plus 11 minutes and Google stood at 10. Three more make 13, so the
  // clock no longer stands before what was stored.
  passTo(3 * MINUTE_MS);
  await world.clock.advance(MINUTE_MS);
  await expect.poll(() => worked, SOON).toHaveLength(3);
});

/** Sets the clock so far from the right time, which Google goes on telling. */
function settingOff({ internet, clock }: World): (milliseconds: number) => void {
  let off = 0;
  const rightTime = () => Date.now() - off;
  const answer = () => new Response(null, { headers: { date: new Date(rightTime()).toUTCString() } });
  internet.host('www.googleapis.com', answer);
  return (milliseconds) => {
    // Set before the new distance is noted, because rightTime still needs the old one. From 12:00
    // with no error, 40 minutes behind gives 11:20, and Google goes on telling 12:00. The other
    // way round, it would tell 12:40.
    clock.set(new Date(rightTime() + milliseconds));
    off = milliseconds;
  };
}

test.each([
  ['40 minutes behind', -40 * MINUTE_MS],
  ['8 hours behind', -8 * HOUR_MS],
  ['20 hours ahead', 20 * HOUR_MS],
])('a clock that stays %s is gone by, and leaves what was stored before as it was', async (_, off) => {
  const world = await startWorld({ dueTasks: [...dueTasks] });
  const setOff = settingOff(world);
  const { control, workspace } = world.service.context.stores;
  const html = { headers: { 'content-type': 'text/html' } };
  world.internet.host('shop.example', () => new Response('<h1>Shop</h1>', html));
  await addSite(world, 'shop');
  for (let round = 0; round < 3; round += 1) await nextRound(world);
  await expect.poll(() => world.service.context.jobs.active(), SOON).toEqual([]);
  const [entry] = (await world.call('inbox.list')).items;
  // The snooze ends at a time that is rightly still to come, so a correction that went too far
  // would show up in the rows compared below.
  await world.call('inbox.snooze', { key: entry!.key, until: isoUtcNow(new Date(Date.now() + 9 * DAY_MS)) });
  const kept = () => {
    const { site_checks, inbox_decisions, metric_observations, collection_runs } = contentOf(workspace.db);
    return [site_checks, inbox_decisions, metric_observations, collection_runs].flat();
  };
  const before = kept();
  const checkedAt = () =>
    all<{ at: string }>(workspace.db, 'SELECT max(checked_at) AS at FROM site_checks')[0]!.at;

  setOff(off);
  await nextRound(world);
  // A clock that is behind has yet to reach what was rightly stored, so judgeClock calls it wrong
  // even where the error is small enough. One that is 20 hours ahead has passed all that, and work
  // goes on at once.
  if (off < 0) {
    expect(kept()).toEqual(before);
    expect((await world.call('inbox.list')).items).toContainEqual(
      expect.objectContaining({ key: 'clock', title: expect.stringMatching(/clock is \d+ \w+ behind$/) }),
    );
    const [shop] = (await world.call('sites.health')).sites;
    expect(shop).toMatchObject({
      state: 'unknown',
      reason: expect.stringMatching(/^The site is not being watched\. This computer's clock is .* behind\.$/),
    });
    await world.clock.sleep(-off);
  }
  // Once straight away and once after a sleep as long as a weekend, when the clock has jumped
  // again and must be judged anew.
  for (const pause of [0, 65 * HOUR_MS]) {
    await world.clock.sleep(pause);
    const woke = isoUtcNow();
    await nextRound(world);
    await expect.poll(() => checkedAt() > woke, SOON).toBe(true);
    // Leases end again.
    expect(steadyTime(control)).toEqual(new Date());
  }
  // New checks have been added by now, so the old rows need only be among them, each unchanged.
  expect(kept()).toEqual(expect.arrayContaining(before));
  expect((await world.call('inbox.list')).items.map(({ key }) => key)).not.toContain('clock');
});

test.each([
  ['30 hours behind', -30 * HOUR_MS],
  ['20 days ahead', 20 * DAY_MS],
])('by a clock that Google says is %s, only backups are made until it is set', async (words, off) => {
  const world = await startWorld({ dueTasks: [...dueTasks] });
  const setOff = settingOff(world);
  const { workspace } = world.service.context.stores;
  const folder = temporaryFolder();
  const passphrase = 'seven lemons on a boat';
  await world.call('backup.saveSchedule', {
    enabled: true,
    folder,
    passphrase,
    time: '02:00',
    timeZone: 'UTC',
  });
  world.internet.host('shop.example', () => new Response('<h1>Shop</h1>'));
  await addSite(world, 'shop');
  await nextRound(world);
  await expect.poll(() => world.service.context.jobs.active(), SOON).toEqual([]);
  const before = contentOf(workspace.db);

  setOff(off);
  for (const backups of [1, 2]) {
    await world.clock.sleep(DAY_MS);
    // Also where nobody answers any more, after an hour or so.
    let minutes = 2 * 60;
    const backupsMade = async () => {
      // Each poll moves the clock by a minute, but only while no job is active, so a backup under
      // way isn't overtaken by time. After 120 such minutes the clock stands still and the poll
      // can fail.
      if (minutes > 0 && world.service.context.jobs.active().length === 0) {
        minutes -= 1;
        await world.clock.advance(MINUTE_MS);
      }
      return readdirSync(folder);
    };
    await expect.poll(backupsMade, SOON).toHaveLength(backups);
    // Its file is there before it has ended, and the next night's would join in.
    await expect.poll(() => world.service.context.jobs.active(), SOON).toEqual([]);
    expect((await world.call('inbox.list')).items).toContainEqual(
      expect.objectContaining({ kind: 'job_failed', title: `This computer's clock is ${words}` }),
    );
    // From the second night on nobody answers, so judgeClock falls back on the error it noted
    // before, and the inbox still names the same distance.
    world.internet.remove('www.googleapis.com');
  }
  expect(contentOf(workspace.db)).toEqual(before);

  // The host was removed, so it is set up again, now in step with the clock. The next line then
  // takes the error out: a clock 30 hours behind moves 30 hours on.
  settingOff(world)(0);
  world.clock.set(new Date(Date.now() - off));
  await nextRound(world);
  await expect
    .poll(() => contentOf(workspace.db).site_checks!.length, SOON)
    .toBeGreaterThan(before.site_checks!.length);
  expect((await world.call('inbox.list')).items.map(({ key }) => key)).not.toContain('clock');
  expect(readdirSync(folder)).toHaveLength(2);
});

test('what a clock that was months ahead has stored keeps one that is minutes behind in doubt for minutes only', async () => {
  const world = await startWorld({ dueTasks: [...dueTasks] });
  const { workspace } = world.service.context.stores;
  world.internet.host('shop.example', () => new Response('<h1>Shop</h1>'));
  await addSite(world, 'shop');
  const now = new Date();
  // The maximum of no rows is NULL. An empty string in its place can be matched against a pattern
  // while no check is stored yet.
  const last = () =>
    all<{ at: string }>(workspace.db, `SELECT coalesce(max(checked_at), '') AS at FROM site_checks`)[0]!.at;
  // Google agrees with any clock until it is told otherwise.
  world.clock.set('2027-06-01T09:00:00Z');
  await nextRound(world);
  await expect.poll(last, SOON).toMatch(/^2027/);
  await expect.poll(() => world.service.context.jobs.active(), SOON).toEqual([]);

  world.clock.set(now);
  // The times of 2027 are corrected to the right time, not to the clock's, so they still lie 15
  // minutes ahead of it. That is how long the doubt may last.
  settingOff(world)(-15 * MINUTE_MS);
  await nextRound(world);
  await expect.poll(last, SOON).not.toMatch(/^2027/);
  await world.clock.sleep(15 * MINUTE_MS);
  const woke = isoUtcNow();
  await nextRound(world);
  await expect.poll(() => last() > woke, SOON).toBe(true);
});
