/*
 * Imports profile exports into a fresh world through `gbp.importCsv` and checks what `gbp.summary`
 * then tells. The helpers write two kinds of file: one with a single figure for a span of days
 * that only its name gives, and one with a row for each day. The overlap cases import several
 * files in turn and compare the summed calls, the known days and the last day. The others cover
 * pasted file names, the choice among several businesses, refusals, and search terms stored under
 * an older name for their first day.
 */
import { expect, test } from 'vitest';
import { upsertMetricObservation } from '#engine/storage/workspace/metric-observations.ts';
import { addDays } from '#shared/calendar-day.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

async function worldWithSite() {
  // The cases below hold only while the site's day is between 2026-11-29 and 2026-12-29: a file
  // may end a day ahead at most, 2026-11-30 has to pass and 2026-12-31 has to be refused.
  const { call, service } = await startWorld({ dueTasks: [] });
  const { workspace } = service.context.stores;
  return { call, workspace, siteUid: siteIn(workspace, { name: 'Joe’s Bakery' }) };
}

/** As Google writes it: a row for each business, and the days in the name alone. */
function googlesFile(days: string, calls: string, businesses = ['Corner Bakery']) {
  // The second line has no business name, which is how the reader drops it. "Corner Bakery" isn't
  // the site's name, yet it is accepted, because a lone row needs no match.
  const csvText = [
    'Store code,Business name,Address,Labels,Google Search - Mobile,Calls,Directions,Website clicks',
    ',,,,Number of people that viewed it,"Number of calls, by button",Number of requests,Number of clicks',
    ...businesses.map((name) => `0254,${name},"39 Elm Street, Perth",,2275,${calls},85,"1,113"`),
  ].join('\r\n');
  return { csvText, fileName: `GMB insights (Performance Report) - ${days} - a1b2c3 (1).csv` };
}

/** Four weeks with a call a day. */
function datedFile(lastDay: string) {
  // The rows run from the newest day back, so the reader has to sort the days itself. Four weeks
  // are just what the summary looks back on: a file to 2026-10-28 starts on 2026-10-01 and counts
  // in full.
  const days = Array.from({ length: 28 }, (_, at) => `${addDays(lastDay, -at)},1,1,1`);
  return { csvText: ['Date,Calls,Directions,Website clicks', ...days].join('\n') };
}

/**
 * Months and days have no leading zero here, so the reader must pad them before they can be
 * compared as text.
 */
const halfYear = googlesFile('2026-5-1 - 2026-10-28', '300');
const month = googlesFile('2026-9-29 - 2026-10-28', '51');
const monthAfter = googlesFile('2026-10-29 - 2026-11-28', '40');
const weekWithin = googlesFile('2026-10-5 - 2026-10-11', '7');
const weekAcross = googlesFile('2026-10-26 - 2026-11-1', '8');
const withheld = googlesFile('2026-10-22 - 2026-10-28', '***');
const weekAfter = googlesFile('2026-10-29 - 2026-11-4', '9');

// A figure stands under its last day, and one that overlaps a newer file is emptied whole. The
// month (51) followed by the week across its end leaves 8; the emptied month then holds only
// 2026-10-28, so the week within it can be added: 8 + 7 = 15 in 14 days. Daily rows give way
// singly: of 28 days to 2026-11-04, the month replaces 21 and leaves 7, so 51 + 7 = 58 in 30 + 7 =
// 37 days.
test.each([
  ['a month, twice', [month, month], '51 calls in 30 days to 2026-10-28'],
  ['a month and the week after', [month, weekAfter], '60 calls in 37 days to 2026-11-04'],
  ['a week and the month before', [weekAfter, month], '60 calls in 37 days to 2026-11-04'],
  ['half a year and its last month', [halfYear, month], '51 calls in 30 days to 2026-10-28'],
  ['a month and the half year to its end', [month, halfYear], '300 calls in 181 days to 2026-10-28'],
  ['half a year and the month after', [halfYear, monthAfter], '40 calls in 31 days to 2026-11-28'],
  ['a week and the month around it', [weekWithin, month], '51 calls in 30 days to 2026-10-28'],
  ['a month and a week that goes on after it', [month, weekAcross], '8 calls in 7 days to 2026-11-01'],
  ['a month and its last week without calls', [month, withheld], 'null calls in 7 days to 2026-10-28'],
  ['what a replaced month had', [month, weekAcross, weekWithin], '15 calls in 14 days to 2026-11-01'],
  ['days and their month', [datedFile('2026-10-28'), month], '51 calls in 30 days to 2026-10-28'],
  ['a month and its days', [month, datedFile('2026-10-28')], '28 calls in 28 days to 2026-10-28'],
  ['days and a month before some', [datedFile('2026-11-04'), month], '58 calls in 37 days to 2026-11-04'],
  ['a week and days before most', [weekAfter, datedFile('2026-10-31')], '30 calls in 28 days to 2026-11-04'],
])("each day of Google's own files is counted once: %s", async (_, files, shown) => {
  const { call, siteUid } = await worldWithSite();
  for (const file of files) await call('gbp.importCsv', { siteUid, ...file });
  // `knownDays` counts days with a value for calls, directions or website clicks, so withheld
  // calls still show 7 days.
  const { calls, knownDays, observedAt } = await call('gbp.summary', { siteUid });
  expect(`${calls} calls in ${knownDays} days to ${observedAt}`).toBe(shown);
});

// The known figure ends later than the file and starts on or before the file's last day. A single
// sum can't be split, so no count is left to store and the import is refused.
test.each([
  ['a week of a known month', [month, weekWithin]],
  ['a month that ends in a known week', [weekAcross, month]],
])('what can’t be taken out of a known figure is refused: %s', async (_, [known, file]) => {
  const { call, siteUid } = await worldWithSite();
  await call('gbp.importCsv', { siteUid, ...known! });
  const before = await call('gbp.summary', { siteUid });
  await expect(call('gbp.importCsv', { siteUid, ...file! })).rejects.toMatchObject({
    message: expect.stringContaining('Nothing was imported'),
  });
  // The refusal has to come before anything is written, directions and website clicks included.
  expect(await call('gbp.summary', { siteUid })).toEqual(before);
});

test("the days of Google's own file can stand in a line above it, and a withheld figure stays unknown", async () => {
  const { call, siteUid } = await worldWithSite();
  const { csvText, fileName } = googlesFile('2026-11-1 - 2026-11-30', '***');
  // The three forms are byte order marks before both name and headings, a quoted name padded with
  // commas plus a line of totals, and tabs for commas. In the last, "1,113" loses its comma first,
  // or a tab would end up inside the number.
  for (const pasted of [
    `\uFEFF${fileName}\r\n\uFEFF${csvText}`,
    `"${fileName}",,,,,,,\n\n${csvText}\nTotal,,,,2275,0,85,1113`,
    `\n${fileName}\n${csvText.replace('"1,113"', '1113').replaceAll(',', '\t')}`,
  ]) {
    expect(await call('gbp.importCsv', { siteUid, csvText: pasted })).toMatchObject({
      ...{ rowsImported: 1, callsTotal: null, directionsTotal: 85, websiteClicksTotal: 1113 },
      dateRange: { start: '2026-11-01', end: '2026-11-30' },
    });
  }
  expect(await call('gbp.summary', { siteUid })).toMatchObject({
    calls: null,
    directions: 85,
    knownDays: 30,
  });
});

test('a file that tells its days by itself can have any name above it', async () => {
  const { call, siteUid } = await worldWithSite();
  // The second name tells a span of days without ending in ".csv". It must be skipped as a title,
  // while the days still come from the Date column.
  for (const name of ['november.csv', 'Calls from 2026-11-01 to 2026-11-28']) {
    const csvText = `${name}\n${datedFile('2026-11-28').csvText}`;
    expect(await call('gbp.importCsv', { siteUid, csvText })).toMatchObject({ callsTotal: 28 });
  }
});

test("of several businesses in Google's own file, the one with the site's name is taken", async () => {
  const { call, siteUid } = await worldWithSite();
  const { csvText, fileName } = googlesFile('2026-11-1 - 2026-11-30', '5', ['Ann', "Joe's Bakery", 'Zoe']);
  // The other two get 700 calls, so a wrong choice or a sum over several rows can't come to 5 by
  // chance.
  const ofOthers = csvText.replaceAll(/(Ann|Zoe)(.*),5,/g, '$1$2,700,');
  // Of a renamed file, the owner pastes Google's name above the one that the window has put there.
  for (const named of [
    { csvText: ofOthers, fileName },
    { csvText: `${fileName}\nnovember.csv\n${ofOthers}` },
  ])
    expect(await call('gbp.importCsv', { siteUid, ...named })).toMatchObject({
      ...{ rowsImported: 1, callsTotal: 5 },
    });
});

// With two rows of the site's name among three, neither is chosen and all three stay, so the
// message says 3 and not 2.
test.each([
  ['the name has no days', googlesFile('', '51'), 'Paste that into a line above the rest'],
  ['no such day', googlesFile('2026-11-1 - 2026-11-31', '51'), 'Only the name of Google’s file says'],
  ['days to come', googlesFile('2026-12-1 - 2026-12-31', '51'), '2026-12-31, lies ahead'],
  ['others', googlesFile('2026-11-1 - 2026-11-30', '5', ['A', 'B', 'C']), 'The file has 3 businesses. Leave'],
  [
    'several of the name',
    googlesFile('2026-11-1 - 2026-11-30', '5', ['A', "Joe's Bakery", "Joe's Bakery"]),
    'The file has 3 businesses. Leave',
  ],
  ['nobody', googlesFile('2026-11-1 - 2026-11-30', '5', []), 'no row with a business'],
])(
  "Google's own file is refused where it doesn't tell whose figures of which days it has: %s",
  async (_, file, message) => {
    const { call, siteUid } = await worldWithSite();
    await expect(call('gbp.importCsv', { siteUid, ...file })).rejects.toMatchObject({
      code: 'invalid_input',
      message: expect.stringContaining(message),
    });
  },
);

test('search terms that an earlier version stored are still those of all their days', async () => {
  const { call, workspace, siteUid } = await worldWithSite();
  upsertMetricObservation(workspace, {
    ...{ siteUid, source: 'gbp_csv', metricKey: 'gbp_keyword_impressions', dimensionKey: 'plumber' },
    ...{ observedDate: '2026-11-28', valueNum: 90, provenance: { termsFrom: '2026-11-01' } },
  });
  // The term has no date, so it is taken for 2026-11-14 to 2026-11-20. The stored 90 reach back to
  // 2026-11-01 by `termsFrom` and already contain those days, so the 30 are left out. If
  // `termsFrom` were ignored, both would be added up to 120.
  const csvText = 'Date,Calls,Search term,Impressions\n2026-11-14,1,,\n2026-11-20,1,,\n,,plumber,30';
  await call('gbp.importCsv', { siteUid, csvText });
  expect(await call('gbp.summary', { siteUid })).toMatchObject({
    topKeywords: [{ keyword: 'plumber', impressions: 90 }],
  });
});
