import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { RESTORED_FROM_CONFIG_KEY } from '#engine/daemon/inspect-stores.ts';
import { setOwnConfig } from '#engine/storage/control/service-config.ts';
import { evidenceBlobPath } from '#engine/storage/evidence-blob-path.ts';
import { getReportExport, recordReportExport } from '#engine/storage/workspace/report-exports.ts';
import { MINUTE_MS } from '#shared/durations.ts';
import { PRIVATE_REPORT_HEADERS } from '#shared/reports/private-report.ts';
import { isoUtcNow } from '#shared/stored-time.ts';
import { memorySecrets } from '#test/support/memory-secrets.ts';
import { PAGES_PROJECT, PAGES_TOKEN, StandInPages } from '#test/world/publishing/pages.ts';
import { startSftpServer } from '#test/world/publishing/sftp-server.ts';
import { StandInStorage } from '#test/world/publishing/storage.ts';
import { addSite } from '#test/world/watching-world.ts';
import { startWorld, type World } from '#test/world/world.ts';
import { reportBranding } from '../reports/report-branding.ts';
import { publicationOf, storePublication } from './publication-records.ts';

const page = (title: string) => `<!doctype html><meta name="robots" content="noindex"><h1>${title}</h1>`;

/** Exports a report as the monthly one is. Answers its id and where its page lies. */
function exportReport({ service }: World, siteUid: string, title: string) {
  const { stores } = service.context;
  const html = page(title);
  const blobSha256 = createHash('sha256').update(html).digest('hex');
  const filePath = join(stores.layout.reportsDir, `${title}.html`);
  const evidence = evidenceBlobPath(stores.layout, blobSha256);
  for (const path of [filePath, evidence]) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, html);
  }
  const { revision: brandingRevision } = reportBranding(stores.workspace, siteUid);
  const report = {
    siteUid,
    format: 'html',
    title,
    filePath,
    blobSha256,
    metadata: { brandingRevision },
  } as const;
  return { reportId: recordReportExport(stores.workspace, report).id, filePath };
}

async function storageWorld(kind: 's3_compatible' | 'cloudflare_r2' = 's3_compatible') {
  const keyring = new Map<string, string>();
  const world = await startWorld({ dueTasks: [], secrets: memorySecrets(keyring) });
  const storage = new StandInStorage(world.internet);
  const siteUid = await addSite(world, 'harbour');
  const secret = JSON.stringify(storage.keys);
  const config = kind === 'cloudflare_r2' ? storage.r2Settings : storage.settings;
  const settings = { name: 'Storage', kind, config, siteUid };
  const { target } = await world.call('publishTargets.save', { ...settings, secret });
  return {
    call: world.call,
    internet: world.internet,
    keyring,
    world,
    storage,
    siteUid,
    settings,
    targetId: target.id,
  };
}

const read = async ({ service }: World, url: string) => {
  const { status, body } = await service.context.http.request({ url });
  return status === 200 ? body.toString() : status;
};

test.each(['s3_compatible', 'cloudflare_r2'] as const)(
  'a checked report goes to a private address on %s, and away from it again',
  async (kind) => {
    const { world, call, internet, keyring, storage, siteUid, targetId } = await storageWorld(kind);
    const { reportId } = exportReport(world, siteUid, 'May');
    const request = { reportId, targetId };
    const check = await call('reports.publish', request);
    expect(check).toMatchObject({ dryRun: true, publishedUrl: null, publication: null });
    expect(check.warnings).toEqual(['Anyone with the link can open it.']);
    expect(internet.asked).toEqual([]);

    const { publishedUrl, publication, warnings } = await call('reports.publish', {
      ...request,
      dryRun: false,
    });
    expect(publishedUrl).toMatch(/^https:\/\/reports\.pennyfern\.example\/r\/[\da-f]{32}\.html$/);
    expect(warnings).toEqual([]);
    expect(await read(world, publishedUrl!)).toBe(page('May'));
    const [stored] = storage.objects.values();
    expect(stored!.headers.get('cache-control')).toContain('no-store');
    expect(stored!.headers.get('content-type')).toBe('text/html; charset=utf-8');
    expect((await call('reports.publications', { siteUid })).publications).toEqual([publication]);
    await expect(call('reports.publish', request)).rejects.toThrow(publishedUrl!);
    await expect(call('publishTargets.delete', { id: targetId })).rejects.toThrow('1 live report link.');

    const taken = await call('reports.unpublish', { reportId });
    expect(taken.publication).toMatchObject({ state: 'unpublished', url: null });
    expect(await read(world, publishedUrl!)).toBe(404);
    expect((await call('reports.publications')).publications).toEqual([]);
    expect(await call('publishTargets.delete', { id: targetId })).toEqual({ deleted: true });
    expect(keyring.size).toBe(0);
  },
);

test('only what was exported for this site, and is unchanged since, is published', async () => {
  const { world, call, internet, siteUid, targetId } = await storageWorld();
  const other = exportReport(world, await addSite(world, 'bakery'), 'Bread');
  await expect(call('reports.publish', { reportId: other.reportId, targetId })).rejects.toThrow(
    'another site',
  );
  const edited = exportReport(world, siteUid, 'May');
  writeFileSync(edited.filePath, page('Won 100 jobs'));
  const refused = call('reports.publish', { reportId: edited.reportId, targetId, dryRun: false });
  await expect(refused).rejects.toMatchObject({ code: 'conflict', details: { reason: 'html_changed' } });

  const { reportId } = exportReport(world, siteUid, 'June');
  await call('reports.publish', { reportId, targetId });
  const branding = { enabled: true, agencyName: 'Pennyfern', accentColor: '#1A5C47' };
  await call('reports.saveBranding', { siteUid, branding });
  const late = call('reports.publish', { reportId, targetId, dryRun: false });
  await expect(late).rejects.toMatchObject({ code: 'conflict', details: { reason: 'branding_changed' } });
  expect(internet.asked).toEqual([]);
});

test('a report is taken down where it went, wherever its target has moved since', async () => {
  const { world, call, keyring, storage, siteUid, settings, targetId } = await storageWorld();
  const { reportId } = exportReport(world, siteUid, 'May');
  const { publishedUrl } = await call('reports.publish', { reportId, targetId, dryRun: false });
  const sftp = {
    host: 'files.example',
    username: 'a',
    remoteDir: '/r',
    publicBaseUrl: 'https://files.example',
  };
  const { target } = await call('publishTargets.save', { ...settings, kind: 'sftp', config: sftp });
  expect(target).toMatchObject({ id: targetId, kind: 'sftp', hasSecret: false });

  storage.answerInstead = new Response('Busy', { status: 500 });
  const tried = await call('reports.unpublish', { reportId });
  expect(tried.publication).toMatchObject({ state: 'unpublish_incomplete', url: publishedUrl });
  expect(tried.detail).toContain('HTTP 500');
  storage.answerInstead = null;
  expect((await call('reports.unpublish', { reportId })).publication.state).toBe('unpublished');
  expect(storage.objects.size).toBe(0);
  expect(keyring.size).toBe(0);
});

test('nothing stays public unknown: neither after a lost answer, nor after the end of the service', async () => {
  const { world, call, storage, siteUid, targetId } = await storageWorld();
  const { reportId } = exportReport(world, siteUid, 'May');
  const publish = () => world.call('reports.publish', { reportId, targetId, dryRun: false });
  storage.answerInstead = new Response('Busy', { status: 500 });
  await expect(publish()).rejects.toThrow('HTTP 500');
  // Whether it could be deleted is as uncertain.
  const [left] = (await call('reports.publications')).publications;
  expect(left).toMatchObject({ state: 'unpublish_incomplete', reportId });
  storage.answerInstead = null;
  await call('reports.unpublish', { reportId });

  await publish();
  const { workspace } = world.service.context.stores;
  const row = workspace.db.prepare('SELECT * FROM report_exports').get() as never;
  storePublication(workspace, reportId, { ...publicationOf(row)!, state: 'publishing' });
  await world.restart();
  const [unsure] = (await world.call('reports.publications')).publications;
  expect(unsure!.warnings[0]).toMatch(/did not finish/);
  await world.call('reports.unpublish', { reportId });
  expect(storage.objects.size).toBe(0);
});

test('what is wrong with a public address is said, and kept with the link', async () => {
  const { world, call, storage, siteUid, targetId } = await storageWorld();
  storage.isListed = true;
  const { reportId } = exportReport(world, siteUid, 'May');
  const { warnings } = await call('reports.publish', { reportId, targetId, dryRun: false });
  expect(warnings).toEqual([expect.stringContaining('lists its files')]);
  expect((await call('reports.publications')).publications[0]!.warnings).toEqual(warnings);
});

test('what a public address shows is looked at, whatever its host adds or shows in its place', async () => {
  const { world, call, internet, siteUid, targetId } = await storageWorld();
  const { reportId } = exportReport(world, siteUid, 'May');
  const show = (text: string) => internet.host('reports.pennyfern.example', () => new Response(text));
  show('<title>Pennyfern</title>');
  const { warnings } = await call('reports.publish', { reportId, targetId, dryRun: false });
  expect(warnings).toEqual([expect.stringContaining('its address shows another page')]);
  // A copy that a cache keeps on showing, with the host's own script.
  show('<title>May</title><script src="https://count.example"></script>');
  const { publication } = await call('reports.unpublish', { reportId });
  expect(publication.state).toBe('unpublish_incomplete');
});

async function pagesWorld() {
  const world = await startWorld({ dueTasks: [] });
  const pages = new StandInPages(world.internet);
  const publish = async (slug: string) => {
    const siteUid = await addSite(world, slug);
    const { target } = await world.call('publishTargets.save', {
      name: slug,
      kind: 'cloudflare_pages',
      config: PAGES_PROJECT,
      secret: JSON.stringify({ apiToken: PAGES_TOKEN }),
      siteUid,
    });
    const { reportId } = exportReport(world, siteUid, slug);
    const request = { reportId, targetId: target.id };
    const asked = world.internet.asked.length;
    const { warnings } = await world.call('reports.publish', request);
    expect(world.internet.asked).toHaveLength(asked);
    const { publishedUrl } = await world.call('reports.publish', { ...request, dryRun: false });
    return { reportId, url: publishedUrl!, warnings };
  };
  return { world, pages, publish };
}

test('on Pages, the other reports stay, and no earlier deployment shows the one that went', async () => {
  const { world, pages, publish } = await pagesWorld();
  const first = await publish('harbour');
  expect(first.url).toMatch(/^https:\/\/client-reports-4xz\.pages\.dev\/[\da-f]{32}\/$/);
  const second = await publish('bakery');
  expect(await read(world, first.url)).toBe(page('harbour'));
  expect(await read(world, second.url)).toBe(page('bakery'));
  expect(pages.deployments[0]!.headers).toBe(PRIVATE_REPORT_HEADERS);

  pages.failing.set('/deployment-1', new Response(null, { status: 500 }));
  const unfinished = await world.call('reports.unpublish', { reportId: first.reportId });
  expect(unfinished.publication.state).toBe('unpublish_incomplete');
  pages.failing.clear();
  const done = await world.call('reports.unpublish', { reportId: first.reportId });
  expect(done.publication.state).toBe('unpublished');
  expect(await read(world, first.url)).toBe(404);
  expect(await read(world, second.url)).toBe(page('bakery'));
  expect(pages.deployments).toHaveLength(1);
});

test('a report whose taking down was cut short is not put up again with another', async () => {
  const { world, pages, publish } = await pagesWorld();
  const [leaving, staying] = [await publish('harbour'), await publish('bakery')];
  const { workspace } = world.service.context.stores;
  const stored = () => publicationOf(getReportExport(workspace, leaving.reportId)!)!;
  let inBetween = stored();
  const done = () => {
    inBetween = stored();
    return Response.json({ success: true, result: null });
  };
  pages.failing.set('/deployment-1', { clone: done } as Response);
  await world.call('reports.unpublish', { reportId: leaving.reportId });
  pages.failing.clear();
  storePublication(workspace, leaving.reportId, inBetween);

  await publish('florist');
  expect(await read(world, leaving.url)).toBe(404);
  expect(await read(world, staying.url)).toBe(page('bakery'));
  const { publication } = await world.call('reports.unpublish', { reportId: leaving.reportId });
  expect(publication).toMatchObject({ state: 'unpublished', warnings: [] });
});

test('after a restore, a report that was taken down since the backup is not put up again', async () => {
  const { world, publish } = await pagesWorld();
  const [taken, staying] = [await publish('harbour'), await publish('bakery')];
  const { workspace, control } = world.service.context.stores;
  const inBackup = publicationOf(getReportExport(workspace, taken.reportId)!)!;
  await world.call('reports.unpublish', { reportId: taken.reportId });
  storePublication(workspace, taken.reportId, inBackup);
  setOwnConfig(control, RESTORED_FROM_CONFIG_KEY, JSON.stringify({ restoredAt: isoUtcNow() }));

  await world.clock.advance(MINUTE_MS);
  const added = await publish('florist');
  expect(added.warnings).toContainEqual(expect.stringContaining('restored from a backup'));
  expect((await publish('dentist')).warnings).toEqual(['Anyone with the link can open it.']);
  expect(await read(world, taken.url)).toBe(404);
  expect(await read(world, staying.url)).toBe(page('bakery'));
  const { publications } = await world.call('reports.publications');
  expect(publications.map(({ url }) => url)).toEqual(expect.arrayContaining([staying.url, added.url]));
  expect(publications).toHaveLength(3);
});

test('over SFTP a file appears whole, on a server whose key is known', async () => {
  const server = await startSftpServer();
  // The socket of an agent that has ended, as after a log-out.
  vi.stubEnv('SSH_AUTH_SOCK', join(server.folder, 'agent'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const world = await startWorld({ dueTasks: [], sshDir: server.sshDir });
  const siteUid = await addSite(world, 'harbour');
  world.internet.host('files.example', ({ url }) => {
    const name = new URL(url).pathname.slice(1);
    if (!readdirSync(server.folder).includes(name)) return new Response(null, { status: 404 });
    return new Response(readFileSync(join(server.folder, name)));
  });
  const config = {
    host: server.host,
    username: 'reports',
    remoteDir: '/',
    publicBaseUrl: 'https://files.example',
  };
  const { target } = await world.call('publishTargets.save', {
    name: 'Files',
    kind: 'sftp',
    config,
    siteUid,
  });
  const { reportId } = exportReport(world, siteUid, 'May');
  const publish = (dryRun: boolean) =>
    world.call('reports.publish', { reportId, targetId: target.id, dryRun });

  await expect(publish(true)).rejects.toMatchObject({ details: { reason: 'unknown_host' } });
  server.knowHost(false);
  await publish(true);
  await expect(publish(false)).rejects.toMatchObject({ details: { reason: 'host_key_changed' } });
  expect(server.asked).toEqual([]);
  expect((await world.call('reports.publications')).publications).toEqual([]);

  server.knowHost();
  server.forbidden.add('rename');
  await expect(publish(false)).rejects.toMatchObject({ details: { reason: 'folder' } });
  expect(readdirSync(server.folder)).toEqual([]);
  server.forbidden.clear();
  const { publishedUrl, warnings } = await publish(false);
  expect(warnings).toEqual([]);
  expect(await read(world, publishedUrl!)).toBe(page('May'));
  const name = new URL(publishedUrl!).pathname.slice(1);
  expect(server.asked.at(-1)).toBe(`rename /.${name}.part /${name}`);
  expect(readdirSync(server.folder)).toEqual([name]);
  await world.call('reports.unpublish', { reportId });
  expect(readdirSync(server.folder)).toEqual([]);
  expect(server.asked).not.toContain('exec');
});
