/*
 * Checks what becomes of submitted work after its check: when the owner makes it ready again, when
 * its branch moves or disappears, and when other commits would be merged along with it. The tests
 * run a whole service against real git repositories, with Ada as the agent and `ask` as the
 * owner's way in. Most follow one path: add an order, commit on a branch, submit it, change git
 * behind the service's back, then read `workOrders.submission` or `workOrders.bundlePr` again.
 * Submitting with `async: false` matters there, as the outcome of the check is then known when the
 * call returns.
 */
import { once } from 'node:events';
import { existsSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { updateSiteRepo } from '#engine/storage/workspace/sites.ts';
import { agentIn } from '#test/support/agent-in.ts';
import { askBridge } from '#test/support/ask-bridge.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld, type World } from '#test/world/world.ts';

/**
 * Each call starts a world and a repository of its own, so the tests share no state. The two
 * committed files are what the branches of the tests then change.
 */
async function siteWithAgent() {
  const world = await startWorld({ dueTasks: [] });
  const { workspace } = world.service.context.stores;
  const repository = new SiteRepository({ 'menu.md': '# Menu\n', 'about.md': '# About\n' });
  const siteUid = siteIn(workspace, { slug: 'acme', url: 'https://acme.example/' });
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  // Takes the caller as an argument so that an order can also be made by Ada; without one, it is
  // made through the world's own call.
  const add = async ({ call }: Pick<World, 'call'> = world) => {
    const { workOrder } = await call('workOrders.create', {
      ...{ siteUid, kind: 'page_refresh', title: 'Menu', targetUrls: ['/menu'] },
    });
    return workOrder.id;
  };
  return { world, repository, siteUid, add, ada: agentIn(world, 'Ada'), ...(await askBridge(world)) };
}

// Leads one order through passing, being made ready again, failing, passing anew and at last a
// conflict with main. Each return to work needs the owner's release first, and the agent's claim
// comes after it.
test('work that has passed can be changed once the owner has made it ready again, and is checked anew', async () => {
  const { world, repository, siteUid, add, ada, ask } = await siteWithAgent();
  const id = await add();
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  const submit = () => ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  expect((await submit()).workOrder.status).toBe('pr_open');
  const entries = async () => (await world.call('inbox.list', { siteUid })).items.map(({ title }) => title);
  expect(await entries()).toContain('Ready to merge: Menu');
  // Dismissed so that finding the same entry again after the later submission proves that a new
  // check brings it back.
  await world.call('inbox.dismiss', { key: `wo:${id}` });
  const ready = { next: expect.stringContaining('once the owner has made it ready again') };
  await expect(submit()).rejects.toMatchObject(ready);
  await expect(ada.call('workOrders.claim', { id, action: 'claim' })).rejects.toMatchObject(ready);

  const prUrl = 'https://github.com/acme/site/pull/7';
  const makeReady = async () => {
    // A pull request is attached first so that the release has an address to clear; otherwise
    // `pr_url: null` would prove nothing.
    await ada.call('workOrders.attachPr', { id, prUrl });
    const { workOrder } = await ask('workOrders.releaseLease', { id });
    expect(workOrder).toMatchObject({ status: 'ready', pr_url: null });
  };
  await makeReady();
  const bundle = () => ask('workOrders.bundlePr', { siteUid, workOrderIds: [id] });
  // The branch that passed still stands, but an order that is ready again has no checked work to
  // ship.
  await expect(bundle()).rejects.toThrow('Not ready to be shipped');
  await ada.call('workOrders.claim', { id, action: 'claim' });
  repository.git('switch', '-q', 'menu');
  // The test has saved no fact about a warranty, so this claim sends the order to `needs_input`.
  // The owner can make it ready from that status too.
  repository.commit({ 'menu.md': '# Menu of today\n10-year warranty.\n' });
  expect((await submit()).workOrder.status).toBe('needs_input');
  await makeReady();
  const wording = repository.commit({ 'menu.md': '# What we cook today\n' });
  expect((await submit()).workOrder).toMatchObject({ status: 'pr_open', commit_sha: wording });
  expect(await entries()).toContain('Ready to merge: Menu');

  repository.git('switch', '-q', 'main');
  // Main and the branch have now both rewritten the heading of menu.md, so merging the checked
  // commit runs into a conflict.
  repository.commit({ 'menu.md': '# Our menu\n' });
  repository.git('push', '-q', 'origin', 'main');
  await expect(bundle()).rejects.toMatchObject({ next: expect.stringContaining('“Make ready again”') });
  await ask('workOrders.releaseLease', { id });
  await ada.call('workOrders.claim', { id, action: 'claim' });
  repository.git('switch', '-q', 'menu');
  // `-X ours` settles the conflict in favour of the branch. As the branch then contains main, the
  // release merges without a conflict, and menu.md is still the one file that differs.
  repository.git('merge', '-q', '-X', 'ours', 'main');
  expect((await submit()).submission).toMatchObject({ changedFiles: ['menu.md'], status: 'finished' });
  expect((await bundle()).notes).toContain('Merges 1 Work Order');
});

// Goes through the places where checked work can be found: the branch on "origin", the branch in
// the owner's repository, a branch of another name, and the ref of a pull request. Each step
// alters one of them and reads the answer again, so the order of the steps matters.
test('the owner is told when a branch moves after its check', async () => {
  const { repository, siteUid, add, ada, ask } = await siteWithAgent();
  const id = await add();
  const checked = repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  repository.git('push', '-q', 'origin', 'menu');
  await ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  const move = async () => (await ask('workOrders.submission', { id, withBranch: true })).branchMove;
  // The first line of the notes says how many orders are merged; what follows it are the warnings.
  const told = async () =>
    (await ask('workOrders.bundlePr', { siteUid, workOrderIds: [id] })).notes.split('\n').slice(1);
  expect([await move(), await told()]).toEqual([undefined, []]);

  const other = repository.branch('other', { 'menu.md': '$499, lifetime warranty\n' });
  const pushed = ['push', '-q', '--force', 'origin'];
  // Somebody else's computer, of which the owner's repository has not heard.
  repository.git(...pushed, `${other}:refs/heads/menu`);
  // The push has also moved the local record of origin's branch. Putting that back leaves "origin"
  // itself as the one place that shows the move.
  repository.git('update-ref', 'refs/remotes/origin/menu', checked);
  expect(await move()).toBe('moved');
  expect(await told()).toEqual([expect.stringContaining('The branch of “Menu” no longer stands')]);
  // With the branch gone from "origin", the local one still stands at the checked commit, and that
  // is enough for no move to be told.
  repository.git(...pushed, ':refs/heads/menu');
  expect(await move()).toBeUndefined();
  repository.git('branch', '-f', 'menu', other);
  expect(await move()).toBe('moved');
  repository.git('branch', '-D', 'menu');
  expect(await move()).toBe('gone');
  expect(await told()).toEqual([expect.stringContaining('The branch of “Menu” is gone')]);
  // Another branch whose tip is the checked commit counts as the same work under a new name.
  repository.git('switch', '-q', '-c', 'renamed', checked);
  expect(await move()).toBeUndefined();
  // One commit on top, and the tip is no longer what was checked, so the branch counts as gone.
  repository.commit({ 'menu.md': '$499, lifetime warranty\n' });
  expect(await move()).toBe('gone');
  repository.git('switch', '-q', '-C', 'renamed', 'main');
  // A merge is different: `--no-ff` makes a merge commit with the checked commit as a parent, and
  // later commits on top of it don't matter.
  repository.git('merge', '-q', '--no-ff', '-m', 'Merge the menu', checked);
  repository.commit({ 'about.md': '# About us\n' });
  expect(await move()).toBeUndefined();
  // Clears away the last branch that holds the checked commit, so that the pull request alone
  // decides from here on.
  repository.git('switch', '-q', 'main');
  repository.git('branch', '-D', 'renamed');

  // A code host keeps what a pull request was merged from.
  await ada.call('workOrders.attachPr', { id, prUrl: 'https://github.com/acme/site/pull/7' });
  // The 7 in the ref is the number at the end of the attached address. It first points at other
  // work, then at the checked commit, which is found although no branch holds it.
  repository.git(...pushed, `${other}:refs/pull/7/head`);
  expect(await move()).toBe('moved');
  repository.git(...pushed, `${checked}:refs/pull/7/head`);
  expect(await move()).toBeUndefined();
});

// A commit counts as coming along as long as it isn't on the base branch of "origin"; that another
// branch there holds it makes no difference.
test('commits that were no part of the check are named before they are merged, and what was checked is not', async () => {
  const { repository, siteUid, add, ada, ask } = await siteWithAgent();
  const [id, onMain] = [await add(), await add()];
  // Committed on main but not pushed there, so a branch that starts from main carries it along.
  // The notes name commits by the first seven characters of their hash.
  const below = expect.stringContaining(repository.commit({ 'about.md': '$499\n' }).slice(0, 7));
  // An agent's branch, which the owner holds back.
  repository.git('push', '-q', 'origin', 'main:held');
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  await ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  const news = async () => (await ask('workOrders.submission', { id, withBranch: true })).comesAlong;
  expect(await news()).toEqual([below]);

  await ada.call('workOrders.claim', { id: onMain, action: 'claim' });
  // This commit is the work itself, made on main after the claim, so the notes name the one below
  // it and leave this one out.
  repository.commit({ 'hours.md': '# Hours\n' });
  await ada.call('workOrders.submit', { id: onMain, branchName: 'main', async: false });
  const told = async (workOrderId: string, dryRun: boolean) => {
    const { notes } = await ask('workOrders.bundlePr', { siteUid, workOrderIds: [workOrderId], dryRun });
    repository.git('fetch', '-q');
    return notes.split('stay behind, as they are not on the pushed main:\n')[1]?.split('\n');
  };
  expect(await told(onMain, true)).toEqual([below]);
  // Whatever comes onto the base branch of this computer after the trial stays there.
  repository.commit({ 'hours.md': '24 hours\n' });
  expect(await told(onMain, false)).toEqual([below]);
  const [release] = repository.git('branch', '--remotes', '--list', 'origin/seo/*').split('\n');
  // Had the release taken main as it stands now, the file would read "24 hours". It holds the
  // commit that was checked.
  expect(repository.git('show', `${release!.trim()}:hours.md`)).toBe('# Hours');
  // Once "origin" has these commits on main, merging the work brings nothing new along.
  repository.git('push', '-q', 'origin', 'main');
  expect(await news()).toBeUndefined();
  // On another computer it is taken back, of which this one has not heard.
  repository.git('push', '-q', '--force', 'origin', 'main~3:main');
  repository.git('update-ref', 'refs/remotes/origin/main', 'main');
  expect(await news()).toEqual([below]);
});

// Not being able to ask must be told apart from a branch that is gone, so the answer is "unknown",
// and shipping warns instead of failing.
test('the owner is told that nobody can tell what became of a branch while "origin" can’t be asked', async () => {
  const { repository, siteUid, add, ada, ask } = await siteWithAgent();
  const id = await add();
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  repository.git('push', '-q', 'origin', 'menu');
  await ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  const move = async () => (await ask('workOrders.submission', { id, withBranch: true })).branchMove;
  const away = `${repository.remote}-away`;
  // Moving the folder away makes "origin" unreachable while the repository still names it as its
  // remote.
  renameSync(repository.remote, away);
  expect(await move()).toBe('unknown');
  const { notes } = await ask('workOrders.bundlePr', { siteUid, workOrderIds: [id] });
  expect(notes).toContain('Nobody can tell whether the branch of “Menu” still stands');
  expect(notes).toContain('is not there. Check what `git remote -v` shows');
  renameSync(away, repository.remote);
  expect(await move()).toBeUndefined();
  // The local branch still stands at the checked commit, yet without a remote the answer stays
  // open.
  repository.git('remote', 'remove', 'origin');
  expect(await move()).toBe('unknown');
  // Without its .git the code folder is no repository any more. Looking at the order still gives
  // an answer instead of an error.
  renameSync(join(repository.folder, '.git'), join(repository.folder, 'moved'));
  expect(await move()).toBe('unknown');
});

test('without an "origin", the base branch of this computer tells what stays behind', async () => {
  const { repository, siteUid, add, ada, ask } = await siteWithAgent();
  const id = await add();
  repository.git('remote', 'remove', 'origin');
  // The path is set to null first, so that giving the same folder again is a change.
  for (const repo_path of [null, repository.folder]) {
    await ask('sites.update', { siteUid, repo_path, publish_policy: 'local' });
  }
  // The hash of main is kept so that main can be set back to it below. The price commit is then
  // held by the menu branch but no longer by main, which makes it one that stays behind.
  const main = repository.git('rev-parse', 'main');
  const below = repository.commit({ 'about.md': '$499, lifetime warranty\n' }).slice(0, 7);
  await ada.call('workOrders.claim', { id, action: 'claim' });
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  repository.git('reset', '-q', '--hard', main);
  await expect(ada.call('workOrders.submit', { id, branchName: 'elsewhere' })).rejects.toMatchObject({
    message: 'There is no branch "elsewhere" in the site\'s repository.',
    next: 'Bring it into the code folder, then submit it again.',
  });
  await ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  const { notes } = await ask('workOrders.bundlePr', { siteUid, workOrderIds: [id] });
  // The wording is "not on main" here, where a site with an "origin" is told "not on the pushed
  // main".
  expect(notes).toContain(`stay behind, as they are not on main:\n${below} Change the site`);
});

// Shows that the service keeps a copy of submitted work. Deleting the mirrors while the service is
// stopped leaves its data as if no copy had been made, and the restart has to make one from the
// commit that the repository still holds.
test('work outlives its branch, also where an earlier version of the service took it in', async () => {
  const { world, repository, siteUid, add, ada, ask } = await siteWithAgent();
  const id = await add();
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  await ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  const mirrors = join(world.dataDir, 'mirrors');
  await world.service.stop();
  rmSync(mirrors, { recursive: true });
  repository.git('branch', '-D', 'menu');
  await world.restart();
  await expect.poll(() => readdirSync(mirrors)).toHaveLength(1);
  // Until the service has copied it, the work has to be there.
  await ask('workOrders.submission', { id, withBranch: true });
  // Without a branch, the reflog is what still protects the commit. Expiring it and pruning at
  // once removes the commit from the owner's repository, so the release below has to come from the
  // service's copy.
  repository.git('reflog', 'expire', '--expire=now', '--all');
  repository.git('gc', '-q', '--prune=now');
  await ask('sites.update', { siteUid, publish_policy: 'git-push' });
  const { branchName } = await ask('workOrders.bundlePr', { siteUid, workOrderIds: [id], dryRun: false });
  repository.git('fetch', '-q');
  expect(repository.git('show', `origin/${branchName}:menu.md`)).toBe('# Menu of today');
  // With no repository set for the site, the next start clears its mirror away.
  await ask('sites.update', { siteUid, repo_path: null });
  await world.restart();
  await expect.poll(() => readdirSync(mirrors)).toEqual([]);
});

test('a release says so where the repository of the site no longer holds the work', async () => {
  const { repository, siteUid, add, ada, ask } = await siteWithAgent();
  const id = await add();
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  await ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  // This repository has the same menu.md but a history of its own, so the submitted commit isn't
  // in it.
  const { folder } = new SiteRepository({ 'menu.md': '# Menu\n' });
  await ask('sites.update', { siteUid, repo_path: folder });
  await expect(ask('workOrders.bundlePr', { siteUid, workOrderIds: [id] })).rejects.toMatchObject({
    details: { reason: 'merge_failed' },
    next: expect.stringContaining('a repository that holds every submitted commit'),
  });
});

test('work from before the site had a repository is not said to have moved', async () => {
  const { world, repository, siteUid, add, ada, ask } = await siteWithAgent();
  // Writes straight to the store instead of calling `sites.update`, so the repository can be taken
  // away and put back around the submission.
  const setRepository = (repoPath: string | null) =>
    updateSiteRepo(world.service.context.stores.workspace, siteUid, { repoPath });
  setRepository(null);
  const id = await add();
  // Submitted with a summary and no branch, so there is no commit that a later look could compare
  // with.
  await ada.call('workOrders.submit', { id, summary: 'Wrote the menu.', async: false });
  await ada.call('workOrders.attachPr', { id, prUrl: 'https://github.com/acme/site/pull/7' });
  setRepository(repository.folder);
  const { workOrder, branchMove } = await ask('workOrders.submission', { id, withBranch: true });
  expect([workOrder.status, branchMove]).toEqual(['pr_open', undefined]);
});

// Git asks for a password when a host answers 401, and may start the program in SSH_ASKPASS to do
// so. The test puts such a host behind "origin" and a program there that leaves a file when run,
// then checks that the file doesn't exist.
test('looking at an order opens no window that asks for a password', async () => {
  const { repository, siteUid, add, ada, ask } = await siteWithAgent();
  const id = await add();
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  let requests = 0;
  const host = createServer((_request, response) => {
    requests += 1;
    response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="Code"' }).end();
  });
  await once(host.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void host.close());
  const { port } = host.address() as AddressInfo;
  repository.git('remote', 'set-url', 'origin', `http://127.0.0.1:${port}/site.git`);
  for (const repo_path of [null, repository.folder]) await ask('sites.update', { siteUid, repo_path });
  await ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  // Committed on main before the late branch is made, so that branch carries it while the menu
  // branch doesn't.
  const unpushed = repository.commit({ 'about.md': '$499, lifetime warranty\n' }).slice(0, 7);
  const late = { id: await add(), branchName: 'late', async: false };
  repository.branch('late', { 'menu.md': '# Menu of tonight\n' });
  await ada.call('workOrders.submit', late);
  const asked = join(temporaryFolder(), 'asked');
  const program = join(temporaryFolder(), 'ask');
  writeFileSync(program, `#!/bin/sh\ntouch '${asked}'\n`, { mode: 0o700 });
  // Set in the environment of this process, which the git commands started from it can inherit. It
  // is undone when the test ends, so that other tests don't see it.
  vi.stubEnv('SSH_ASKPASS', program);
  onTestFinished(() => void vi.unstubAllEnvs());
  expect((await ask('workOrders.submission', { id, withBranch: true })).branchMove).toBe('unknown');
  // Who is asked once a release is pushed can still ship one.
  const { notes } = await ask('workOrders.bundlePr', { siteUid, workOrderIds: [id] });
  // The `s` flag lets the dot match line breaks, as the two phrases stand on different lines of
  // the notes.
  expect(notes).toMatch(/^Merges 1 Work Order.*begins from main as that was fetched last/s);
  const { notes: lateNotes } = await ask('workOrders.bundlePr', { siteUid, workOrderIds: [late.id] });
  expect(lateNotes).toContain(`stay behind, as they are not on the pushed main:\n${unpushed}`);
  const { comesAlong } = await ask('workOrders.submission', { id: late.id, withBranch: true });
  expect(comesAlong).toEqual([expect.stringContaining(unpushed)]);
  // Nor does an agent's work that has to be fetched.
  const another = { id: await add(), branchName: 'elsewhere' };
  await expect(ada.call('workOrders.submit', another)).rejects.toThrow('There is no branch "elsewhere"');
  // More than one request proves that the host was really asked; without that, the missing file
  // would say nothing.
  expect([requests > 1, existsSync(asked)]).toEqual([true, false]);
});

test('work that was refused for its files can be checked once the owner allows them', async () => {
  const { world, repository, add, ada, ask } = await siteWithAgent();
  const id = await add();
  const submit = (branchName: string) => ada.call('workOrders.submit', { id, branchName, async: false });
  repository.branch('menu', { 'menu.md': '# Menu\n10-year warranty\n' });
  expect((await submit('menu')).workOrder.status).toBe('needs_input');
  await world.call('workOrders.setScope', { id, scope: ['menu.md'] });
  const headCommit = repository.branch('both', { 'menu.md': '# Menu of today\n', 'about.md': '# Us\n' });
  await expect(submit('both')).rejects.toThrow('about.md');
  // An empty scope lifts the limit, so about.md may change as well.
  await world.call('workOrders.setScope', { id, scope: [] });
  // The owner names no branch. That the submission has the head of "both" shows that the refused
  // work was remembered.
  expect((await ask('workOrders.submit', { id })).submission).toMatchObject({ headCommit });
});

test('once a fact is corrected, the same work is checked again and stays its agent’s', async () => {
  const { world, repository, siteUid, add, ada, ask } = await siteWithAgent();
  const price = (value: string) =>
    world.call('facts.upsert', { siteUid, factKey: 'price_cake', value, sourceKind: 'owner_confirmed' });
  await price('Cake from $220');
  const id = await add();
  await ada.call('workOrders.claim', { id, action: 'claim' });
  const commitSha = repository.branch('menu', { 'menu.md': '# Menu\nCake from $180\n' });
  // Read anew at each request, so changing the variable later changes the page that the second
  // check sees.
  let preview = 'Coming soon';
  world.internet.host('preview.acme.example', () => new Response(preview));
  const canaryUrl = 'https://preview.acme.example/menu';
  const work = { branchName: 'menu', summary: 'Added the cake.', canaryUrl, async: false };
  const first = await ada.call('workOrders.submit', { id, ...work });
  // Only the first two reasons are compared, as others may follow, for instance about the
  // unfinished preview.
  expect(first.submission.needsInputReasons.slice(0, 2)).toEqual([
    'The price “$180” contradicts your verified fact “price_cake”. The verified fact says “Cake from $220”.',
    'If the work is right, save this under the fact key “price_cake”: “Cake from $180”.',
  ]);
  // The agent may be mending it just then.
  repository.git('switch', '-q', 'menu');
  // Moves the branch past the submitted commit. The new check has to look at `commitSha`, not at
  // this half-written tip.
  repository.commit({ 'menu.md': '# Menu\nHalf a sen' });

  await price('Cake from $180');
  // The preview has to pass now too, so it gets a canonical address equal to its own, structured
  // data, one heading, enough text and links.
  preview = `<html><head><link rel="canonical" href="${canaryUrl}">
<script type="application/ld+json">{"@type": "Menu"}</script></head><body><nav><a href="/">Home</a></nav>
<h1>Menu</h1><p>${'Good food every day. '.repeat(10)}</p><a href="tel:0893351234">Call</a></body></html>`;
  // The owner gives just the order. Commit, branch, summary and agent are taken over from the
  // earlier submission, while the event names the owner as the one who submitted.
  const { submission } = await ask('workOrders.submit', { id });
  expect(submission).toMatchObject({ headCommit: commitSha, branchName: 'menu', tokenId: ada.id });
  // This submission was made without `async: false`, so the outcome can be read only once its job
  // is done.
  await world.call('jobs.wait', { jobId: submission.jobId! });
  const { workOrder, events, ...now } = await ask('workOrders.submission', { id });
  expect(now.submission).toMatchObject({ needsInputReasons: [], summary: 'Added the cake.' });
  expect(workOrder).toMatchObject({ status: 'pr_open', canary_result: { url: canaryUrl, passed: true } });
  expect(events.at(-1)).toMatchObject({ kind: 'submit', actor: 'owner' });
  // Would be refused if the owner's new check had taken the order away from Ada.
  await ada.call('workOrders.attachPr', { id, prUrl: 'https://github.com/acme/site/pull/1' });
});

test('an order that an agent made says so, and whether it has any limits', async () => {
  const { world, repository, siteUid, add, ada, ask } = await siteWithAgent();
  const id = await add(ada);
  const told = async () => {
    const { items } = await world.call('inbox.list', { siteUid });
    const entry = items.find(({ key }) => key === `wo:${id}`);
    return [entry?.detail, (await ask('workOrders.submission', { id })).makerNote];
  };
  // The warranty makes the check fail, which puts an entry for the order into the inbox for `told`
  // to read.
  repository.branch('menu', { 'menu.md': '10-year warranty.\n' });
  await ada.call('workOrders.submit', { id, branchName: 'menu', async: false });
  const note = 'Made by an agent. It may change any file.';
  expect(await told()).toEqual([expect.stringMatching(`^Playbook .*\\. ${note}$`), note]);
  // With a scope set, the note still names the agent as maker but no longer says that any file may
  // change.
  await ask('workOrders.setScope', { id, scope: ['menu.md'] });
  expect(await told()).toEqual([expect.stringMatching(/Made by an agent\.$/), 'Made by an agent.']);
  // The counterpart: an order made without Ada's call carries no note.
  expect((await ask('workOrders.submission', { id: await add() })).makerNote).toBeUndefined();
});
