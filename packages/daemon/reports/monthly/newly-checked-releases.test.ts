/*
 * Tests which verdicts on earlier changes a client's monthly report tells of, and that none is
 * told twice or lost. Most cases run through a simulated service day by day, logging changes,
 * adding search figures and exporting reports, and then read the dates back out of the exported
 * pages. Others sign verdicts by hand on a site without search figures, and look at the preview.
 * The clock is moved forward by the tests themselves, and what a report tells depends on the day
 * it is made.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { run } from '#engine/storage/query.ts';
import type { WorkspaceStore } from '#engine/storage/workspace/workspace-store.ts';
import { addDays, datesBetween } from '#shared/calendar-day.ts';
import { addSearchDays, searchedSite } from '#test/support/searched-site.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

/**
 * That makes 31 dates, from 2026-10-01 to 2026-12-30.
 */
const CHANGES = datesBetween('2026-10-01', '2026-12-31').filter((_, at) => at % 3 === 0);
const MONTHS = ['2026-10', '2026-11', '2026-12', '2027-01'];

interface Owner {
  /** So many days after a change, its verdict is signed off. */
  signsAfter?: number;
  /** Until then, the service was of a version whose reports kept nothing of what they said. */
  updatesOn?: string;
}

/** As if all reports so far had been made by an earlier version. */
function forgetVerdicts({ db }: WorkspaceStore): void {
  // Only the verdicts are removed. The month stays in the metadata, so these exports still count
  // as reports of their months, but with null for what they said.
  run(db, "UPDATE report_exports SET metadata_json = json_remove(metadata_json, '$.verdicts')");
}

/** A site that is changed every third day, and whose client gets a report of each month on the days given. */
async function reportedSite(madeOn: readonly string[], { signsAfter, updatesOn }: Owner = {}) {
  const { call, clock, service } = await startWorld({ dueTasks: [] });
  const { stores } = service.context;
  // The figures are the same on each day, so no change moves the clicks, and the verdicts come out
  // as "No clear change".
  const day = () => ({ clicks: 3000, pages: Object.fromEntries(CHANGES.map((date) => [`/${date}`, 20])) });
  const siteUid = searchedSite(
    stores,
    'north',
    { last: '2026-09-27', count: 40, day },
    { time_zone: 'Australia/Sydney' },
  );
  const releases = new Map<string, number>();
  /** The changes that a client reads a verdict on in a new report, in its two lists. */
  const exported = async (month: string) => {
    const { result } = await call('reports.export', { siteUid, month });
    // Cutting at the heading of the second list leaves the month's own changes at index 0 and the
    // earlier ones at index 1. A page without that heading has no index 1.
    const lists = readFileSync(result!.htmlPath, 'utf8').split('Earlier changes, now checked');
    // Each change is labelled with its own date, so the digits between the tags tell which change
    // it is.
    return lists.map((list) =>
      [...list.matchAll(/<bdi>([\d-]+)<.*?<span>No clear change/g)].map(([, date]) => date!),
    );
  };
  // By report, then by list, then the dates in it.
  const told: string[][][] = [];
  // The order within a day matters: figures, change, signature and update all come before the
  // report, so a report made on the same day already sees them.
  for (const today of datesBetween('2026-09-28', madeOn.at(-1)!)) {
    clock.set(`${today}T00:00:00Z`);
    addSearchDays(stores, siteUid, 'https://north.example', { last: addDays(today, -3), count: 1, day });
    if (CHANGES.includes(today)) {
      const change = { siteUid, label: today, releaseDate: today, affectedPrefixes: [`/${today}`] };
      releases.set(today, (await call('releases.manage', { action: 'log', ...change })).release.id);
    }
    // With 38 days, the change of 1 October is signed on 8 November. On a day with no change that
    // long ago the lookup gives undefined, and nothing is signed.
    const signed = signsAfter && releases.get(addDays(today, -signsAfter));
    if (signed) {
      await call('releases.manage', {
        action: 'sign_off_verdict',
        releaseId: signed,
        verdict: 'inconclusive',
      });
    }
    if (today === updatesOn) forgetVerdicts(stores.workspace);
    // The reports cover October, November, December and January in turn, whatever day they are
    // made on, so `madeOn` can have four days at most.
    if (madeOn.includes(today)) told.push(await exported(MONTHS[told.length]!));
  }
  return { told, exported };
}

// In the last two cases December's report is made before December is over, so January's has to
// tell the verdicts that were still open then.
test.each([
  ['on the 1st', ['2026-11-01', '2026-12-01', '2027-01-01', '2027-02-01'], {}],
  [
    'on the 10th, before the owner signs',
    ['2026-11-10', '2026-12-10', '2027-01-10', '2027-02-10'],
    { signsAfter: 38 },
  ],
  ['before a break', ['2026-11-01', '2026-12-01', '2026-12-23', '2027-02-01'], {}],
  ['early in a month', ['2026-11-01', '2026-12-01', '2026-12-08', '2027-02-01'], {}],
])('a client reads each verdict once, with reports made %s', async (_, madeOn, owner) => {
  const { told, exported } = await reportedSite(madeOn, owner);
  // Both lists of all reports together must give each change exactly once: a repeated date fails
  // here just as a missing one does.
  expect(told.flat(2).sort()).toEqual(CHANGES);
  // The same list again, whatever was made in the meantime.
  for (const at of [2, 3, 1, 2]) expect((await exported(MONTHS[at]!))[1]).toEqual(told[at]![1]);
});

test.each([
  // Those until 23 November were told on 10 December.
  [['2026-11-10', '2026-12-10', '2027-01-10'], '2026-12-20', '2026-11-24', '2026-11-30'],
  // Those of late November were never told, and are two months old.
  [['2026-11-01', '2026-12-01', '2026-12-23', '2027-02-01'], '2027-01-02', '2026-12-07', '2026-12-31'],
])(
  'after reports on %j and an update on %s, the next one tells what they left open',
  async (madeOn, updatesOn, first, last) => {
    const { told } = await reportedSite(madeOn, { updatesOn });
    // In the first case these are 24, 27 and 30 November, in the second every third day from 9 to
    // 30 December.
    expect(told.at(-1)![1]).toEqual(CHANGES.filter((date) => date >= first && date <= last));
  },
);

test('a client without search figures reads what the owner signed after an update', async () => {
  const { call, clock, service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace);
  const change = { siteUid, label: 'New prices', releaseDate: '2026-11-05' };
  const { release } = await call('releases.manage', { action: 'log', ...change });
  await call('reports.export', { siteUid, month: '2026-11' });
  // Without its verdicts, the November export can't show that it left this release open. What
  // counts is the signature of 20 December, which falls in the month of the next report.
  forgetVerdicts(workspace);
  clock.set('2026-12-20T00:00:00Z');
  await call('releases.manage', { action: 'sign_off_verdict', releaseId: release.id, verdict: 'worked' });
  const { html } = await call('reports.preview', { siteUid, month: '2026-12' });
  expect(html).toMatch(/Earlier changes, now checked.*New prices.*Worked/s);
});

test('the owner, and never the client, reads beforehand how many earlier changes a report tells of', async () => {
  const { call, clock, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace);
  const log = async (label: string) =>
    (await call('releases.manage', { action: 'log', siteUid, label, releaseDate: '2026-11-05' })).release.id;
  const [prices, menu] = [await log('Prices'), await log('Menu')];
  clock.set('2027-01-02T00:00:00Z');
  const sign = (releaseId: number, verdict: 'worked' | 'regressed') =>
    call('releases.manage', { action: 'sign_off_verdict', releaseId, verdict });
  // Returns the note meant for the owner, and checks each time that the page for the client
  // doesn't have it.
  const said = async () => {
    const { data, html } = await call('reports.preview', { siteUid, month: '2026-12' });
    expect(html).not.toContain('When exported');
    return data.search.note;
  };
  // This sentence on the missing Google figures stays in front; what is said of earlier changes is
  // added after it.
  const unlinked = await said();
  expect(unlinked).toMatch(/not known\.$/);
  await sign(prices, 'worked');
  expect(await said()).toBe(
    `${unlinked} When exported, this report also tells what came of 1 earlier change.`,
  );
  await sign(menu, 'regressed');
  // Both releases are counted, and the brackets appear only because one of them regressed.
  const both = `${unlinked} When exported, this report also tells what came of 2 earlier changes (1 went backwards).`;
  expect(await said()).toBe(both);
  const { result } = await call('reports.export', { siteUid, month: '2026-12' });
  expect(readFileSync(result!.htmlPath, 'utf8')).not.toContain('When exported');
  // It would tell the same again.
  expect(await said()).toBe(both);
});

test('where the month before had no report, a client reads the verdicts that came since the month began', async () => {
  // The one report made here is October's, the first of the months, so November has none when
  // December's is exported. Only verdicts that came in December or later are then told, and the
  // first such change is that of 15 November.
  const { exported } = await reportedSite(['2027-01-01']);
  const [, earlier] = await exported('2026-12');
  expect(earlier).toEqual(CHANGES.filter((date) => date >= '2026-11-14' && date < '2026-12-01'));
});
