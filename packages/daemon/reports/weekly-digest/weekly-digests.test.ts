/*
 * Runs the weekly report task in a whole test service, with the clock set by hand, and checks both
 * the schedule that is answered and the files that are written. Time is counted from eight o'clock
 * on a Monday. Within a test the order of steps matters, as saved schedules, retries and reports
 * carry over from one look to the next.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { datesBetween } from '#shared/calendar-day.ts';
import { HOUR_MS } from '#shared/durations.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { signInToGoogle } from '#test/world/google/sign-in.ts';
import { startWorld } from '#test/world/world.ts';
import { analytics } from '../../collect/analytics/analytics.ts';
import { momentOf } from './mondays.ts';
import { weeklyDigests } from './weekly-digests.ts';

/**
 * Hours may be negative or a fraction: -0.1 is six minutes before the report is due.
 */
const at = (monday: string, hours = 0) => new Date(momentOf(monday).getTime() + hours * HOUR_MS);

test("each Monday's report is made once its figures are final, and only the latest Monday counts", async () => {
  const world = await startWorld({ dueTasks: [weeklyDigests] });
  const { context } = world.service;
  const { stores } = context;
  // Five clicks on each day, ending with the last, so a full week has 35 and two full weeks are
  // alike.
  const days = (last: string, count: number) => ({ last, count, day: () => ({ clicks: 5 }) });
  const siteUid = searchedSite(stores, 'tidewell', days('2026-12-06', 14));
  // This site is never turned on, and must still be off at the end.
  const other = searchedSite(stores, 'marlow', days('2026-12-10', 14));
  const read = () => world.call('site.weeklyDigest', { siteUid });
  // One look moves the clock, lets the due tasks run once, and reads the schedule they leave
  // behind.
  const look = async (now: Date) => {
    world.clock.set(now);
    await world.call('runs.runDue');
    return read();
  };
  const files = () => readdirSync(stores.layout.reportsDir);

  expect(await read()).toMatchObject({ enabled: false, status: 'off', nextDue: null, canReveal: false });
  // It is Tuesday the 8th: this week's Monday is over.
  const on = await world.call('site.setWeeklyDigest', { siteUid, enabled: true });
  expect(on).toMatchObject({ enabled: true, status: 'scheduled', lastGenerated: null });
  expect(Date.parse(on.nextDue!)).toBe(at('2026-12-14').getTime());
  // Six minutes early the task must leave the schedule as it was.
  expect(await look(at('2026-12-14', -0.1))).toEqual(on);

  const waiting = await look(at('2026-12-14'));
  // The figures end on 6 December, and a report for Monday the 14th needs them up to the 10th at
  // least.
  expect(waiting).toMatchObject({ status: 'waiting', canReveal: false });
  expect(Date.parse(waiting.nextDue!)).toBe(at('2026-12-14', 1).getTime());
  // These five days, 7 to 11 December, close the gap after the 6th.
  addSearchDays(stores, siteUid, 'https://tidewell.example', days('2026-12-11', 5));
  // The figures are there now, but the next attempt was set for an hour after the first, so half
  // an hour changes nothing.
  expect(await look(at('2026-12-14', 0.5))).toEqual(waiting);

  // A folder that nobody can write into stands for a disk that is full.
  const { reportsDir } = stores.layout;
  rmSync(reportsDir, { recursive: true });
  writeFileSync(reportsDir, '');
  // Two hours after eight the retry is due. The week is complete this time, so it gets as far as
  // saving and fails there.
  expect(await look(at('2026-12-14', 2))).toMatchObject({ status: 'failed', canReveal: false });
  rmSync(reportsDir);
  // The attempt after this has to go by the state in the workspace, which outlasts the restart.
  await world.restart();

  const ready = await look(at('2026-12-14', 4));
  expect(ready).toMatchObject({ status: 'ready', endDate: '2026-12-11', canReveal: true, message: null });
  // The next one is counted from the Monday, not from the hour at which the late report was made.
  expect(Date.parse(ready.nextDue!)).toBe(at('2026-12-21').getTime());
  expect(files()).toHaveLength(1);
  const html = readFileSync(join(reportsDir, files()[0]!), 'utf8');
  expect(html).toContain('<strong>tidewell.example</strong>');
  // The week of 5 to 11 December has 7 times 5 clicks, and so has the one before.
  expect(html).toContain('<p><strong>35</strong><span data-direction="none">No change</span></p>');
  // The file's name does not give away which site it is about.
  expect(files()[0]).not.toContain('tidewell');

  // The computer was off for weeks.
  const late = await look(at('2027-01-04', 30));
  // The Mondays of 21 and 28 December are let go, and 4 January is the one owed. It waits, as no
  // figures came after 11 December, while the last report can still be opened.
  expect(late).toMatchObject({ status: 'waiting', endDate: '2026-12-11', canReveal: true });
  // Turning it off clears the first Monday and the retry but keeps the last report.
  expect(await world.call('site.setWeeklyDigest', { siteUid, enabled: false })).toMatchObject({
    status: 'off',
    canReveal: true,
  });
  expect(await world.call('site.weeklyDigest', { siteUid: other })).toMatchObject({ status: 'off' });
});

test('a damaged schedule costs no other site its reports, and turning it on mends it', async () => {
  const world = await startWorld({ dueTasks: [weeklyDigests] });
  const { stores } = world.service.context;
  const days = { last: '2026-12-11', count: 14, day: () => ({ clicks: 5 }) };
  const [siteUid, other] = ['tidewell', 'marlow'].map((slug) => searchedSite(stores, slug, days));
  await world.call('site.setWeeklyDigest', { siteUid: other!, enabled: true });
  // JSON that breaks off in the middle stands for the damage. The other site's report must be made
  // in the same run all the same.
  stores.workspace.setMeta(`site.weekly_digest.${siteUid}`, '{"firstMonday":');
  world.clock.set(at('2026-12-14'));
  await world.call('runs.runDue');
  expect(await world.call('site.weeklyDigest', { siteUid: other! })).toMatchObject({ status: 'ready' });
  const damaged = await world.call('site.weeklyDigest', { siteUid: siteUid! });
  expect(damaged).toMatchObject({ enabled: false, message: expect.stringContaining('Turn it on again') });
  const mended = await world.call('site.setWeeklyDigest', { siteUid: siteUid!, enabled: true });
  // Mending starts from an empty state, so the first Monday is the 21st and nothing is owed for
  // the 14th.
  expect(mended).toMatchObject({ enabled: true, status: 'scheduled', message: null });
});

test('a site that Google first showed in the middle of the week gets its report too', async () => {
  const world = await startWorld({ dueTasks: [weeklyDigests] });
  const { stores } = world.service.context;
  const days = { last: '2026-12-11', count: 14, day: () => ({ clicks: 5 }) };
  const siteUid = searchedSite(stores, 'tidewell', days);
  // Leaves 9, 10 and 11 December, as if Google had shown the site from the 9th on.
  run(stores.gsc.db, `DELETE FROM gsc_daily_site WHERE date < '2026-12-09'`);
  await world.call('site.setWeeklyDigest', { siteUid, enabled: true });
  world.clock.set(at('2026-12-14'));
  await world.call('runs.runDue');
  // The four days before that count as collected, since waiting would not bring them.
  expect(await world.call('site.weeklyDigest', { siteUid })).toMatchObject({ status: 'ready' });
  const [file] = readdirSync(stores.layout.reportsDir);
  const html = readFileSync(join(stores.layout.reportsDir, file!), 'utf8');
  // The report itself stays exact: three days with 5 clicks make 15, out of 3 of 7 days, and the
  // week before has none.
  expect(html).toMatch(
    /Google clicks<\/h3><p><strong>15<\/strong>.*?<p>3\/7 days · Previously — \(0\/7 days\)/,
  );
});

test('a business that is closed on Sundays gets its reports too', async () => {
  const world = await startWorld({ dueTasks: [weeklyDigests] });
  const { context } = world.service;
  await signInToGoogle(world);
  // A date without a time is read as UTC, so the weekday has to be asked for in UTC too.
  const isOpen = (date: string) => new Date(date).getUTCDay() !== 0;
  // Sundays are left out altogether rather than given as zero. One of them, 6 December, falls in
  // the week that is reported.
  const visits = datesBetween('2026-11-01', '2026-12-12')
    .filter(isOpen)
    .map((date) => ({ date, sessions: 3, engagedSessions: 2 }));
  world.google.analytics.properties.push({ propertyId: '7', visits });
  const days = { last: '2026-12-11', count: 40, day: () => ({ clicks: 5 }) };
  const siteUid = searchedSite(context.stores, 'tidewell', days, { ga4_property_id: '7' });
  await world.call('site.setWeeklyDigest', { siteUid, enabled: true });
  world.clock.set(at('2026-12-14', 20));
  const site = getSite(context.stores.workspace, siteUid)!;
  const { signal } = new AbortController();
  // The world runs no other due task than the reports, so the visits are collected by hand before
  // them.
  await analytics.collect(site, { service: context, signal, safePoint() {}, runId: null });
  await world.call('runs.runDue');
  // This needs seven known days of visits, so the Sunday that is absent from the answer has to
  // count as a day with none.
  expect(await world.call('site.weeklyDigest', { siteUid })).toMatchObject({ status: 'ready' });
  const [file] = readdirSync(context.stores.layout.reportsDir);
  const html = readFileSync(join(context.stores.layout.reportsDir, file!), 'utf8');
  // Six days with three visits each, and one without any.
  expect(html).toMatch(/Organic sessions<\/h3><p><strong>18<\/strong>.*?<p>7\/7 days/);
});
