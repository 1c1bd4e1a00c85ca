/*
 * Runs exports through the service's own calls and looks at what ends up on disk. The first test
 * plants a formula and two kinds of report, exports a seeded site, and compares the zip file with
 * the purge plan and with the other sites. The second tries output paths that must be refused and
 * checks that an existing file keeps its content.
 */
import { readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { openPromise } from 'yauzl';
import { weeklyDigestFileName } from '#engine/reports/weekly-digest-path.ts';
import { recordReportExport } from '#engine/storage/workspace/report-exports.ts';
import { parseCsv } from '#shared/csv.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { startWorld } from '#test/world/world.ts';

/**
 * Reads each entry as text, which is enough for the tables, the README and the HTML reports
 * compared here. Pictures would not survive it.
 */
async function contentOf(path: string): Promise<Map<string, string>> {
  const zip = await openPromise(path);
  const files = new Map<string, string>();
  for await (const entry of zip.eachEntry()) {
    files.set(entry.fileName, await text(await zip.openReadStreamPromise(entry)));
  }
  return files;
}

test('an export holds all of a site and nothing of others, and can be opened by anybody', async () => {
  const { call, dataDir, service } = await startWorld({ seeded: true });
  const { site } = await call('sites.get', { slug: 'tidewell-plumbing' });
  const siteUid = site.site_uid;
  // A spreadsheet would run this text as a formula. The key "+phone" below is at risk as well,
  // because a plus sign can also begin one.
  const formula = '=HYPERLINK("https://bad.example","Open")';
  await call('facts.upsert', {
    siteUid,
    factKey: '+phone',
    value: 1,
    sourceKind: 'owner_confirmed',
    sourceRef: formula,
  });
  const report = join(dataDir, 'reports/may.html');
  writeFileSync(report, '<h1>May</h1>');
  // This report is found by its record. The weekly one below gets no record and has to be found by
  // its file name.
  recordReportExport(service.context.stores.workspace, {
    siteUid,
    format: 'html',
    title: 'May',
    filePath: report,
  });
  const weekly = weeklyDigestFileName(siteUid, '2026-12-03');
  writeFileSync(join(dataDir, 'reports', weekly), '<h2>Weekly</h2>');

  const folder = temporaryFolder();
  const outputPath = join(folder, 'tidewell.zip');
  // Counted before the export, the plan's rows give a figure that doesn't come from the export's
  // own code.
  const { rows } = await call('sites.purgePlan', { siteUid });
  const { result } = await call('sites.export', { siteUid, outputPath });
  const files = await contentOf(outputPath);
  expect(result).toMatchObject({ outputPath, files: files.size, verified: true, missingEvidence: 0 });
  // The partial file is written beside the target, so a leftover would show up here.
  expect(readdirSync(folder)).toEqual(['tidewell.zip']);

  const table = (name: string) => parseCsv(files.get(`tables/${name}.csv`)!);
  for (const name of ['gsc_daily_query', 'work_orders', 'lead_receipts', 'rank_observations', 'sites']) {
    // One line is the header and doesn't count. The name stands on both sides so that a failure
    // tells which table differs.
    expect([name, table(name).length - 1]).toEqual([name, rows.find((each) => each.table === name)!.rows]);
    expect(files.get('README.txt')).toContain(`${name}.csv`);
  }
  const facts = table('verified_facts');
  // Both the key and the source must have gained the apostrophe that keeps them plain text.
  expect(facts.find(([, , key]) => key === "'+phone")).toContain(`'${formula}`);
  // The header shows that the numbers of searches and pages were replaced by their texts.
  expect(table('gsc_daily_query_page')[0]).toEqual(expect.arrayContaining(['query', 'page']));
  expect(files.get('reports/may.html')).toBe('<h1>May</h1>');
  expect(files.get(`reports/${weekly}`)).toBe('<h2>Weekly</h2>');
  const others = (await call('sites.list')).sites.filter((each) => each.site_uid !== siteUid);
  const tables = [...files].filter(([name]) => name.startsWith('tables/')).map(([, content]) => content);
  // The uid of another site in any table would mean that a query reached too far.
  for (const { site_uid } of others) expect(tables.some((content) => content.includes(site_uid))).toBe(false);
});

test('an export takes no other file’s place, and none in the data folder', async () => {
  const { call, dataDir } = await startWorld();
  const about = {
    slug: 'bakery',
    name: 'The Bakery',
    domain: 'bakery.example',
    url: 'https://bakery.example',
  };
  const siteUid = (await call('sites.create', about)).site.site_uid;
  const folder = temporaryFolder();
  const taken = join(folder, 'taken.zip');
  writeFileSync(taken, 'mine');
  // By its text this path lies outside the data folder. Only resolving the link shows where it
  // leads.
  symlinkSync(dataDir, join(folder, 'link'));
  // In order: a name in use, a path that isn't whole, a wrong ending, a folder that doesn't exist,
  // and a link into the data folder.
  for (const [outputPath, code] of [
    [taken, 'conflict'],
    ['taken.zip', 'invalid_input'],
    [join(folder, 'bakery.txt'), 'invalid_input'],
    [join(folder, 'gone/bakery.zip'), 'invalid_input'],
    [join(folder, 'link/bakery.zip'), 'invalid_input'],
  ] as const) {
    await expect(call('sites.export', { siteUid, outputPath })).rejects.toMatchObject({ code });
  }
  expect(readFileSync(taken, 'utf8')).toBe('mine');
});
