import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { siteIdHash } from '#engine/backup/site-tombstones.ts';
import { weeklyDigestFileName } from '#engine/reports/weekly-digest-path.ts';
import { TREATMENT_BY_TABLE } from '#engine/site-data/treatment-by-table.ts';
import { listPurgeTombstones } from '#engine/storage/control/purge-tombstones.ts';
import { get } from '#engine/storage/query.ts';
import type { StoreKey } from '#engine/storage/refusals.ts';
import { backupDatabase } from '#engine/storage/sqlite-file.ts';
import { recordReportExport, setReportExportPdf } from '#engine/storage/workspace/report-exports.ts';
import { markForRemoval } from '#engine/storage/workspace/site-removal.ts';
import type { SiteRow } from '#engine/storage/workspace/sites.ts';
import { jobTable } from '#test/support/job-table.ts';
import { memorySecrets } from '#test/support/memory-secrets.ts';
import { mentions } from '#test/support/mentions.ts';
import { LONGEST_MS } from '#test/support/patience.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { StandInStorage } from '#test/world/publishing/storage.ts';
import { seedWorkspace } from '#test/world/seeded/seed-workspace.ts';
import { START } from '#test/world/set-clock.ts';
import { addSite } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { saveEvidence } from '../evidence/save-evidence.ts';
import type { JobHelpers } from '../jobs/job.ts';
import { countInspections } from '../live-checks/inspection-quota.ts';
import { finishRemovals } from './finish-removals.ts';

const SLUG = 'tidewell-plumbing';

async function siteOf({ call }: World): Promise<SiteRow> {
  return (await call('sites.get', { slug: SLUG })).site;
}

/** The files in which a site can still be read about, each with what names it there. */
function leftOf({ site_uid, slug, name, domain }: SiteRow, dataDir: string): [file: string, text: string][] {
  return mentions(dataDir, [site_uid, slug, name, domain]);
}

/** How many rows each table has of all other sites. */
function rowsOfOthers({ service }: World, siteUid: string): Record<string, number> {
  const stores = Object.entries(TREATMENT_BY_TABLE) as [StoreKey, Record<string, { own?: string }>][];
  const tables = stores.flatMap(([store, treated]) =>
    Object.entries(treated)
      .filter(([, { own }]) => own === 'site_uid = :siteUid')
      .map(([table]) => ({ table, db: service.context.stores[store].db })),
  );
  const count = 'SELECT count(*) AS rows FROM';
  return Object.fromEntries(
    tables.map(({ table, db }) => [
      table,
      get<{ rows: number }>(db, `${count} ${table} WHERE site_uid <> :siteUid`, { siteUid })!.rows,
    ]),
  );
}

test('knows every table of the four databases, and no other', async () => {
  const { stores } = (await startWorld()).service.context;
  for (const store of ['control', 'dfs', 'gsc', 'workspace'] as const) {
    const tables = stores[store].db
      .prepare(`SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT GLOB 'sqlite_*'`)
      .all();
    const names = tables.map(({ name }) => name);
    expect(Object.keys(TREATMENT_BY_TABLE[store]).toSorted()).toEqual(names.toSorted());
  }
});

test('nothing in the data folder names a removed site, and the other sites keep all that is theirs', async () => {
  const world = await startWorld({ seeded: true });
  const { call, dataDir, service } = world;
  const site = await siteOf(world);
  const siteUid = site.site_uid;
  const { activeWorkspaceDbPath } = service.context.stores;
  const older = activeWorkspaceDbPath.replace(/[^/\\]+(?=[/\\]workspace\.db$)/, 'g0000');
  mkdirSync(dirname(older));
  await backupDatabase(service.context.stores.workspace.db, older);
  const log = join(dataDir, 'logs/serve.log');
  mkdirSync(join(dataDir, 'logs'));
  writeFileSync(log, `1 info Started.\n2 warning It failed.\n  at ${site.domain}\n3 info Ended.\n`);
  const profile = join(dataDir, 'crawl-browser/temporary/1-a');
  mkdirSync(profile, { recursive: true });
  writeFileSync(join(profile, 'History'), `https://${site.domain}/`);
  writeFileSync(join(dataDir, 'reports/may.html'), `<h1>${site.name}</h1> ${site.domain}`);
  mkdirSync(join(dataDir, 'worktrees/job_1/tree'), { recursive: true });
  writeFileSync(join(dataDir, 'worktrees/job_1/tree/index.html'), site.name);
  countInspections(service.context.stores.control, site.gsc_property!, 1);
  await call('reports.saveNote', { siteUid, month: '2026-11', note: site.name });
  await call('reports.export', { siteUid });
  // In the first it has a report, and in the other only a reason why not.
  for (const month of ['2026-11', '2024-01']) await call('reports.exportMonth', { month });
  const others = rowsOfOthers(world, siteUid);
  expect(leftOf(site, dataDir).length).toBeGreaterThan(8);

  const plan = await call('sites.purgePlan', { siteUid });
  expect(plan).toMatchObject({ confirmPhrase: `purge ${SLUG}`, inProgress: false, blockingJobs: [] });
  await expect(call('sites.delete', { siteUid, confirm: site.name })).rejects.toMatchObject({
    details: { field: 'confirm' },
  });
  const removal = { siteUid, confirm: plan.confirmPhrase, linksRemovedByOwner: true };
  const { job, result } = await call('sites.delete', removal);

  expect(job).toMatchObject({ state: 'succeeded', siteUid: null, siteSlug: null });
  expect(result).toMatchObject({
    siteIdHash: siteIdHash(siteUid),
    spendRowsAnonymised: plan.spendRowsToAnonymise,
    olderCopiesCleaned: 1,
    logMentionsRemoved: 1,
  });
  expect(result!.rows).toEqual(
    expect.arrayContaining(
      plan.rows.filter(({ table }) => !['agent_activity_events', 'jobs'].includes(table)),
    ),
  );
  expect(new Set(leftOf(site, dataDir).map(([file]) => file))).toEqual(new Set(['reports/may.html']));
  expect(result!.cannotReach).toContain('1 file of your own in the reports folder that names the site.');
  expect(readFileSync(log, 'utf8')).toBe('1 info Started.\n3 info Ended.\n');
  expect(rowsOfOthers(world, siteUid)).toEqual(others);
  for (const { db } of [service.context.stores.workspace, service.context.stores.gsc]) {
    expect(db.prepare('PRAGMA foreign_key_check').all()).toEqual([]);
  }
  await expect(call('sites.purgePlan', { siteUid })).rejects.toMatchObject({ code: 'not_found' });
});

test('what belongs to other sites stays, although the address of the removed one stands in all of it', async () => {
  const world = await startWorld({ dueTasks: [] });
  const { call, dataDir, service } = world;
  const agency = await addSite(world, 'agency');
  const client = await addSite(world, 'client');
  const { domain } = (await call('sites.get', { siteUid: agency })).site;
  const reports = join(dataDir, 'reports');
  const footer = `<footer>Made by ${domain}</footer>`;
  const files = [agency, client].map((siteUid) => {
    const weekly = join(reports, weeklyDigestFileName(siteUid, '2026-12-06'));
    const brief = join(reports, `briefs-${siteUid}`, 'menu-0a1b2c.md');
    mkdirSync(dirname(brief));
    for (const path of [weekly, brief]) writeFileSync(path, footer);
    const record = { siteUid, format: 'html', title: 'May', filePath: `${siteUid.slice(-6)}.html` } as const;
    const { id } = recordReportExport(service.context.stores.workspace, record);
    // As it was before the data folder was moved.
    setReportExportPdf(service.context.stores.workspace, id, `/old/${siteUid.slice(-6)}.pdf`, START);
    const monthly = ['html', 'pdf'].map((end) => join(reports, `${siteUid.slice(-6)}.${end}`));
    for (const path of monthly) writeFileSync(path, footer);
    return [weekly, brief, ...monthly];
  });
  // The owner has renamed the folder that it was written into.
  const moved = join(reports, 'Sent in May', 'client.html');
  mkdirSync(dirname(moved));
  writeFileSync(moved, `<h1>Client</h1>${footer}`);
  recordReportExport(service.context.stores.workspace, {
    ...{ siteUid: client, format: 'html', title: 'May', filePath: '2026-05/client.html' },
    blobSha256: await saveEvidence(service.context.stores.layout, readFileSync(moved)),
  });
  const order = {
    siteUid: client,
    kind: 'page_refresh' as const,
    targetUrls: ['https://client.example/'],
    title: `Link to ${domain}`,
    briefMd: footer,
    idempotencyKey: 'link-to-it',
  };
  const { workOrder } = await call('workOrders.create', order);
  const { job } = await call('reports.export', { siteUid: client });
  await call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS });

  writeFileSync(join(service.context.stores.layout.root, 'control-until-20260101T000000Z.db'), '');
  const { cannotReach, confirmPhrase } = await call('sites.purgePlan', { siteUid: agency });
  for (const told of ['where this one may be named', 'before another program replaced it']) {
    expect(cannotReach).toContainEqual(expect.stringContaining(told));
  }
  await call('sites.delete', { siteUid: agency, confirm: confirmPhrase });
  expect(files.map((paths) => paths.filter((path) => existsSync(path)))).toEqual([[], files[1]]);
  expect(existsSync(moved)).toBe(true);
  // A repeat is answered as the first time, and doesn't make a second one.
  expect((await call('workOrders.create', order)).workOrder.id).toBe(workOrder.id);
  expect((await call('jobs.get', { jobId: job.id })).job.state).toBe('succeeded');
});

test("the owner's own files among the reports stay, and what the service wrote goes wherever it lies", async () => {
  const world = await startWorld({ seeded: true, dueTasks: [] });
  const { call, dataDir, service } = world;
  const { site_uid: siteUid, domain, name } = await siteOf(world);
  const reports = join(dataDir, 'reports');
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(reports, path)), { recursive: true });
    writeFileSync(join(reports, path), text);
  };
  const exported = async (month: string) => {
    const { job } = await call('reports.export', { siteUid, month, format: 'html' });
    const { result } = (await call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS })).job;
    return (result as { htmlPath: string }).htmlPath;
  };
  // Of these no record tells, as after the database was started again empty.
  const unrecorded = [await exported('2026-11'), await exported('2026-11')];
  await call('reports.exportMonth', { month: '2026-11' });
  service.context.stores.workspace.db.exec('DELETE FROM report_exports');
  const before = 'c0ffee00-0000-7000-8000-000000000000';
  write(weeklyDigestFileName(before, '2026-12-06'), `<strong>${domain}</strong>`);
  write(`briefs-${before}/menu-0a1b2c.md`, `# Menu\n\n${name}, https://${domain}/`);
  // Of another site, whose footer names this one.
  const [other] = (await call('sites.list')).sites.filter(({ site_uid }) => site_uid !== siteUid);
  const othersWeekly = weeklyDigestFileName(before, '2026-11-29');
  write(othersWeekly, `<strong>${other!.domain}</strong> <footer>${domain}</footer>`);
  const moved = await exported('2026-10');
  mkdirSync(join(reports, 'Sent'));
  copyFileSync(join(reports, '2026-11/summary.txt'), join(reports, 'Sent/summary.txt'));
  renameSync(moved, join(reports, 'Sent/For the client.html'));
  const content = readFileSync(join(reports, 'Sent/For the client.html'), 'utf8');
  const own = {
    'invoice-2026-11.html': `Invoice for ${domain}`,
    'Sent/Edited.html': content.replace('Enquiries', 'Calls'),
    '2026-11/notes.txt': `Like ${domain}, but others`,
    'summary.txt': `All about ${domain}`,
    // Its text is packed.
    [`Letters/To ${domain}.docx`]: 'PK',
    // Named as the service names its reports, but elsewhere.
    [`Invoices/${SLUG}-2026-12.pdf`]: `Invoice for ${domain}`,
    [`Invoices/2026-12/${SLUG}.pdf`]: `Invoice for ${domain}`,
    [`2026-11/${SLUG}-2026-11.html`]: `Letter to ${domain}`,
    [`briefs-${siteUid}/quote.pdf`]: `Quote for ${domain}`,
    [`briefs-${siteUid}/my notes.md`]: `What ${domain} asked for`,
  };
  for (const [path, text] of Object.entries(own)) write(path, text);

  const { result } = await call('sites.delete', {
    siteUid,
    confirm: `purge ${SLUG}`,
    linksRemovedByOwner: true,
  });
  const left = readdirSync(reports, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(reports, join(entry.parentPath, entry.name)))
    .filter((path) => (path + readFileSync(join(reports, path), 'utf8')).includes(domain));
  expect(left.toSorted()).toEqual([...Object.keys(own), othersWeekly].toSorted());
  expect(unrecorded.filter((path) => existsSync(path))).toEqual([]);
  expect(result!.cannotReach).toContain('11 files of your own in the reports folder that name the site.');
});

test('a removal goes on after each of several kills, and counts all that it took', async () => {
  const dataDir = temporaryFolder();
  const now = new Date(START);
  await seedWorkspace(dataDir, now);
  const script = join(import.meta.dirname, '../../../test/support/remove-until-killed.ts');
  const untouched = await startWorld({ dataDir, dueTasks: [] });
  const site = await siteOf(untouched);
  const { rows } = await untouched.call('sites.purgePlan', { siteUid: site.site_uid });
  await untouched.service.stop();

  for (const [step, into] of [
    [1, 5],
    [2, 0],
    [2, 40],
    [4, 0],
    [5, 0],
    [6, 0],
    [6, 60],
  ]) {
    const args = [script, dataDir, now.toISOString(), SLUG, String(step), String(into)];
    const service = spawn(process.execPath, args, { stdio: 'inherit' });
    expect(await once(service, 'exit')).toEqual([null, 'SIGKILL']);
  }
  const world = await startWorld({ dataDir, dueTasks: [finishRemovals] });
  world.service.context.scheduler.runDue('owner');
  const [removal] = (await world.call('jobs.list', { kind: 'site_purge' })).jobs;
  const { job } = await world.call('jobs.wait', { jobId: removal!.id, timeoutMs: LONGEST_MS });
  expect(job).toMatchObject({ state: 'succeeded' });
  const total = rows.filter(({ store }) => store === 'gsc').reduce((sum, each) => sum + each.rows, 0);
  expect((job.result as { rowsRemoved: number }).rowsRemoved).toBeGreaterThanOrEqual(total);
  expect(leftOf(site, dataDir)).toEqual([]);
  expect(listPurgeTombstones(world.service.context.stores.control)).toHaveLength(1);
});

test('a site is removed only when nothing works on it, and nothing of it stays on the internet unsaid', async () => {
  let end = () => {};
  const untilEnded = () => new Promise<object>((resolve) => (end = () => resolve({})));
  const world = await startWorld({ seeded: true, jobKinds: jobTable({ crawl: untilEnded }) });
  const { call, service } = world;
  const { site_uid: siteUid } = await siteOf(world);
  const confirm = `purge ${SLUG}`;
  const { job } = service.context.jobs.start('crawl', { payload: {} as never, siteUid, actor: 'owner' });
  expect(await call('sites.purgePlan', { siteUid })).toMatchObject({
    blockingJobs: [{ id: job.id, kind: 'crawl' }],
  });
  await expect(call('sites.delete', { siteUid, confirm })).rejects.toMatchObject({
    details: { reason: 'jobs_active' },
  });
  end();
  await call('jobs.wait', { jobId: job.id });
  const publishedUrl = 'https://reports.example/a';
  recordReportExport(service.context.stores.workspace, {
    siteUid,
    format: 'html',
    title: 'May',
    publishedUrl,
  });
  await expect(call('sites.delete', { siteUid, confirm })).rejects.toMatchObject({
    details: { reason: 'published_copies' },
  });
  expect((await siteOf(world)).site_uid).toBe(siteUid);
});

test('what the service does on a site by itself keeps nobody from removing one that was added by mistake', async () => {
  const untilCancelled = (_payload: object, { signal }: JobHelpers) =>
    new Promise<object>((_resolve, reject) => signal.addEventListener('abort', reject));
  const world = await startWorld({ jobKinds: jobTable({ crawl: untilCancelled }) });
  const { call, service } = world;
  const siteUid = await addSite(world, 'bakery');
  service.context.jobs.start('crawl', { payload: {} as never, siteUid, actor: 'scheduler' });
  expect(await call('sites.purgePlan', { siteUid })).toMatchObject({ blockingJobs: [] });
  const { job } = await call('sites.delete', { siteUid, confirm: 'purge bakery' });
  expect(job.state).toBe('succeeded');
});

test('the service itself takes up a removal of which a restored backup has only the mark', async () => {
  const world = await startWorld({ dueTasks: [finishRemovals] });
  const { scheduler, stores } = world.service.context;
  const about = { slug: 'bakery', name: 'The Bakery', domain: 'bakery.example' };
  const { site } = await world.call('sites.create', { ...about, url: 'https://bakery.example' });
  markForRemoval(stores.workspace, site.site_uid, about);
  expect((await world.call('sites.list')).sites).toEqual([]);
  scheduler.runDue('owner');
  await expect.poll(() => leftOf(site, world.dataDir)).toEqual([]);
});

test('published reports are taken down before their site is removed, or the site stays', async () => {
  const keyring = new Map<string, string>();
  const world = await startWorld({ dueTasks: [], secrets: memorySecrets(keyring) });
  const { call, internet } = world;
  const storage = new StandInStorage(internet);
  const siteUid = await addSite(world, 'bakery');
  const config = storage.settings;
  const secret = JSON.stringify(storage.keys);
  const target = { name: 'Bread', kind: 's3_compatible', config, secret, siteUid } as const;
  const { id: targetId } = (await call('publishTargets.save', target)).target;
  const { job } = await call('reports.export', { siteUid, format: 'html' });
  const exported = await call('jobs.wait', { jobId: job.id, timeoutMs: LONGEST_MS });
  const { exportId: reportId } = exported.job.result as { exportId: string };
  const { publishedUrl: url } = await call('reports.publish', { reportId, targetId, dryRun: false });
  const copy = { reportId, url, target: 'Bread' };
  expect(await call('sites.purgePlan', { siteUid })).toMatchObject({
    publishedCopies: [{ ...copy, removableByApp: true }],
  });

  const removal = { siteUid, confirm: 'purge bakery' };
  storage.answerInstead = new Response(null, { status: 500 });
  const failed = await call('sites.delete', removal);
  expect(failed.job.error!.message).toMatch(/so nothing was removed\. .* \(HTTP 500\)/);
  expect(await call('sites.purgePlan', { siteUid })).toMatchObject({
    inProgress: false,
    publishedCopies: [{ ...copy, removableByApp: false }],
  });
  await expect(call('sites.delete', removal)).rejects.toThrow('can still be read on the internet');
  storage.answerInstead = null;
  const { result } = await call('sites.delete', { ...removal, linksRemovedByOwner: true });
  expect(result).toMatchObject({
    publishedCopiesRemoved: 1,
    publishedCopiesLeftToOwner: 0,
    secretsRemoved: 1,
  });
  expect([storage.objects.size, keyring.size]).toEqual([0, 0]);
  expect((await call('publishTargets.list')).targets).toEqual([]);
});
