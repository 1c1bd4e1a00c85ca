import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createRelease, setReleaseReadiness } from '#engine/storage/workspace/releases.ts';
import { updateSiteRepo } from '#engine/storage/workspace/sites.ts';
import type { WorkOrderKind } from '#engine/storage/workspace/work-orders.ts';
import { addDays } from '#shared/calendar-day.ts';
import { DAY_MS } from '#shared/durations.ts';
import { agentIn } from '#test/support/agent-in.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { filesOf } from '#test/support/files-of.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

const PAGE = `<html><head><link rel="canonical" href="https://acme.example/menu">
<script type="application/ld+json">{"@type": "Menu"}</script></head>
<body><nav><a href="/">Home</a></nav><h1>Our menu</h1><p>${'Good food every day. '.repeat(10)}</p>
<a href="tel:0893351234">Call us</a></body></html>`;

async function siteWithWork(
  titles: string[],
  policy: 'pull-request' | 'git-push' | 'local' | 'brief-only',
  kind: WorkOrderKind = 'page_refresh',
) {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const repository = new SiteRepository({ 'menu.md': '# Menu\n', 'about.md': '# About\n' });
  const siteUid = siteIn(workspace, { slug: 'acme', url: 'https://acme.example/', publish_policy: policy });
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  const agent = agentIn(world, 'Ada');
  const ids: string[] = [];
  for (const title of titles) {
    const { workOrder } = await world.call('workOrders.create', {
      ...{ siteUid, kind, title, targetUrls: [`/${title.toLowerCase()}`] },
    });
    const { id } = workOrder;
    ids.push(id);
    const branchName = title.toLowerCase();
    repository.branch(branchName, { [`${branchName}.md`]: `# ${title} of today\n` });
    await agent.call('workOrders.submit', { id, branchName, async: false });
  }
  return { world, repository, siteUid, ids, ...(await askBridge(world)) };
}

test('the whole way: merged, shipped, live, measured', async () => {
  const { world, repository, siteUid, ids, ask } = await siteWithWork(['Menu'], 'pull-request');
  const today = new Date().toISOString().slice(0, 10);
  const [id] = ids as [string];
  const trail = async () => (await ask('site.verificationTrail', { siteUid })).orders[0]!;
  expect(await trail()).toMatchObject({
    stage: 'merge',
    reason: 'Nobody has checked that the work builds. Review and merge it.',
    submission: { build: 'not_checked', claimsPassed: true },
  });
  await expect(
    ask('workOrders.confirmDeployment', {
      siteUid,
      workOrderId: id,
      releaseId: null,
      commitSha: null,
      date: today,
    }),
  ).rejects.toMatchObject({ code: 'conflict' });

  repository.git('merge', '-q', '--no-ff', '-m', 'Merge', 'menu');
  const commitSha = repository.git('rev-parse', 'HEAD');
  const { workOrder } = await ask('workOrders.markMerged', { id, commitSha });
  expect(workOrder).toMatchObject({ status: 'merged', commit_sha: commitSha });
  await expect(ask('workOrders.markMerged', { id, commitSha })).rejects.toMatchObject({ code: 'conflict' });
  const merged = await trail();
  const releaseId = merged.release!.id;
  expect(merged).toMatchObject({
    ...{ stage: 'deployment', canConfirm: true, mergeCommit: commitSha, deployment: null },
    reason: 'The change is merged. Say on which day it reached the live site, then check its pages.',
    release: { date: today, frozen: true, freezeUntil: addDays(today, 17) },
  });
  // Nothing is measured before anybody knows when it went live.
  expect((await ask('releases.list', { siteUid })).releases).toMatchObject([{ awaitingDeployment: true }]);

  const deployment = { siteUid, workOrderId: id, commitSha, date: today };
  await expect(ask('workOrders.confirmDeployment', { ...deployment, releaseId: null })).rejects.toMatchObject(
    { details: { reason: 'outdated' } },
  );
  await expect(
    ask('workOrders.confirmDeployment', { ...deployment, releaseId, date: addDays(today, 2) }),
  ).rejects.toThrow('still to come');
  expect(await ask('workOrders.confirmDeployment', { ...deployment, releaseId })).toEqual({ releaseId });
  expect(await trail()).toMatchObject({ stage: 'live', canConfirm: false, live: [{ state: 'pending' }] });

  let page = PAGE.replace('Our menu', 'Coming soon');
  world.internet.host('acme.example', ({ url }) => Response.redirect(url.replace('//', '//www.')));
  world.internet.host('www.acme.example', ({ url }) =>
    url.endsWith('/menu')
      ? new Response(page, { headers: { 'content-type': 'text/html' } })
      : new Response('', { status: 404 }),
  );
  const look = (expectedH1?: string) =>
    ask('canary.verify', {
      ...{ siteUid, url: 'https://acme.example/menu', workOrderId: id, scheduleUrlInspection72h: true },
      ...(expectedH1 && { expectedH1 }),
    });
  const booked = await look('Our menu');
  expect(booked).toMatchObject({ passed: false, scheduledInspectionDueAt: expect.any(String) });
  expect(await trail()).toMatchObject({
    stage: 'failed',
    live: [
      { failedChecks: ['Heading differs from the expected text.'], requiredExpectations: ['expectedH1'] },
    ],
  });
  page = PAGE;
  // One that asks for less than before proves nothing.
  expect(await look()).toMatchObject({ passed: true, scheduledInspectionId: booked.scheduledInspectionId });
  expect(await trail()).toMatchObject({ stage: 'failed', status: 'merged' });
  const { inspections } = await ask('urlInspection.list', { siteUid });
  expect(inspections).toMatchObject([{ urls: ['https://www.acme.example/menu'] }]);
  await look(' our menu ');
  expect(await trail()).toMatchObject({ stage: 'measuring', status: 'verified_live' });

  const { workspace } = world.service.context.stores;
  setReleaseReadiness(workspace, releaseId, { isFinal: true, readyDate: null });
  await ask('releases.signOff', { releaseId, verdict: 'worked' });
  // More than a list of releases has room for.
  const later = { siteUid, releaseDate: today, label: 'Later', notes: 'x'.repeat(95_000) };
  for (let count = 0; count < 90; count += 1) createRelease(workspace, later);
  expect(await trail()).toMatchObject({ stage: 'signed', release: { id: releaseId } });
  expect(await ask('site.verificationTrail', { siteUid, workOrderId: 'wo_none' })).toMatchObject({
    total: 0,
  });
});

test('an old page is live where it leads, and its release is measured there too', async () => {
  const { world, siteUid, ids, ask } = await siteWithWork(['Lunch'], 'local', 'consolidation_redirect');
  const [workOrderId] = ids as [string];
  world.internet.host('acme.example', ({ url }) =>
    url.endsWith('/lunch')
      ? Response.redirect('https://acme.example/menu/', 301)
      : new Response(PAGE, { headers: { 'content-type': 'text/html' } }),
  );
  await ask('workOrders.markMerged', { id: workOrderId, commitSha: 'abcdef1' });
  const { id: releaseId } = (await ask('site.verificationTrail', { siteUid })).orders[0]!.release!;
  const deployment = { commitSha: 'abcdef1', date: '2026-12-05' };
  await ask('workOrders.confirmDeployment', { siteUid, workOrderId, releaseId, ...deployment });
  const look = (url: string) =>
    ask('canary.verify', { siteUid, workOrderId, url, scheduleUrlInspection72h: false });
  await look('/about');
  expect(await look('/lunch')).toMatchObject({ passed: true, finalUrl: 'https://acme.example/menu/' });
  expect((await ask('site.verificationTrail', { siteUid })).orders).toMatchObject([
    { status: 'verified_live' },
  ]);
  expect((await ask('releases.list', { siteUid })).releases).toMatchObject([
    { affected_prefixes: ['/lunch', '/menu'] },
  ]);
});

test('orders that were merged as one commit share a release and its day, however each was recorded', async () => {
  const { world, repository, siteUid, ids, ask } = await siteWithWork(
    ['Menu', 'About', 'Prices', 'Hours', 'Jobs'],
    'local',
  );
  const [menu, about, prices, hours, jobs] = ids as [string, string, string, string, string];
  const commitSha = repository.git('rev-parse', 'HEAD');
  await ask('workOrders.markMerged', { id: menu, commitSha: commitSha.slice(0, 7) });
  await ask('workOrders.markMerged', { id: about, commitSha });
  await world.call('workOrders.markMerged', { id: prices, commitSha });
  const entries = async () => (await ask('inbox.list', { siteUid })).items.map(({ title }) => title);
  const merged = ['Menu', 'About', 'Prices'].map((title) => `Merged, but not confirmed as live: ${title}`);
  await world.clock.sleep(89 * DAY_MS);
  expect(await entries()).toEqual(expect.arrayContaining(merged));
  const date = '2026-12-05';
  const confirmed = { siteUid, workOrderId: prices, releaseId: null, commitSha, date };
  const { releaseId: id } = await ask('workOrders.confirmDeployment', confirmed);
  // Another window may still show one of them as unconfirmed.
  await expect(
    ask('workOrders.confirmDeployment', {
      ...{ siteUid, workOrderId: about, releaseId: id, commitSha, date: '2026-12-03' },
    }),
  ).rejects.toMatchObject({ details: { reason: 'outdated' } });
  // It went live with the others, though nobody had recorded its merge by then.
  await ask('workOrders.markMerged', { id: hours, commitSha });
  await world.call('workOrders.markMerged', { id: jobs, commitSha });
  const other = { ...confirmed, workOrderId: jobs, date: '2026-12-03' };
  expect(await ask('workOrders.confirmDeployment', other)).toEqual({ releaseId: id });
  const { orders } = await ask('site.verificationTrail', { siteUid });
  expect(orders).toMatchObject(ids.map(() => ({ release: { id, date }, deployment: { date } })));
  const { releases } = await ask('releases.list', { siteUid });
  expect(releases.map(({ label }) => label)).toEqual(['Menu, About, Prices, Hours, Jobs']);
  expect(await entries()).not.toEqual(expect.arrayContaining([expect.stringContaining('Merged')]));
});

test('a merge that the owner accepted from git is one release, which a client reads as a repair', async () => {
  const titles = ['Hidden', 'Slow', 'Broken', 'Judged', 'Squashed', 'Lost', 'Bundled'];
  const { world, repository, siteUid, ids, ask } = await siteWithWork(titles, 'local', 'technical_repair');
  const merge = (...args: string[]) => {
    repository.git('merge', '-q', ...args);
    // Code hosts call it as its pull request.
    if (args[0] === '--squash') repository.git('commit', '-q', '-m', 'Squashed (#12)');
    repository.git('push', '-q');
    return repository.git('rev-parse', 'HEAD');
  };
  const proposed = async () => (await ask('releases.scanGit', { siteUid })).proposals[0]?.proposalKey;
  const accept = async (pages: string[], label?: string) => {
    const details = { releaseDate: '2026-12-05', affectedPrefixes: pages, ...(label && { label }) };
    const proposalKey = (await proposed())!;
    return (await ask('releases.acceptProposal', { proposalKey, ...details })).release.id;
  };
  const mark = async (place: number, commitSha: string) => {
    await ask('workOrders.markMerged', { id: ids[place]!, commitSha: commitSha.slice(0, 9) });
    const { releases } = await ask('releases.list', { siteUid });
    return releases
      .filter(({ commit_sha: commit }) => commit && commitSha.startsWith(commit))
      .map(({ label, affected_prefixes: pages }) => [label, ...pages]);
  };

  const hidden = merge('--no-ff', 'hidden');
  const releaseId = await accept(['/hidden', '/about']);
  expect(await mark(0, hidden)).toEqual([['Repair: Hidden', '/hidden', '/about']]);
  const slow = merge('--no-ff', 'slow');
  await accept(['/slow'], 'Faster pages');
  expect(await mark(1, slow)).toEqual([['Faster pages', '/slow']]);
  const broken = merge('--no-ff', 'broken');
  await accept([]);
  expect(await mark(2, broken)).toEqual([['Repair: Broken', '/broken'], ["Merge branch 'broken'"]]);
  const judged = merge('--no-ff', 'judged');
  await ask('releases.signOff', { releaseId: await accept(['/judged']), verdict: 'worked' });
  expect(await mark(3, judged)).toHaveLength(2);
  const squashed = merge('--squash', 'squashed');
  await accept(['/squashed']);
  expect(await mark(4, squashed)).toEqual([['Repair: Squashed', '/squashed']]);
  const lost = merge('--no-ff', 'lost');
  const proposalKey = (await proposed())!;
  expect(await mark(5, lost)).toEqual([['Repair: Lost', '/lost']]);
  await expect(ask('releases.acceptProposal', { proposalKey })).rejects.toMatchObject({ code: 'not_found' });
  expect(await proposed()).toBeUndefined();
  const bundle = { siteUid, workOrderIds: ids.slice(6), dryRun: false };
  const bundled = merge('--ff-only', (await ask('workOrders.bundlePr', bundle)).branchName);
  await accept(['/bundled']);
  expect(await mark(6, bundled)).toEqual([['Repair: Bundled', '/bundled']]);

  const date = '2026-11-30';
  const [workOrderId, commitSha] = [ids[0]!, hidden.slice(0, 9)];
  await ask('workOrders.confirmDeployment', { siteUid, workOrderId, releaseId, commitSha, date });
  const { data } = await world.call('reports.preview', { siteUid, month: '2026-11' });
  expect(data.releases).toMatchObject([{ date, label: 'Repair: Hidden' }]);
});

test('the Inbox asks when merged work went live, for as long as anybody may know', async () => {
  const { world, siteUid, ids, ask } = await siteWithWork(['Menu', 'About'], 'local');
  const [menu, about] = ids as [string, string];
  const entries = async () => {
    const { items } = await ask('inbox.list', { siteUid });
    return items.flatMap(({ key, title }) => (key.startsWith('wo:') ? title : [])).sort();
  };
  await ask('inbox.dismiss', { key: `wo:${menu}` });
  expect(await entries()).toEqual(['Ready to merge: About']);
  await ask('workOrders.markMerged', { id: menu });
  await world.call('workOrders.markMerged', { id: about, createRelease: false });
  const asked = ['About', 'Menu'].map((title) => `Merged, but not confirmed as live: ${title}`);
  expect(await entries()).toEqual(asked);
  await ask('inbox.dismiss', { key: `wo:${menu}` });
  expect(await entries()).toEqual(asked.slice(0, 1));
  await world.clock.sleep(91 * DAY_MS);
  expect(await entries()).toEqual([]);
});

test('a release holds exactly the previewed orders, on a branch that wasn’t there', async () => {
  const { repository, siteUid, ids, ask } = await siteWithWork(['Menu', 'About'], 'pull-request');
  const before = [filesOf(repository.folder), filesOf(repository.remote)];
  const bundle = (dryRun?: boolean) =>
    ask('workOrders.bundlePr', { siteUid, workOrderIds: ids, ...(dryRun !== undefined && { dryRun }) });
  const preview = await bundle();
  expect([filesOf(repository.folder), filesOf(repository.remote)]).toEqual(before);
  const branchName = `seo/release-${new Date().toISOString().slice(0, 10)}`;
  expect(preview).toMatchObject({ dryRun: true, workOrderIds: ids, branchName, prUrl: null });

  await bundle(false);
  expect(repository.git('status', '--porcelain')).toBe('');
  expect(filesOf(repository.folder)).toEqual(before[0]);
  repository.git('fetch', '-q');
  expect(repository.git('diff', '--name-only', 'main', `origin/${branchName}`)).toBe('about.md\nmenu.md');
  for (const dryRun of [true, false]) {
    await expect(bundle(dryRun)).rejects.toMatchObject({ details: { reason: 'branch_exists' } });
  }
  // A code host deletes a merged branch without telling the repositories that know it.
  execFileSync('git', ['-C', repository.remote, 'branch', '-D', branchName]);
  expect(repository.git('branch', '--remotes')).toContain(branchName);
  for (const dryRun of [true, false]) expect(await bundle(dryRun)).toMatchObject({ branchName, dryRun });
});

test('what can’t be shipped together is named, and a site without code gets briefs', async () => {
  const { world, repository, siteUid, ids, ask } = await siteWithWork(['Menu', 'About'], 'local');
  const [menu, about] = ids as [string, string];
  writeFileSync(join(repository.folder, 'menu.md'), '# Another menu\n');
  repository.git('commit', '-qam', 'Change the menu');
  const bundle = (workOrderIds: string[]) =>
    ask('workOrders.bundlePr', { siteUid, workOrderIds, dryRun: false });
  await expect(bundle([about, menu])).rejects.toThrow('“Menu” conflicts with the base branch');
  await ask('workOrders.cancel', { id: menu });
  await expect(bundle([about, menu])).rejects.toThrow('Not ready to be shipped: “Menu”');
  repository.git('branch', 'seo');
  await expect(bundle([about])).rejects.toThrow('already a branch seo.');
  repository.git('branch', '-m', 'seo', 'search');
  expect((await bundle([about])).notes).toContain('on this computer');
  expect(repository.git('ls-remote', 'origin')).not.toContain('seo/release');

  updateSiteRepo(world.service.context.stores.workspace, siteUid, { repoPath: null });
  const { publishPolicy, notes } = await bundle([about]);
  expect([publishPolicy, notes]).toEqual(['brief-only', expect.stringMatching(/^Wrote 1 brief: .*about-/)]);
  const { markdown, filePath } = await ask('workOrders.exportBrief', { id: about });
  expect(filePath).toContain(siteUid);
  expect(markdown).toMatch(/^# About\n.*## Pages\n\n- \/about\n.*# Every Work Order/s);
});
