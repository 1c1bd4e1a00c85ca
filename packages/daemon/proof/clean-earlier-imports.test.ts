/*
 * Runs the cleaning of stored imports against a real workspace store, then reads an export of the
 * same jobs to see which still count as new. The first test covers texts that were never cleaned,
 * including a run cut short; the second covers texts cleaned by other telling words.
 */
import { expect, test } from 'vitest';
import { saveDeletedRecords } from '#engine/storage/workspace/deleted-records.ts';
import { listLocalProofItems, upsertLocalProofItem } from '#engine/storage/workspace/local-proof-items.ts';
import { siteIn, workspaceStore } from '#test/support/workspace-store.ts';
import { cleanEarlierImports } from './clean-earlier-imports.ts';
import { jobDigest } from './job-digest.ts';
import { readJobHistory } from './read-job-history.ts';

/**
 * The first two rows differ only in the customer, so both had come to the same stored text. The
 * row of 2026-11-11 is the job that was deleted.
 */
const EXPORT = `Suburb,Date,Customer,Job Type,Work Carried Out,Description
Perth,2026-11-08,Wilma Flint,Taps,New mixer,"Wilma rang, tap drips. New washer"
Perth,2026-11-08,Barney Rubb,Taps,New mixer,"Barney rang, tap drips. New washer"
Perth,2026-11-09,Wilma Flint,Drains,Jetted,"Drain blocked, key under mat"
Perth,2026-11-10,Wilma Flint,Drains,Jetted,Wilma had a stroke
Perth,2026-11-11,Wilma Flint,Gas,New jets,Gas for Wilma
Perth,2026-11-06,Wilma Flint,Gas,New jets,Wilma had a fall`;
/** Done for another customer, and noted late. */
const NEW_ROW = 'Perth,2026-11-08,Fred Stone,Taps,New mixer,New washer';

/** What the import made of these rows before. */
const STORED = [
  ['2026-11-08', '[removed] rang, tap drips. New washer'],
  ['2026-11-08', '[removed] rang, tap drips. New washer'],
  ['2026-11-09', 'Drain blocked, key under mat'],
  ['2026-11-10', '[removed] had a stroke', 'drains'],
  ['2026-11-06', '[removed] had a fall'],
  ['2026-11-06', '[removed] rang'],
] as const;
const DELETED = ['2026-11-11', 'Gas for [removed]'] as const;

test('what was imported before is cleaned once, wholly, with no job lost, and comes back neither from its export nor once deleted', () => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace);
  for (const [jobDate, summary, serviceSlug] of STORED) {
    upsertLocalProofItem(workspace, {
      siteUid,
      locality: 'Perth',
      jobDate,
      summary,
      serviceSlug,
      source: 'generic_csv',
      recordedBy: 'owner',
    });
  }
  // Without the source of an import this is no imported job, so its text has to stay, whatever it
  // tells.
  upsertLocalProofItem(workspace, {
    siteUid,
    locality: 'Perth',
    jobDate: '2026-11-07',
    summary: 'For my wife',
  });
  // This one has an import's source but also a review excerpt, and is left alone too.
  upsertLocalProofItem(workspace, {
    siteUid,
    locality: 'Perth',
    jobDate: '2026-11-05',
    summary: 'For him',
    source: 'generic_csv',
    reviewExcerpt: 'Great!',
  });
  saveDeletedRecords(workspace, siteUid, [jobDigest('Perth', ...DELETED)]);
  const summaries = () => listLocalProofItems(workspace, siteUid).map(({ summary }) => summary);
  const before = summaries();

  // The trigger fails the first update to 'Job done'. Newer jobs are listed first and have been
  // changed by then, so unchanged summaries show that those changes were taken back.
  workspace.db.exec(`CREATE TEMP TRIGGER cut_short BEFORE UPDATE ON main.local_proof_items
    WHEN new.summary = 'Job done'
    BEGIN SELECT RAISE(ABORT, 'cut short'); END`);
  expect(() => cleanEarlierImports(workspace)).toThrow();
  expect(summaries()).toEqual(before);

  workspace.db.exec('DROP TRIGGER cut_short');
  // This only cleans anything if the failed run also took back its mark in the meta table.
  // Otherwise it would return at once.
  cleanEarlierImports(workspace);
  // A text with no work left in it falls back to the service, here 'drains', and without one to
  // 'Job done'. No job disappears.
  expect(summaries()).toEqual([
    'drains',
    'Drain blocked',
    'New washer',
    'New washer',
    'For my wife',
    'Job done',
    'Job done',
    'For him',
  ]);

  const again = readJobHistory(
    { workspace },
    {
      siteUid,
      csvText: `${EXPORT}
${NEW_ROW}`,
      today: '2026-12-31',
    },
  );
  // The new row's description is what two cleaned jobs now say, on the same day and in the same
  // place. It still has to come in, as it is another job.
  expect(again.jobs).toMatchObject([{ summary: 'New mixer' }]);
  // Five of the six are stored jobs; the sixth is the deleted one, known only by its digest.
  expect(again.leftOut).toEqual(new Map([['already imported', 6]]));
});

test('what was cleaned by fewer telling words is cleaned again, and known from its export, as is what lacks a newer word', () => {
  const workspace = workspaceStore();
  const siteUid = siteIn(workspace);
  // A time instead of a digest of the words, as earlier versions left it. The cleaning runs again,
  // but only touches texts in which a telling word is found.
  workspace.setMeta('proof.imports_cleaned_at', '2026-11-30T00:00:00Z');
  const jobDate = '2026-11-08';
  // Has a telling word, but is longer than an import's summary can be, so it must stay as it is.
  const noImport = `New tap, has hepatitis. ${'a'.repeat(50_000)}`;
  for (const summary of [
    'New tap, has hepatitis',
    'Hole in bed 1. patched',
    'Left shoulder',
    'gloss white',
    noImport,
  ]) {
    upsertLocalProofItem(workspace, { siteUid, locality: 'Perth', jobDate, summary, source: 'generic_csv' });
  }
  cleanEarlierImports(workspace);
  // Only the first changes. 'Hole in bed 1. patched' keeps its number because it has no telling
  // word and so is skipped.
  expect(listLocalProofItems(workspace, siteUid).map(({ summary }) => summary)).toEqual([
    'New tap',
    'Hole in bed 1. patched',
    'Left shoulder',
    'gloss white',
    noImport,
  ]);
  const csvText = `Suburb,Date,Service,Notes
Perth,2026-11-08,,"New tap, has hepatitis"
Perth,2026-11-08,Dry needling,Left shoulder
Perth,2026-11-08,,Skirtings gloss white`;
  // None may count as new: the first row matches the text just cleaned, and the last is known
  // although 'gloss white' was stored without 'Skirtings'.
  expect(readJobHistory({ workspace }, { siteUid, csvText, today: '2026-12-31' }).jobs).toEqual([]);
});
