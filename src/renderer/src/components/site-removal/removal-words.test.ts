/*
 * Pins the sentences and the file name that the removal and export views show. The cases feed
 * small hand-made jobs and results to the wording functions, with weight on missing figures,
 * plurals and fallbacks.
 */
import { expect, test } from 'vitest';
import type { SitePurgePlan } from '#bridge/calls/sites-calls.ts';
import { blockedBy, exportedWords, exportFileName, removedWords } from './removal-words.ts';

/**
 * The cast lets the plan hold just the two fields that removedWords reads.
 */
const plan = { name: 'Acme', cannotReach: ['Backups keep it.'] } as SitePurgePlan;
const job = (kind: string, id: string) => ({ id, kind, state: 'queued' });

// Half past eleven at night in UTC is already the 9th in zones ahead of it, so a name built from
// local time would fail there.
test('an export is named by the day in UTC', () => {
  expect(exportFileName('acme', new Date('2026-12-08T23:30:00Z'))).toBe('acme-export-2026-12-08.zip');
});

test('jobs in the way are counted, and named by their kinds', () => {
  expect(blockedBy([job('snapshot', 'a')])).toMatch(
    /^1 job is .* \(snapshot\)\. Wait for it to finish or cancel it/,
  );
  // Two jobs of one kind count as 2 but name "crawl" once.
  expect(blockedBy([job('crawl', 'a'), job('crawl', 'b')])).toMatch(
    /^2 jobs are .* \(crawl\)\. Wait for them/,
  );
});

test.each([
  [
    { rowsRemoved: 12, spendRowsAnonymised: 2, cannotReach: [] },
    'Acme was removed: 12 records deleted. 2 paid-',
  ],
  [{ spendRowsAnonymised: 0 }, 'Acme was removed: — records deleted. Not reached: Backups keep it.'],
  [null, 'Acme was removed: — records deleted. Not reached: Backups keep it.'],
])('a removal that tells %j', (result, words) => {
  expect(removedWords(plan, { result })).toContain(words);
});

test('a figure that an export does not tell is no 0', () => {
  expect(exportedWords({ result: { outputPath: '/a.zip', rows: 0 } })).toMatch(
    /\/a\.zip \(— files, 0 table rows\)/,
  );
});
