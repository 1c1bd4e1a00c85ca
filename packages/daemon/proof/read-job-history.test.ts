/*
 * Runs small exports, written out as CSV lines, through the reader and checks the jobs that come
 * back. The tables go from the choice of columns and the order of day and month to messy files,
 * practices, missing columns and jobs that weren't done. Most rows change one heading or value and
 * leave the rest plain, so that a failure points at the rule that broke.
 */
import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { readJobHistory } from './read-job-history.ts';

/**
 * Joins the lines into one export and reads it for a site in a workspace made for this call. Today
 * is fixed at the end of 2026, and the rows' dates lie before it, so the results don't depend on
 * when the tests run.
 */
function read(...lines: string[]) {
  const workspace = workspaceStore();
  const csvText = lines.join('\n');
  return readJobHistory({ workspace }, { siteUid: siteIn(workspace), csvText, today: '2026-12-31' });
}

// Each job lists suburb, postcode, day and summary. "Service City" beats "Billing City", but
// "POCity" counts where no other place is given. "Survey completed" isn't understood as a whole,
// so its "No" doesn't drop the job.
test.each([
  [
    'Created,Svc Date,Visit Address,Service City,Billing City,Access Notes,what we did',
    '1/2/2026,"Sat 7 Feb 2026",12 Quarry Rd,Fremantle,Perth,Key in shed,Unblocked drain',
    ['Fremantle', '', '2026-02-07', 'Unblocked drain'],
  ],
  [
    '*ContactName,POCity,POPostalCode,*InvoiceDate,*DueDate,*Description',
    'Rose Hill,Darwin,810,"May 12, 2026",1/6/2026,New tap for Rose',
    ['Darwin', '0810', '2026-05-12', 'New tap'],
  ],
  [
    '"JOB #","DATECOMPLETED","LOCATION","NOTES","INTERNALNOTES"',
    '"7","20260828","12 QUARRY RD, PERTH","SERVICED 3 SPLITS","GATE 5520"',
    ['PERTH', '', '2026-08-28', 'SERVICED 3 SPLITS'],
  ],
  [
    'Visit,Where,Client,Memo/Description',
    '3/11/2026,5 High St Blackwood,Deborah Ng,<p>Mowed at 5 High</p><p>Deborah helped weed</p>',
    ['Blackwood', '', '2026-11-03', 'Mowed'],
  ],
  [
    'Job Name,Date,Suburb,Description',
    'Dryer not heating,1/2/2026,Perth,Cleaned the duct',
    ['Perth', '', '2026-02-01', 'Dryer not heating. Cleaned the duct'],
  ],
  [
    'Date,Suburb,Treatment Type,Treatment Notes',
    '1/2/2026,Perth,Dry needling,Left shoulder',
    ['Perth', '', '2026-02-01', 'Dry needling. Left shoulder'],
  ],
  // Beside a heading that is plain, one that only sounds like it says nothing.
  [
    'Agency Suburb,Suburb,Order Date,Date,Fault Description,Description,Parts Status,Status',
    'Perth,Como,1/2/2026,7/2/2026,No power,New fuse,Ordered,Paid',
    ['Como', '', '2026-02-07', 'New fuse'],
  ],
  [
    'Customer No,Address,Job Address,Expected Completion Date,Job Date,Medical Details,Services,Survey completed',
    '12,"1 High St, Albany WA","2 Bay Rd, Como WA",1/3/2026,7/2/2026,Blind,Installed 12 downlights,No',
    ['Como', '', '2026-02-07', 'Installed 12 downlights'],
  ],
  [
    'Timestamp,Date of job,City/Suburb,Job Description,Work Performed',
    '9/2/2026 17:02:11,7/2/2026,Como,Shower to be replaced,Resealed shower',
    ['Como', '', '2026-02-07', 'Resealed shower'],
  ],
  [
    'Booking created,Booking start date,Full Address,What was done?',
    '1/2/2026,7/2/2026,"2 Bay Rd, Como WA",New tap',
    ['Como', '', '2026-02-07', 'New tap'],
  ],
])('columns are known by what "%s" says', (headings, row, job) => {
  // Should no job be found, the comparison shows four undefined values instead of stopping at a
  // property of undefined.
  const [found] = read(headings, row).jobs;
  expect([found?.locality, found?.postcode, found?.jobDate, found?.summary]).toEqual(job);
});

// In the first row, 24 and 25 can't be months, so 9/3 becomes 3 September too. In the second only
// 5/13 says so: 3/11 stays 3 November, and 5/13 itself makes no job.
test.each([
  ['9/3, 9/24, 9/25', ['2026-09-03', '2026-09-24', '2026-09-25']],
  // One mistyped date turns no others round.
  ['3/11, 4/11, 5/13', ['2026-11-03', '2026-11-04']],
])('of %s, the months come first only where several say so', (dates, days) => {
  const rows = dates.split(', ').map((date) => `${date}/2026,Perth,New tap`);
  expect(read('Job Date,City,Job', ...rows).jobs.map(({ jobDate }) => jobDate)).toEqual(days);
});

// The first two lines are padded with commas to the width of the table, so the headings can't be
// told by the number of cells.
test('a report may begin with a title', () => {
  const { jobs } = read(
    'Reef Plumbing,,',
    'Sales by customer,,',
    'Date,Ship To,Memo/Description',
    '7/2/2026,"2 Bay Rd, Como WA",New tap',
  );
  expect(jobs).toMatchObject([{ jobDate: '2026-02-07', summary: 'New tap' }]);
});

// The pictures hold line breaks within their quotation marks, so one row spans thousands of lines.
// The mark before "New mixer" is never closed, and taken literally it would swallow the 500 rows
// after it.
test('neither a picture, a long text nor a missing quotation mark hides a job or keeps others waiting', () => {
  const picture = `"data:image/png;base64,${'iVBORw0KGgo/New+tap/\n'.repeat(5_000)}"`;
  const { jobs, leftOut } = read(
    'Date,Suburb,Description,Notes,Customer Signature',
    ...Array(100).fill(`1/2/2026,Perth,New tap,${picture},${picture}`),
    `2/2/2026,Perth,New sink. ${'a.'.repeat(1_000_000)},,`,
    '3/2/2026,Perth,"New mixer',
    ...Array(500).fill('4/2/2026,Perth,New washer,,'),
  );
  const summaries = new Set(jobs.map(({ summary }) => summary.split('. ', 1)[0]));
  // 100 taps, 1 sink, 1 mixer and 500 washers make 602: equal rows count as separate jobs. The set
  // then shows that each kind came through, in order.
  expect([jobs.length, ...summaries]).toEqual([602, 'New tap', 'New sink', 'New mixer', 'New washer']);
  expect(leftOut.size).toBe(0);
});

// "Service" ranks before "Type", hence "Counselling" and not "Invoice". The item "505" has no
// words, so the product's description stands in. A client beside the patient, a pet or a building
// practitioner means that it is no practice, and the notes are kept.
test.each([
  // Of a practice's visits only the kind is kept.
  ['Patient,Appointment Type,Description', 'Rose,Filling,"Filling, meth use"', 'Filling'],
  [
    'Practitioner,Client,Type,Treatment Notes',
    'Amy Lee,Rose,Initial consult,Numb fingers',
    'Initial consult',
  ],
  ['Practitioner,Client,Type,Service,Case Notes', 'Amy Lee,Rose,Invoice,Counselling,Panics', 'Counselling'],
  [
    'Patient Name,Account Owner,Item,Notes,Product Description',
    'Rose Hill,Amy,505,Numb fingers,Long consult',
    'Long consult',
  ],
  // Others' exports may sound like one.
  ['Patient,Client,Service,Notes', 'Biscuit,Rose Hill,Surgery,Two teeth out', 'Surgery. Two teeth out'],
  ['Practitioner,Pet,Owner,Description', 'Amy Lee,Biscuit,Rose,Two teeth out', 'Two teeth out'],
  ['Building Practitioner,Type,Description', 'Amy Lee,House,New beams', 'New beams'],
])('of a job under "%s" is kept what may be', (headings, row, summary) => {
  expect(read(`Date,Suburb,${headings}`, `1/2/2026,Perth,${row}`).jobs).toMatchObject([{ summary }]);
});

// "Patient" makes the first one a practice, whose notes can't stand for the kind of visit.
// "Created" and "Due Date" don't say when work was done, and a driver's notes are private.
test.each([
  ['Date,Suburb,Patient,Notes', '1/2/2026,Perth,Rose,Numb fingers', 'what was done'],
  ['Created,Due Date,Suburb,Description', '1/2/2026,2/2/2026,Perth,New tap', 'when a job was done'],
  ['Date,Description', '1/2/2026,New tap', 'where a job was done'],
  ['Date,Suburb,Driver Notes', '1/2/2026,Perth,Gate 5520', 'what was done'],
])('"%s" lacks something that the error names', (headings, row, missing) => {
  // A text given to toThrow need only be part of the message, so the heading that it proposes is
  // left open.
  expect(() => read(headings, row)).toThrow(`No column says ${missing}: call it “`);
});

test.each(['Invoice paid', 'Invoice Sent', 'Completed'])('a job whose status is "%s" was done', (status) => {
  expect(read('Date,Suburb,Job,Status', `1/2/2026,Perth,New tap,${status}`).jobs).toHaveLength(1);
});

// "Unpaid quote" and "Closed Lost" contain words that would mean a finished job by themselves. "%
// Complete" is known as "complete", since headings lose their signs.
test.each([
  ['Visit completed', 'No'],
  ['% Complete', '40%'],
  ['Status', 'Unpaid quote'],
  ['Stage', 'Closed Lost'],
])('where "%s" says "%s", no job was done', (heading, value) => {
  // An empty list, not an error: the columns suffice, and only the row is passed over.
  expect(read(`Date,Suburb,Job,${heading}`, `1/2/2026,Perth,New tap,${value}`).jobs).toEqual([]);
});
