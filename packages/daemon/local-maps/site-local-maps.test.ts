/*
 * Runs exported profile files, the map lens and the directory listings through the daemon's own
 * methods, each test in a fresh world with one stored site. Files go in by gbp.importCsv and are
 * judged mostly by what gbp.summary then tells, so parsing, storing and summing are checked
 * together. Rank checks, places and directory profiles are put straight into the workspace store
 * that the daemon reads from. The steps within a test build on one another: later expectations
 * count on what earlier imports left behind.
 */
import { expect, test } from 'vitest';
import { upsertDirectoryProfile } from '#engine/storage/workspace/directory-profiles.ts';
import { insertRankObservations } from '#engine/storage/workspace/rank-observations.ts';
import { upsertSiteLocation } from '#engine/storage/workspace/site-locations.ts';
import { addDays } from '#shared/calendar-day.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

async function worldWithSite() {
  const { call, service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  return { call, workspace, siteUid: siteIn(workspace) };
}

test('the figures of an exported file are stored once, and what it lacks stays unknown', async () => {
  const { call, workspace, siteUid } = await worldWithSite();
  expect(await call('gbp.summary', { siteUid })).toMatchObject({
    source: null,
    calls: null,
    topKeywords: [],
  });

  // Days come before months here, so 3/10/2026 is 3 October. The rows also carry a quoted
  // thousands separator, an empty cell, a figure known only as below 15, a term without a date and
  // a closing line of totals.
  const csvText = [
    'Date,Calls,Business website clicks,Search term,Impressions',
    '3/10/2026,100,7,old term,50',
    '21/11/2026,4,"1,200",Emergency  plumber,120',
    '22/11/2026,0,,plumber,<15',
    '22/11/2026,3,,emergency plumber,30',
    ',,,hot water,40',
    'Total,107,1207,,',
  ].join('\r\n');
  // The Total line is no row of its own: five rows remain, with 100 + 4 + 0 + 3 = 107 calls and 7
  // + 1200 = 1207 clicks. The four terms are counted without regard to capitals or doubled spaces.
  // Directions have no column, hence null and not 0.
  const imported = {
    ...{ siteUid, rowsImported: 5, callsTotal: 107, directionsTotal: null, websiteClicksTotal: 1207 },
    searchKeywordsCount: 4,
    dateRange: { start: '2026-10-03', end: '2026-11-22' },
  };
  expect(await call('gbp.importCsv', { siteUid, csvText })).toEqual(imported);
  // The summary covers less than the file. 3 October falls out, which leaves 4 + 0 + 3 = 7 calls
  // on two known days. Emergency plumber adds up to 120 + 30 = 150, while plumber with its "<15"
  // has no number to be listed by.
  const summary = await call('gbp.summary', { siteUid });
  expect(summary).toEqual({
    ...{ siteUid, observedAt: '2026-11-22', source: 'gbp_csv', knownDays: 2 },
    ...{ calls: 7, directions: null, websiteClicks: 1200, reviewsCount: null, avgRating: null },
    topKeywords: [
      { keyword: 'emergency plumber', impressions: 150 },
      { keyword: 'hot water', impressions: 40 },
    ],
  });
  // Importing the same file again must replace what is there; were it added, the calls would come
  // to 14.
  expect(await call('gbp.importCsv', { siteUid, csvText })).toEqual(imported);
  expect(await call('gbp.summary', { siteUid })).toEqual(summary);

  // No reviews is a known figure, so 0 must survive as 0, while the rating that wasn't given stays
  // null.
  insertRankObservations(workspace, [
    { siteUid, observedDate: '2026-11-20', kind: 'maps_pin', queryText: 'plumber', ownReviews: 0 },
  ]);
  expect(await call('gbp.summary', { siteUid })).toMatchObject({ reviewsCount: 0, avgRating: null });
});

test('search terms are counted once, however often and in whatever order files of the same days are imported', async () => {
  const { call, siteUid } = await worldWithSite();
  // Builds a file with one call on each of the days that end with the given one, followed by terms
  // that have no date. Such terms belong to the whole span of the file, so its length decides
  // which files overlap.
  const lastDays = (last: string, terms: string[], length = 28) => {
    const days = Array.from({ length }, (_, at) => `${addDays(last, -at)},1,,`);
    return call('gbp.importCsv', {
      siteUid,
      csvText: ['Date,Calls,Search term,Impressions', ...days, ...terms.map((term) => `,,${term}`)].join(
        '\n',
      ),
    });
  };
  const shown = async () =>
    (await call('gbp.summary', { siteUid })).topKeywords.map((term) => `${term.keyword} ${term.impressions}`);
  // Three weeks that adjoin without overlapping, imported out of order, add up: 5 + 5 + 5 = 15.
  for (const day of ['2026-08-31', '2026-08-17', '2026-08-24']) await lastDays(day, ['plumber,5'], 7);
  expect(await shown()).toEqual(['plumber 15']);
  // A file of terms alone names one day, whatever days they are of.
  for (const day of ['2026-09-23', '2026-09-30', '2026-09-27']) {
    // The impressions repeat the day of the month, so the result shows which file won: 30 is the
    // latest day's, whereas 27 would be the last import's and 80 the sum of all three.
    const csvText = `Date,Search term,Impressions\n${day},plumber,${day.slice(-2)}`;
    await call('gbp.importCsv', { siteUid, csvText });
  }
  expect(await shown()).toEqual(['plumber 30']);
  // Each span of 28 days shares three weeks with the one before, so the 100 must not grow to 300.
  for (const day of ['2026-11-01', '2026-11-08', '2026-11-15']) {
    await lastDays(day, ['plumber,100', 'drains,<15']);
  }
  expect(await shown()).toEqual(['plumber 100']);
  // A later overlapping file takes the place of the earlier ones, even where its figure is lower.
  await lastDays('2026-11-22', ['hot water,40', 'plumber,90']);
  expect(await shown()).toEqual(['plumber 90', 'hot water 40']);
  // A file without terms says nothing of them, and an earlier one nothing new.
  await lastDays('2026-11-23', []);
  await lastDays('2026-11-10', ['plumber,100']);
  expect(await shown()).toEqual(['plumber 90', 'hot water 40']);
});

// Most of these have a good row before the bad one, which shows that nothing is stored until the
// whole file is read. 11/12/2026 is 11 December and so still to come; read month first, it would
// pass as 12 November.
test.each([
  ['Calls,Directions\n1,2', 'name the columns'],
  ['Date,Calls\n', 'no row with a date'],
  ['Date,Calls\n2026-11-22,5\n11/25/2026,5', '"11/25/2026" is no date'],
  ['Date,Calls\n2026-11-22,5\n2026-11-23,many', '"many" is no number'],
  ['Date,Calls\n2026-11-22,5\n,6', 'has no date'],
  ['Date,Calls\n11/12/2026,5', 'lies ahead'],
  ['Date,Search term,Impressions\n2026-11-22,plumber,99999999999999999999', 'is no number'],
])('a file that cannot be read whole is refused, and nothing of it stored: %j', async (csvText, message) => {
  const { call, siteUid } = await worldWithSite();
  await expect(call('gbp.importCsv', { siteUid, csvText })).rejects.toMatchObject({
    code: 'invalid_input',
    message: expect.stringContaining(message),
  });
  expect(await call('gbp.summary', { siteUid })).toMatchObject({ observedAt: null, calls: null });
});

test('the map lens knows its searches, their latest places, the centre and the directory listings', async () => {
  const { call, workspace, siteUid } = await worldWithSite();
  const place = { siteUid, label: 'Depot', centerLat: -32, centerLng: 115.9, gridSize: 5 };
  // Neither place can be the centre: the first has coordinates but is closed, the second is open
  // but has none.
  upsertSiteLocation(workspace, { ...place, label: 'Closed', active: false });
  upsertSiteLocation(workspace, { siteUid, label: 'Without coordinates' });
  expect(await call('site.localMaps', { siteUid })).toMatchObject({ gridCenter: null, targets: [] });

  upsertSiteLocation(workspace, place);
  const { added } = await call('trackedQueries.add', {
    siteUid,
    queries: ['plumber', 'drains'],
    kinds: ['maps_grid'],
  });
  const [plumber, drains] = added.map(({ id }) => id);
  // Switched off, this search must vanish from the targets and from the latest ranks, though its
  // check of 23 November is the newest of all.
  await call('trackedQueries.update', { id: drains!, active: false });
  const check = { siteUid, kind: 'maps_pin' as const, queryText: 'plumber', targetId: plumber! };
  // The newer check of plumber is stored first, so that rank 4 can only win by its date and not by
  // the order of storing.
  insertRankObservations(workspace, [
    { ...check, observedDate: '2026-11-22', rankPos: 4 },
    { ...check, observedDate: '2026-11-15', rankPos: 9 },
    { ...check, observedDate: '2026-11-23', rankPos: 1, targetId: drains! },
  ]);
  expect(await call('site.localMaps', { siteUid })).toMatchObject({
    gridCenter: { label: 'Depot', lat: -32, lng: 115.9, radiusKm: 10, gridSize: 5 },
    targets: [{ id: plumber }],
    latestByTarget: [{ target_id: plumber, rank_pos: 4 }],
  });

  upsertDirectoryProfile(workspace, {
    siteUid,
    directoryName: 'True Local',
    profileUrl: 'https://a.example/',
  });
  // A listing that was entered but not checked yet has nulls, not a failed check.
  expect((await call('directories.list', { siteUid })).profiles).toMatchObject([
    { directory_name: 'True Local', http_status: null, nap_match: null },
  ]);
});
