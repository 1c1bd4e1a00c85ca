/*
 * Checks how past jobs become proof, through CSV exports or by hand, and that personal details
 * don't come along. The import tests send a file through proof.importCsv, and several read the
 * stored jobs back with facts.list or send the jobs again. The number of imported items carries
 * the main rule: known jobs are matched by how often they occur, so the same file adds nothing and
 * one more copy adds one.
 */
import { expect, test } from 'vitest';
import { mentions } from '#test/support/mentions.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

/**
 * The exports differ in separator, headings and date style, and one has a line break inside a
 * quoted address. Rows that must not come through stand among the good ones: a booking for next
 * week, a quote, a job without a usable place, and one named only after its customer.
 */
const EXPORTS = {
  generic: `Suburb,Postcode,Job Date,Description,Customer Name,Suburb
Fremantle,6160,8/11/2026,"Switchboard upgrade, heritage terrace",Wilma Flint,
Fremantle,6160,12/12/2026,Booked for next week,Barney Rubb,Perth`,
  servicem8: `Job Number,Status,Job Address,Billing Address,Job Contact First,Job Contact Last,Mobile,Job Description,Work Completed,Completion Date,Category
101,Completed,"12 Quarry Rd
Fremantle WA 6160","PO Box 9, Perth",Wilma,Flint,0412 345 678,No power,"Wilma had no power at 12 Quarry Rd. New switchboard. Call (08) 9335 1234 or wilma@flint.example",2026-11-08 14:05:00,Switchboards
102,Quote,"1 Bay St, Cottesloe WA 6011",,Barney,Rubb,,Quote for lights,,,Lighting
103,Completed,"5 Cave Way Palm Beach NSW 2108",,Barney,Rubb,,Lights,Replaced 6 downlights,2026-11-09 09:00:00,Lighting
104,Completed,Somewhere up north,,,,,Lights,Replaced lights,2026-11-09 09:00:00,Lighting`,
  tradify: `Job Reference;Job Name;Customer;Site Address;Status;Completed On;Job Type
J1;Flint hot water;Wilma Flint;3/12 Quarry Road, St Kilda, VIC 3182;Invoiced;9 Nov 2026;Hot water
J2;Wilma Flint;Wilma Flint;3/12 Quarry Road, St Kilda, VIC 3182;Invoiced;9 Nov 2026;`,
  simpro: `Job No.,Customer,Site Suburb,Site Postcode,Stage,Date Completed,Description,Cost Centre
7,Flint Plumbing Pty Ltd,Hobart,7000,Archived,09/11/26,Plumbing for Flint Plumbing Pty Ltd,Gas`,
};

// Each case gives the format to detect, the rows read, the personal details stripped and the jobs
// expected, newest first. Rows left out count as well: the 16 of servicem8 equal the filled
// personal columns plus the details inside the text, 9 for job 101, 3 for 102, 3 for 103 and 1 for
// 104.
test.each([
  ['generic', 2, 2, [['Fremantle', '6160', '2026-11-08', 'Switchboard upgrade, heritage terrace', '']]],
  [
    'servicem8',
    4,
    16,
    [
      ['Palm Beach', '2108', '2026-11-09', 'Replaced 6 downlights', 'lighting'],
      ['Fremantle', '6160', '2026-11-08', 'no power. New switchboard', 'switchboards'],
    ],
  ],
  ['tradify', 2, 6, [['St Kilda', '3182', '2026-11-09', 'hot water', 'hot-water']]],
  ['simpro', 1, 2, [['Hobart', '7000', '2026-11-09', 'Plumbing', 'gas']]],
] as const)('an export of %s becomes proof without personal details', async (format, rows, details, jobs) => {
  const world = await startWorld();
  const { workspace } = world.service.context.stores;
  const siteUid = siteIn(workspace, { time_zone: 'Australia/Perth' });
  const imported = await world.call('proof.importCsv', { siteUid, csvText: EXPORTS[format] });
  expect(imported).toMatchObject({
    detectedFormat: format,
    rowsParsed: rows,
    itemsImported: jobs.length,
    piiFieldsStripped: details,
  });
  // Dates are read with the day first, so 8/11/2026 must come back as 2026-11-08 and not as a day
  // in August.
  const { localProof } = await world.call('facts.list', { siteUid });
  expect(
    localProof.map((item) => [item.locality, item.postcode, item.job_date, item.summary, item.service_slug]),
  ).toEqual(jobs);
  expect(localProof.every(({ source }) => source === `${format}_csv`)).toBe(true);

  // Sending the same file again is no error: it adds nothing and says so in a warning.
  const again = await world.call('proof.importCsv', { siteUid, csvText: EXPORTS[format] });
  expect(again.itemsImported).toBe(0);
  expect(again.warnings).toContain(
    `${jobs.length} ${jobs.length === 1 ? 'job was' : 'jobs were'} left out: already imported.`,
  );

  const personal = ['Wilma', 'Flint', 'Barney', 'Quarry', '0412 345 678', '9335 1234', 'flint.example'];
  // Looks through the data folder and not just the answers, because a name could be kept there
  // without ever being returned.
  expect(mentions(world.dataDir, personal)).toEqual([]);
});

test('an export that comes each month brings only what is new, however alike its jobs are', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  const importRows = async (rows: string[]) => {
    const csvText = ['Job Name,Date,Suburb,Description', ...rows].join('\n');
    return (await call('proof.importCsv', { siteUid, csvText })).itemsImported;
  };
  // Nine titles, one empty and four given twice, times four works make 36 rows, 16 of them exact
  // repeats. A title Jetted with the work New tap can also read like an untitled Jetted. New tap.
  const works = ['New tap', 'New washer', 'Jetted', 'Jetted. New tap'];
  const rows = ['', ...works, ...works].flatMap((title) =>
    works.map((work) => `${title},7/2/2026,Perth,${work}`),
  );
  // Equal rows within one file are separate jobs, so none of the 36 may be dropped as a duplicate.
  expect(await importRows(rows)).toBe(rows.length);
  const { localProof } = await call('facts.list', { siteUid });
  // Deleted jobs must stay known, or the next export would bring them back. The reversed rows show
  // that their order doesn't matter either.
  for (const { id } of localProof.slice(0, 9)) await call('proof.delete', { siteUid, id });
  expect(await importRows(rows.toReversed())).toBe(0);
  // The file already holds two jobs with this title and work, so the third is one more than is
  // known.
  expect(await importRows(['Jetted,7/2/2026,Perth,New washer', ...rows])).toBe(1);
});

test('another program’s export of the same jobs brings none again, though it writes them otherwise', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  const importRows = async (...rows: string[]) =>
    (await call('proof.importCsv', { siteUid, csvText: rows.join('\n') })).itemsImported;
  // The two jobs differ only in their title, which the other program's export doesn't carry.
  const [leak, noise] = ['Leak', 'Noise'].map((title) => `${title},7/2/2026,Mt Gravatt,New tap. Tested`);
  expect(await importRows('Job Name,Date,Suburb,Description', leak!, noise!)).toBe(2);
  const { localProof } = await call('facts.list', { siteUid });
  await call('proof.delete', { siteUid, id: localProof[0]!.id });
  const other = '2026-02-07,MOUNT GRAVATT QLD 4122,New tap. Tested';
  // Day, place and work match although the date style, Mt for MOUNT and the added state and
  // postcode differ. Two rows use up the two known jobs, the deleted one included, so only a third
  // is new.
  expect(await importRows('Completed,Suburb,Work Done', other, other)).toBe(0);
  expect(await importRows('Completed,Suburb,Work Done', other, other, other)).toBe(1);
});

test('a practice’s export brings none of its visits again, and leaves nothing of patients’ health in those stored before', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  // Only the heading of the staff column changes between imports. With Practitioner the notes are
  // left out, with Staff they are kept in the summary.
  const importVisits = async (staff: string) => {
    const visits = ['Numb fingers', 'Lower back pain', 'Lower back pain'].map(
      (notes) => `1/2/2026,Perth,Amy Lee,Standard consult,${notes}`,
    );
    const csvText = [`Date,Suburb,${staff},Appointment Type,Notes`, ...visits].join('\n');
    const { itemsImported } = await call('proof.importCsv', { siteUid, csvText });
    const { localProof } = await call('facts.list', { siteUid });
    return [itemsImported, ...localProof.map(({ summary }) => summary).sort()];
  };
  const pain = 'Standard consult. Lower back pain';
  // So earlier versions read each practice's export.
  expect(await importVisits('Staff')).toEqual([3, pain, pain, 'Standard consult. Numb fingers']);
  // The first pass takes the notes out of the three stored visits. The second shows that they are
  // still recognised now that all three read the same.
  for (const _ of ['at once', 'and for good']) {
    expect(await importVisits('Practitioner')).toEqual([0, ...Array(3).fill('Standard consult')]);
  }
});

test('an export sent twice at once is added once, and others are answered meanwhile', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  const rows = Array.from({ length: 20_000 }, (_, row) => `Perth,2026-11-08,Job ${row}`);
  const csvText = ['Suburb,Date,Description', ...rows].join('\n');
  // Neither import waits for the other, so both may start before any of these jobs is stored.
  const imports = [
    call('proof.importCsv', { siteUid, csvText }),
    call('proof.importCsv', { siteUid, csvText }),
  ];
  let pings = 0;
  let isDone = false;
  // Set on failure too, so that the loop below ends and awaiting the imports reports the error.
  const all = Promise.all(imports).finally(() => {
    isDone = true;
  });
  for (; !isDone; pings += 1) await call('daemon.ping');
  expect((await all).map(({ itemsImported }) => itemsImported)).toEqual([20_000, 0]);
  // One ping is answered before the next is sent, so more than 20 answers mean the imports let
  // other calls in between instead of holding the thread to the end.
  expect(pings).toBeGreaterThan(20);
});

test('what is no list of jobs is refused', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  // Blank text, a row without headings, and a table that tells of people but of no work.
  for (const csvText of [' ', 'Fremantle,6160,2026-11-08,Lights', 'Name,Phone\nWilma,0412345678']) {
    await expect(call('proof.importCsv', { siteUid, csvText })).rejects.toMatchObject({
      code: 'invalid_input',
    });
  }
});

test('a job is added with its day and place', async () => {
  const { call, service } = await startWorld();
  const siteUid = siteIn(service.context.stores.workspace);
  const job = { siteUid, locality: ' Fremantle ', jobDate: '2026-11-08', summary: 'Switchboard' };
  // The place is trimmed, a postcode that wasn't given becomes an empty string, and the source
  // tells typed jobs from imported ones.
  expect(await call('proof.add', job)).toMatchObject({
    item: { locality: 'Fremantle', postcode: '', job_date: '2026-11-08', source: 'manual' },
  });
  // 30 February has the form of a date but doesn't exist, so checking the pattern alone would let
  // it through.
  for (const wrong of [
    { locality: ' ' },
    { summary: '' },
    { jobDate: '2026-02-30' },
    { jobDate: 'last May' },
  ]) {
    await expect(call('proof.add', { ...job, ...wrong })).rejects.toMatchObject({ code: 'invalid_input' });
  }
});
