/*
 * Runs exports through the daemon's calls and then looks at what is on the disk, in the list of
 * exports and in the job's result. Single reports come first, then whole months. The later tests
 * break an export off by changed branding, a cancelled job, a failed write or a killed process,
 * and check that no folder or page is left behind. The made-up sites have figures up to 4 December
 * 2026, so the default month is November.
 */
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { getSite } from '#engine/storage/workspace/sites.ts';
import { serve } from '#test/support/drumel.ts';
import { jobTable } from '#test/support/job-table.ts';
import { LONGEST_MS } from '#test/support/patience.ts';
import { processorTime } from '#test/support/processor-time.ts';
import { searchedSite } from '#test/support/searched-site.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { recordReports, writeReport } from './written-reports.ts';

/**
 * Sixty days up to 4 December begin on 6 October, so November is covered in full.
 */
const YEAR = { last: '2026-12-04', count: 60, day: () => ({ clicks: 3 }) };
const AGENCY = { enabled: true, agencyName: 'Salt & Sea' };

test('an export is a private file of its own, recorded with its digest', async () => {
  const { call, service, dataDir } = await startWorld();
  const { stores } = service.context;
  const siteUid = searchedSite(stores, 'north', YEAR, {
    name: 'North <Plumbing>',
    time_zone: 'Australia/Sydney',
  });
  const other = siteIn(stores.workspace);
  await call('reports.saveBranding', { siteUid: null, branding: AGENCY });

  const { result } = await call('reports.export', { siteUid });
  // The page of the first export has the plain name, so this one gets '-2', and its PDF follows
  // the name of its page.
  const again = await call('reports.export', { siteUid, format: 'both' });
  const week = await call('reports.export', { siteUid, rangeDays: 7 });
  expect(again.result).toMatchObject({ pdfPath: join(dataDir, 'reports', 'north-2026-11-2.pdf') });
  // Latin-1 turns each byte into one character, so the binary rest of the file can't upset the
  // match.
  expect(readFileSync(again.result!.pdfPath!, 'latin1')).toMatch(/^%PDF-/);
  const { exports } = await call('reports.list', { siteUid });
  // The newest export comes first, and a period of days is named by its first and last day.
  expect(exports.map(({ html_path }) => basename(html_path))).toEqual([
    'north-2026-12-02-to-2026-12-08.html',
    'north-2026-11-2.html',
    'north-2026-11.html',
  ]);
  expect(exports[0]).toMatchObject({ id: week.result!.exportId, month: null, range_days: 7 });
  expect(exports[1]).toMatchObject({ pdf_path: again.result!.pdfPath });
  const [, , first] = exports;
  // The title is stored as plain text, with the angle brackets that the page itself must escape.
  // November counts as 30 days.
  expect(first).toMatchObject({
    id: result!.exportId,
    site_uid: siteUid,
    title: 'North <Plumbing>, November 2026',
    month: '2026-11',
    range_days: 30,
    html_path: join(dataDir, 'reports', 'north-2026-11.html'),
    pdf_path: null,
  });
  // Read as bytes, because the digest is taken over the file as it lies on the disk.
  const html = readFileSync(first!.html_path);
  expect(first!.html_sha256).toBe(createHash('sha256').update(html).digest('hex'));
  expect(html.toString()).toContain('North &lt;Plumbing&gt;');
  expect(html.toString()).toContain('Salt &amp; Sea');
  // Windows doesn't keep these permission bits. The mask drops the bits that tell the type of
  // file.
  if (process.platform !== 'win32') expect(statSync(first!.html_path).mode & 0o777).toBe(0o600);

  const pdfPath = join(dataDir, 'reports', 'north-2026-11.pdf');
  const record = (of: string) => call('reports.recordPdf', { siteUid: of, exportId: first!.id, pdfPath });
  // The export exists but belongs to the first site, so under another site's id it must be as if
  // it weren't there.
  await expect(record(other)).rejects.toMatchObject({ code: 'not_found' });
  await record(siteUid);
  expect((await call('reports.list', { siteUid })).exports[2]).toMatchObject({ pdf_path: pdfPath });
});

test('an export waits for no crawl of its site', async () => {
  const crawl = Promise.withResolvers<object>();
  // This crawl ends when the test resolves its promise, so it is sure to be running during the
  // export.
  const { call, service } = await startWorld({ jobKinds: jobTable({ crawl: () => crawl.promise }) });
  const { stores, jobs } = service.context;
  const siteUid = searchedSite(stores, 'north', YEAR);
  const { job } = jobs.start('crawl', { payload: {} as never, siteUid, actor: 'owner' });
  expect((await call('reports.export', { siteUid })).job.state).toBe('succeeded');
  expect((await call('jobs.get', { jobId: job.id })).job.state).toBe('running');
  // Lets the crawl end, so that no job is left hanging when the world closes.
  crawl.resolve({});
});

test('nothing is exported with an identity that is damaged, or was changed meanwhile', async () => {
  const { call, service } = await startWorld();
  const { context } = service;
  const { workspace, layout } = context.stores;
  const siteUid = searchedSite(context.stores, 'north', YEAR);
  const site = getSite(workspace, siteUid)!;
  const data = await context.storeWork.read('clientReport', { siteUid });
  // Writing and recording are called one by one here, so that the branding can change between
  // them.
  const written = await writeReport(context, site, data, layout.reportsDir, 'north.html');
  await call('reports.saveBranding', { siteUid: null, branding: AGENCY });
  expect(() => recordReports(context, [written])).toThrow(/branding was changed/);

  // A lone brace is not valid JSON, so the stored branding can't be read.
  workspace.setMeta('reports.branding', '{');
  await expect(call('reports.export', { siteUid })).rejects.toMatchObject({
    code: 'conflict',
    details: { reason: 'branding_needs_repair' },
  });
  // A preview still works with damaged branding; an export is refused.
  expect((await call('reports.preview', { siteUid })).html).toContain('north');
  expect(await call('reports.list')).toEqual({ exports: [] });
  // This covers the page written by hand above as well: it must be gone once recording it was
  // refused.
  expect(readdirSync(layout.reportsDir)).toEqual([]);
});

test('a month is exported for every client into a folder of its own, and says who was left out', async () => {
  const { call, service, dataDir } = await startWorld();
  const { stores } = service.context;
  const north = searchedSite(stores, 'north', YEAR);
  const south = searchedSite(stores, 'south', YEAR);
  // This client has neither searches nor tracked enquiries. The prospect below is not a client,
  // and is missing from both lists when no sites are chosen.
  const empty = siteIn(stores.workspace, { slug: 'empty', name: 'Empty' });
  const prospect = siteIn(stores.workspace, { slug: 'maybe', client_group: 'prospect' });
  const damaged = searchedSite(stores, 'damaged', YEAR);
  // Damages the enquiry settings of one client, which must cost that client's report and not the
  // whole month.
  stores.workspace.setMeta(`site.enquiries.${damaged}`, '{');

  const month = '2026-11';
  const withKey = () => call('reports.exportMonth', { month, idempotencyKey: 'key' });
  // Two requests for the same month at once must share one job, though just one of them has a key.
  // The key then finds the same result again after the job has ended.
  const [every, joined] = await Promise.all([call('reports.exportMonth', { month }), withKey()]);
  for (const same of [joined, await withKey()]) {
    expect(same).toMatchObject({ deduplicated: true, result: every.result });
  }
  expect(every.result).toMatchObject({
    periodLabel: 'November 2026',
    folder: join(dataDir, 'reports', month),
    earlierFolders: [],
    exported: [{ siteUid: north }, { siteUid: south }],
    skipped: [
      { siteUid: empty, reason: 'tracking_not_set_up', siteName: 'Empty' },
      { siteUid: damaged, reason: 'no_data', detail: expect.stringContaining('is damaged') },
    ],
  });
  // The job's own result has numbers where the full answer has lists.
  expect(every.job.result).toMatchObject({ exported: 2, skipped: 2, skippedSites: every.result!.skipped });
  const { folder, summaryPath } = every.result!;
  expect(readdirSync(folder).sort()).toEqual(['north.html', 'south.html', 'summary.txt']);
  expect(readFileSync(summaryPath, 'utf8')).toContain('north.html');

  // 'south' is named twice but exported once. Whoever is asked for by name and can't be exported
  // is told of, even the prospect.
  const chosen = await call('reports.exportMonth', { month, sites: [south, prospect, 'gone', south] });
  expect(chosen.result).toMatchObject({
    folder: `${folder}-2`,
    earlierFolders: [folder],
    exported: [{ siteUid: south }],
    skipped: [{ reason: 'not_a_client' }, { reason: 'not_found', slug: 'gone', siteName: null }],
  });
  // One export from the month for all and one from the chosen sites.
  expect((await call('reports.list', { siteUid: south })).exports).toHaveLength(2);
  // The call itself goes through, and the refusal shows as the error of a failed job.
  const ahead = await call('reports.exportMonth', { month: '2027-01' });
  expect(ahead.job).toMatchObject({ state: 'failed', error: { message: "This month hasn't begun yet." } });
});

test('sixty clients keep nobody waiting, and a month that is cancelled or finds no room leaves nothing', async () => {
  const { call, service } = await startWorld();
  const { stores } = service.context;
  for (let number = 0; number < 60; number += 1) searchedSite(stores, `site-${number}`, YEAR);
  const { reportsDir } = stores.layout;
  // With `async` the call returns while the job still runs, which leaves time to cancel or poll
  // it.
  const start = () => call('reports.exportMonth', { month: '2026-11', async: true });
  const ended = async ({ job: { id: jobId } }: Awaited<ReturnType<typeof start>>) =>
    (await call('jobs.wait', { jobId, timeoutMs: LONGEST_MS })).job;

  const cancelled = await start();
  await call('jobs.cancel', { jobId: cancelled.job.id });
  expect(await ended(cancelled)).toMatchObject({ state: 'cancelled' });
  expect(readdirSync(reportsDir)).toEqual([]);

  // A file where the evidence goes stands for a disk that is full.
  renameSync(stores.layout.evidenceBlobsDir, `${stores.layout.evidenceBlobsDir}-kept`);
  writeFileSync(stores.layout.evidenceBlobsDir, '');
  expect(await ended(await start())).toMatchObject({ state: 'failed' });
  expect(readdirSync(reportsDir)).toEqual([]);
  // The file has to go before the next run, which is meant to succeed.
  rmSync(stores.layout.evidenceBlobsDir);

  const running = await start();
  const waits: number[] = [];
  let { job } = running;
  // Polls until the job has ended and keeps the processor time of each poll. The longest is
  // checked, since an average would hide a single long block.
  while (!job.terminal) {
    waits.push(
      await processorTime(async () => {
        ({ job } = await call('jobs.get', { jobId: job.id }));
      }),
    );
  }
  expect(job).toMatchObject({ state: 'succeeded', result: { exported: 60, skipped: 0 } });
  expect(Math.max(...waits)).toBeLessThan(500);
  expect(existsSync((job.result as { summaryPath: string }).summaryPath)).toBe(true);
});

test('a service that is killed while it exports a month leaves nothing of it', async () => {
  const world = await startWorld();
  const { stores } = world.service.context;
  for (let number = 0; number < 60; number += 1) searchedSite(stores, `site-${number}`, YEAR);
  // The process started below serves the same data folder, so the first service has to let go of
  // it.
  await world.service.stop();
  const outputDir = temporaryFolder();
  const { client, child, finished } = await serve(world.dataDir);
  await client.call('reports.exportMonth', { month: '2026-11', outputDir, async: true });
  // Looks every millisecond, so that the kill comes soon after the folder appears and before it
  // gets its final name.
  await vi.waitFor(() => expect(readdirSync(outputDir)).toHaveLength(1), { timeout: 60_000, interval: 1 });
  // SIGKILL ends the process at once, so neither the catch nor the finally of `exportMonth` can
  // run.
  child.kill('SIGKILL');
  await finished;
  // Makes sure that the kill did come midway, or the last check would prove nothing.
  expect(readdirSync(outputDir)).toEqual([expect.stringMatching(/\.partial$/)]);
  // The next start clears the leftover, even in a folder outside the service's own.
  await world.restart();
  expect(readdirSync(outputDir)).toEqual([]);
});
