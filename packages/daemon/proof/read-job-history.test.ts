import { expect, test } from 'vitest';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { readJobHistory } from './read-job-history.ts';

function read(...lines: string[]) {
  const workspace = workspaceStore();
  const csvText = lines.join('\n');
  return readJobHistory({ workspace }, { siteUid: siteIn(workspace), csvText, today: '2026-12-31' });
}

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
    '3/11/2026,5 High St Blackwood,Deborah Ng,<p>Mowed at 5 High</p><p>Deb helped weed</p>',
    ['Blackwood', '', '2026-11-03', 'Mowed. helped weed'],
  ],
])('columns are known by what "%s" says', (headings, row, job) => {
  const [found] = read(headings, row).jobs;
  expect([found?.locality, found?.postcode, found?.jobDate, found?.summary]).toEqual(job);
});

test('an American export has its months first', () => {
  const { jobs } = read('Job Date,City,Job', '09/03/2026,Perth,New tap', '09/24/2026,Perth,New sink');
  expect(jobs.map(({ jobDate }) => jobDate)).toEqual(['2026-09-03', '2026-09-24']);
});

test.each([
  ['Created,Due Date,Suburb,Description', '1/2/2026,2/2/2026,Perth,New tap', 'when a job was done'],
  ['Date,Description', '1/2/2026,New tap', 'where a job was done'],
  ['Date,Suburb,Driver Notes', '1/2/2026,Perth,Gate 5520', 'what was done'],
])('"%s" lacks something that the error names', (headings, row, missing) => {
  expect(() => read(headings, row)).toThrow(`No column says ${missing}: call it “`);
});

test('a job that is not completed is none', () => {
  expect(read('Date,Suburb,Job,Visit completed', '1/2/2026,Perth,New tap,No').jobs).toEqual([]);
});
