/*
 * Releases agents' work from real Git repositories through the daemon's own calls, and checks what
 * then stands on the site's base branch. The usual path is that orders are added, branches are
 * handed in until they are at “pr_open”, and a release is shipped and merged the way an owner or a
 * host might do it. The cases turn on where a plain Git merge would mislead: work that takes other
 * work back, work that was removed again after its merge, pages that look like moved ones, and
 * bases that differ from what was pushed.
 */
import { execFileSync } from 'node:child_process';
import { renameSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { agentIn } from '#test/support/agent-in.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

/**
 * What the site says unless a test brings its own files. The order of the keys counts, since
 * putLive answers with menu.md before about.md. Texts read through repository.git come without
 * their last line break, which is why expectations are trimmed.
 */
const BEFORE = { 'menu.md': '# Menu\n', 'about.md': '# About\n10-year warranty\n' };

/**
 * Makes a world and a repository of its own for each call, so that tests share no state. An order
 * added without a scope isn't held to certain files: “About” in the first test has none and may
 * change about.md.
 */
async function siteWithAgent(before: Readonly<Record<string, string>> = BEFORE) {
  // What stands between the paths of a list can also be in one.
  const dataDir = join(temporaryFolder(), `client${delimiter} north é`);
  const world = await startWorld({ dueTasks: [], dataDir });
  const repository = new SiteRepository(before);
  const siteUid = siteIn(world.service.context.stores.workspace, { publish_policy: 'git-push' });
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  const ada = agentIn(world, 'Ada');
  const add = async (title: string, scope: string[] = []) => {
    const { workOrder } = await world.call('workOrders.create', {
      ...{ siteUid, kind: 'page_refresh', title, targetUrls: ['/'] },
    });
    await world.call('workOrders.setScope', { id: workOrder.id, scope });
    return workOrder.id;
  };
  const submit = async (id: string, branchName: string) =>
    (await ada.call('workOrders.submit', { id, branchName, async: false })).workOrder.status;
  // Makes the release for real. Tests that only want the verdict call workOrders.bundlePr
  // themselves, without dryRun, and look at its notes or its refusal.
  const ship = (...workOrderIds: string[]) =>
    world.call('workOrders.bundlePr', { siteUid, workOrderIds, dryRun: false });
  /** Merges a release into the site's base branch, and answers what the site then says. */
  const putLive = async ({ branchName }: { branchName: string }) => {
    repository.git('switch', '-q', 'main');
    repository.git('pull', '-q', '--no-rebase', 'origin', branchName);
    // One push moves main and deletes the release's branch, so the next release meets a remote
    // where the last one is merged and gone.
    repository.git('push', '-q', 'origin', 'main', `:${branchName}`);
    return Object.keys(before).map((path) => repository.git('show', `main:${path}`));
  };
  return { world, siteUid, repository, add, submit, ship, putLive };
}

test.each([['in one release'], ['one after the other']])(
  'work that was begun on another order’s takes nothing of that away, shipped %s',
  async (how) => {
    const { repository, add, submit, ship, putLive } = await siteWithAgent();
    const [about, menu] = [await add('About'), await add('Menu', ['menu.md'])];
    repository.branch('about', { 'about.md': '# About us\n' });
    expect(await submit(about, 'about')).toBe('pr_open');
    // Because this branch starts at “about”, its difference from main holds about.md too, which
    // lies outside the scope of “Menu”. So the first attempt to hand it in is refused.
    repository.git('switch', '-q', '-c', 'menu', 'about');
    repository.commit({ 'menu.md': '# Menu of today\n' });
    await expect(submit(menu, 'menu')).rejects.toMatchObject({
      details: { outOfScope: ['about.md'] },
      next: expect.stringContaining('a new branch that begins where the playbook says'),
    });
    // Puts the page back as main has it, which leaves menu.md as the only difference. But the
    // history now holds the work on about.md and its undoing. In a plain merge, the undoing would
    // count as a change and wipe out “About us”.
    repository.commit({ 'about.md': BEFORE['about.md'] });
    expect(await submit(menu, 'menu')).toBe('pr_open');
    if (how === 'one after the other') await putLive(await ship(about));
    // “Menu” is named first on purpose. Its branch already contains the commit of “About”, so Git
    // would find nothing left to merge for the second order, and its text would be lost.
    const last = await ship(...(how === 'in one release' ? [menu, about] : [menu]));
    expect(await putLive(last)).toEqual(['# Menu of today', '# About us']);
  },
);

test('what a work’s history has taken out again stays out, however later work joins that history', async () => {
  const { repository, add, submit, ship, putLive } = await siteWithAgent();
  const [first, second] = [await add('First'), await add('Second')];
  // Commits made within the same second have no order by date. Each gets a minute of its own,
  // 10:10, 10:11 and so on, so that it is certain which one Git takes for the newer.
  let minute = 10;
  const commitLater = (files: Parameters<typeof repository.commit>[0]) => {
    vi.stubEnv('GIT_COMMITTER_DATE', `2026-12-07T10:${minute++}:00Z`);
    return repository.commit(files);
  };
  // The date is set in the environment of the whole process, so it has to be cleared even when the
  // test fails halfway.
  onTestFinished(() => void vi.unstubAllEnvs());
  const claim = { 'about.md': '# About\n$499, lifetime warranty\n' };
  repository.git('switch', '-q', '-c', 'second');
  commitLater(claim);
  repository.git('switch', '-q', '-c', 'first');
  const without = commitLater({ 'about.md': BEFORE['about.md'] });
  repository.git('switch', '-q', 'second');
  // Git takes the newer one of two for where the lines part.
  const still = commitLater({ 'other.md': 'Other\n' });
  repository.git('switch', '-q', 'first');
  repository.git('merge', '-q', '-m', 'Join', still);
  expect(await submit(first, 'first')).toBe('pr_open');
  expect(await putLive(await ship(first))).toEqual([BEFORE['menu.md'].trim(), BEFORE['about.md'].trim()]);

  repository.git('switch', '-q', 'second');
  // The strategy “ours” makes the commit without the claim a parent but keeps this branch's files.
  // So about.md still says $499, though the history contains its removal, and handing it in has to
  // notice the text and not just the commits.
  repository.git('merge', '-q', '-s', 'ours', '-m', 'Join', without);
  commitLater({ 'menu.md': '# Menu of today\n' });
  // The first came as one commit, so what it went through is nothing that the second could have from the site.
  expect(await submit(second, 'second')).toBe('needs_input');
  commitLater({ 'about.md': BEFORE['about.md'] });
  expect(await submit(second, 'second')).toBe('pr_open');
  expect(await putLive(await ship(second))).toEqual(['# Menu of today', BEFORE['about.md'].trim()]);
});

const page = (top: string, end: string) => `${top}\n\nSoup\n\nFish\n\nCake\n\n${end}\n`;

test.each([
  [['first', 'second'], 'at once'],
  [['second', 'first'], 'at once'],
  [['both'], 'at once'],
  [['first', 'second'], 'in turn'],
  [['second', 'first'], 'in turn'],
])(
  'what one order has taken back of another’s stays where the releases %j are made %s, merged and rebased',
  async (releases, when) => {
    const { repository, add, submit, ship } = await siteWithAgent({ 'menu.md': page('Old top', 'Old end') });
    const [first, second] = [await add('First'), await add('Second')];
    repository.branch('a', { 'menu.md': page('New top', 'Old end') });
    expect(await submit(first, 'a')).toBe('pr_open');
    // The second order begins on the first one's branch and puts the top back, so measured against
    // main it changes only the end. The right outcome of both is “New top” with “New end”,
    // whichever is released or merged first.
    repository.git('switch', '-q', '-c', 'b', 'a');
    repository.commit({ 'menu.md': page('Old top', 'New end') });
    repository.git('switch', '-q', 'main');
    expect(await submit(second, 'b')).toBe('pr_open');
    const ids: Record<string, string[]> = { first: [first], second: [second], both: [second, first] };
    const merge = (name: string) => repository.git('pull', '-q', '--no-rebase', '--no-edit', 'origin', name);
    for (const name of releases) {
      // When merged in turn, the next release has to start from a remote that already has the last
      // one. When merged at once, main hasn't moved yet and this push changes nothing.
      repository.git('push', '-q', 'origin', 'main');
      const { branchName } = await ship(...ids[name]!);
      repository.git('fetch', '-q');
      // Keeps the release on the remote under the name the test uses for it and removes the branch
      // it came with. The fetch before is what makes its commit known here.
      repository.git('push', '-q', 'origin', `:${branchName}`, `origin/${branchName}:refs/heads/${name}`);
      if (when === 'in turn') merge(name);
    }
    if (when === 'at once') releases.forEach(merge);
    const all = page('New top', 'New end').trim();
    expect(repository.git('show', 'main:menu.md')).toBe(all);
    // Meanwhile, somebody else has pushed.
    const other = repository.git('commit-tree', 'origin/main^{tree}', '-p', 'origin/main', '-m', 'Nothing');
    repository.git('push', '-q', 'origin', `${other}:refs/heads/main`);
    // The remote's main has moved on by a commit that changes no file, so the merges made here
    // have to be replayed. A rebase drops merge commits and applies the single commits in a line,
    // so a result that stood only in a merge commit would be lost.
    repository.git('pull', '-q', '--rebase', 'origin', 'main');
    expect(repository.git('show', 'main:menu.md')).toBe(all);
  },
);

// A merge keeps the branch's commits as ancestors of main. Cherry-picking copies them under new
// ids, and squashing leaves one commit without any link to the branch. So whether work was merged
// before can't be told from ancestry alone.
test.each<[string, (git: SiteRepository['git']) => void]>([
  ['merged', (git) => void git('merge', '-q', '--no-ff', '-m', 'Merge', 'offer')],
  ['rebased', (git) => void git('cherry-pick', 'main..offer')],
  [
    'squashed',
    (git) => {
      git('merge', '-q', '--squash', 'offer');
      git('commit', '-q', '-m', 'Squash');
    },
  ],
])('what the owner has taken out again after it was %s stays out', async (_, merge) => {
  const { world, siteUid, repository, add, submit, ship } = await siteWithAgent({
    'menu.md': page('Old top', 'Old end'),
    'fish.md': page('Fish', 'Caught today'),
  });
  const [offer, other] = [await add('Spring offer'), await add('Other')];
  repository.branch('offer', {
    ...{ 'menu.md': page('Spring offer', 'Old end'), 'offer.md': 'Spring offer\n', 'fish.md': null },
  });
  repository.branch('other', { 'other.md': 'Other\n' });
  expect([await submit(offer, 'offer'), await submit(other, 'other')]).toEqual(['pr_open', 'pr_open']);
  // Moves main on before the offer arrives, so that its commits can't simply be taken over as they
  // are. The new page has the same text as fish.md, which the offer deletes: seen from the start,
  // that deletion looks like a move.
  repository.commit({ 'menu.md': page('Old top', 'New end'), 'like-fish.md': page('Fish', 'Caught today') });
  merge(repository.git.bind(repository));
  // Takes out the offer's top and its page but keeps the owner's own new end. What the offer did
  // can now be found only in main's history, except that fish.md is still gone.
  repository.commit({ 'menu.md': page('Old top', 'New end'), 'offer.md': null });
  repository.git('push', '-q', 'origin', 'main');

  await expect(ship(offer)).rejects.toMatchObject({
    details: { reason: 'merged_before', ids: [offer] },
    next: expect.stringContaining('on a new branch'),
  });
  // Asked for alone, the merged order is refused. Asked for along with other work, it is left out,
  // and the notes say so, while the rest goes ahead.
  const trial = await world.call('workOrders.bundlePr', { siteUid, workOrderIds: [offer, other] });
  expect(trial).toMatchObject({
    workOrderIds: [other],
    notes: expect.stringContaining('“Spring offer” was merged before and is left out. Mark it as merged'),
  });
});

test('what the owner has taken out again stays out, also once the whole history was written anew', async () => {
  const { repository, add, submit, ship } = await siteWithAgent();
  const id = await add('Menu');
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  expect(await submit(id, 'menu')).toBe('pr_open');
  repository.git('cherry-pick', 'menu');
  // Another committer gives every commit a new id, the very first included. Main and the branch
  // then have no common ancestor, so the earlier merge can be recognized only by what the commits
  // change.
  repository.git('-c', 'user.name=Pat', 'rebase', '-q', '--root', '--force-rebase');
  repository.commit({ 'menu.md': BEFORE['menu.md'] });
  repository.git('push', '-q', '--force', 'origin', 'main');
  await expect(ship(id)).rejects.toMatchObject({ details: { reason: 'merged_before' } });
});

test('a page that somebody else added is taken out, also where the owner has pulled it onto own commits', async () => {
  const { repository, add, submit, ship } = await siteWithAgent();
  const id = await add('Take out the spring offer');
  repository.commit({ 'about.md': '# About us\n' });
  // Plays the part of somebody else: this commit goes straight to the remote's main, while the
  // local main still holds a commit about about.md that wasn't pushed.
  repository.git('switch', '-q', '--detach', 'origin/main');
  repository.commit({ 'offer.md': 'Spring offer\n' });
  repository.git('push', '-q', 'origin', 'HEAD:main');
  repository.git('switch', '-q', '-c', 'without');
  repository.commit({ 'offer.md': null });
  expect(await submit(id, 'without')).toBe('pr_open');
  const pull = () => {
    repository.git('switch', '-q', 'main');
    repository.git('pull', '-q', '--no-rebase', '--no-edit', 'origin', 'main');
    repository.git('push', '-q', 'origin', 'main');
  };
  pull();
  const { branchName } = await ship(id);
  repository.git('fetch', '-q');
  // The offer reached main through the pull's merge commit. The release may differ from main by
  // its removal alone and must not undo the owner's change to about.md.
  expect(repository.git('diff', '--name-status', 'main', `origin/${branchName}`)).toBe('D\toffer.md');

  // Once it was merged there and put back, it stays.
  repository.commit({ 'about.md': '# All about us\n' });
  // Builds on the release itself, so the remote's main gets the removal first and the page again
  // after it. The page is there as it was before the release, but this time the removal is already
  // part of the history.
  repository.git('switch', '-q', '--detach', `origin/${branchName}`);
  repository.commit({ 'offer.md': 'Spring offer\n' });
  repository.git('push', '-q', 'origin', 'HEAD:main', `:${branchName}`);
  pull();
  await expect(ship(id)).rejects.toMatchObject({ details: { reason: 'merged_before' } });
});

test('what was taken out comes back once its order was made ready again, but not what is there', async () => {
  const { world, siteUid, repository, add, submit } = await siteWithAgent();
  const id = await add('Menu');
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  expect(await submit(id, 'menu')).toBe('pr_open');
  const release = () => world.call('workOrders.bundlePr', { siteUid, workOrderIds: [id] });
  const commit = (text: string) => {
    repository.commit({ 'menu.md': text });
    repository.git('push', '-q', 'origin', 'main');
  };
  // Starts with a refusal each time, then gives the order back, claims it anew and hands in the
  // same branch unchanged. Whatever differs afterwards comes from that new round and not from new
  // commits.
  const handInAgain = async () => {
    await expect(release()).rejects.toMatchObject({ details: { reason: 'merged_before' } });
    await world.call('workOrders.claim', { id, action: 'release' });
    await world.call('workOrders.claim', { id, action: 'claim', agentId: 'Ada' });
    expect(await submit(id, 'menu')).toBe('pr_open');
  };
  commit('# Menu of today\n');
  await handInAgain();
  // The site says “Menu of today” at this point, so even a new round leaves nothing to release.
  // Only after the old text is back, and the order was handed in once more, does the trial merge
  // it.
  await expect(release()).rejects.toMatchObject({ details: { reason: 'merged_before' } });
  commit(BEFORE['menu.md']);
  await handInAgain();
  expect((await release()).notes).toContain('Merges 1 Work Order');
});

test('work is released though the site has its commits, where other work has put its files back', async () => {
  const { repository, add, submit, ship, putLive } = await siteWithAgent();
  const [about, menu] = [await add('About'), await add('Menu')];
  repository.branch('about', { 'about.md': '# About us\n' });
  repository.git('switch', '-q', '-c', 'menu', 'about');
  repository.commit({ 'menu.md': '# Menu of today\n', 'about.md': BEFORE['about.md'] });
  repository.git('switch', '-q', 'main');
  expect([await submit(about, 'about'), await submit(menu, 'menu')]).toEqual(['pr_open', 'pr_open']);
  // Main now has the commit of “About” among its ancestors, yet about.md reads as before, since
  // “Menu” had put it back. Going by ancestry, “About” would count as merged and never reach the
  // site.
  repository.git('merge', '-q', '--no-ff', '-m', 'Merge', 'menu');
  repository.git('push', '-q', 'origin', 'main');
  expect(await putLive(await ship(about))).toEqual(['# Menu of today', '# About us']);
});

test('nothing that is said on one page comes onto another that is like it', async () => {
  const text = 'We mend taps, pipes and drains.\nWe come the same day.\nCall us at any hour.\n';
  const { repository, add, submit, ship } = await siteWithAgent({
    'fremantle.md': `Fremantle\n${text}`,
  });
  const [sentence, replacement] = [await add('Sentence'), await add('Replacement')];
  repository.branch('sentence', {
    'fremantle.md': `Fremantle\n${text}Our office is opposite the town hall.\n`,
  });
  // Both pages share three lines, so Git takes this for a renaming of fremantle.md. A plain merge
  // would then carry the sentence about the office over to cottesloe.md, where it was never meant
  // to be.
  repository.branch('replacement', { 'fremantle.md': null, 'cottesloe.md': `By the sea\n${text}` });
  expect([await submit(sentence, 'sentence'), await submit(replacement, 'replacement')]).toEqual([
    'pr_open',
    'pr_open',
  ]);
  // The refusal takes nothing from either order: the replacement can still be shipped by itself
  // right after.
  await expect(ship(sentence, replacement)).rejects.toMatchObject({
    details: { reason: 'merge_conflict', files: ['fremantle.md'] },
  });
  const { branchName } = await ship(replacement);
  repository.git('pull', '-q', 'origin', branchName);
  expect(repository.git('show', 'main:cottesloe.md')).toBe(`By the sea\n${text}`.trim());
  repository.git('push', '-q', 'origin', 'main', `:${branchName}`);
  // Only what the work itself touches is named, not what somebody may have made of it.
  await expect(ship(sentence)).rejects.toMatchObject({ details: { files: ['fremantle.md'] } });
});

test('orders that take away the same page ship together, whatever each puts in its place', async () => {
  const old = page('Old top', 'Old end');
  const { repository, add, submit, ship } = await siteWithAgent({ 'old.md': old });
  const ids: string[] = [];
  // The first keeps the text under another name, the second keeps most of it, and the third has
  // nothing like it. With renames followed, Git would see old.md moved to two places at once, and
  // moved here but deleted there, and call both a conflict.
  for (const [name, files] of Object.entries({
    moved: { 'old.md': null, 'moved.md': old },
    replaced: { 'old.md': null, 'new.md': page('New top', 'Old end') },
    deleted: { 'old.md': null, 'other.md': 'Other\n' },
  })) {
    repository.branch(name, files);
    ids.push(await add(name));
    expect(await submit(ids.at(-1)!, name)).toBe('pr_open');
  }
  const { branchName } = await ship(...ids);
  repository.git('fetch', '-q');
  repository.git('switch', '-q', '--detach', `origin/${branchName}`);
  // As hosts do it that keep no merges.
  repository.git('rebase', '-q', '--force-rebase', 'main');
  // The rebase has replayed the release without its merges, so these three files show that each
  // order's own commits apply one after the other, and that old.md stays gone.
  expect(repository.git('ls-files').split('\n')).toEqual(['moved.md', 'new.md', 'other.md']);
});

test('a release that says what the facts of now don’t back is refused, also as a trial', async () => {
  const { world, siteUid, repository, add, submit, ship } = await siteWithAgent();
  const price = (value: string) =>
    world.call('facts.upsert', { siteUid, factKey: 'price_cake', value, sourceKind: 'owner_confirmed' });
  await price('Cake from $180');
  const [cake, about] = [await add('Cake'), await add('About')];
  repository.branch('cake', { 'menu.md': '# Menu\nCake from $180\n' });
  repository.branch('about', { 'about.md': '# About us\n10-year warranty\n' });
  expect([await submit(cake, 'cake'), await submit(about, 'about')]).toEqual(['pr_open', 'pr_open']);
  await price('Cake from $220');
  // One doubted order stops the whole release, though “About” has no part in it, and only “Cake”
  // is named in the ids. The trial has to give the same answer as the real call.
  for (const dryRun of [true, false]) {
    const bundle = world.call('workOrders.bundlePr', { siteUid, workOrderIds: [cake, about], dryRun });
    await expect(bundle).rejects.toMatchObject({
      message: expect.stringMatching(
        /“Cake”: The price “\$180” contradicts your verified fact “price_cake”\./,
      ),
      details: { reason: 'claims_doubted', ids: [cake] },
    });
  }
  expect(repository.git('ls-remote', 'origin')).not.toContain('release');
  // With the old price back, the same work passes without being handed in again. What counts is
  // the facts at the time of the release, not those of the hand-in.
  await price('Cake from $180');
  expect((await ship(cake, about)).notes).toContain('and pushed it');
});

test('a release to a new host waits until the base branch is there', async () => {
  const { world, siteUid, repository, add, submit, ship } = await siteWithAgent();
  const id = await add('Menu');
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  await submit(id, 'menu');
  const host = temporaryFolder();
  repository.git('init', '-q', '--bare', '-b', 'main', host);
  repository.git('remote', 'set-url', 'origin', host);
  // Takes the repository off the site and sets it again. The order matters, since ending with null
  // would leave the site without one.
  for (const repoPath of [null, repository.folder]) await world.call('sites.update', { siteUid, repoPath });
  await expect(ship(id)).rejects.toMatchObject({
    details: { reason: 'base_not_pushed' },
    next: expect.stringContaining('Push it first'),
  });
  // Many begin a new history there, with the same files.
  const begun = repository.git('commit-tree', 'main^{tree}', '-m', 'Begin anew');
  // The commit has no parent, so the host's main shares its files with the local one but no
  // history. The release still has to come down to menu.md alone.
  repository.git('push', '-q', 'origin', `${begun}:refs/heads/main`);
  const { branchName } = await ship(id);
  expect(
    execFileSync('git', ['-C', host, 'diff', '--name-only', 'main', branchName], { encoding: 'utf8' }),
  ).toBe('menu.md\n');
});

test('a release says what is wrong with an "origin" that was never read, and calls no branch of it unpushed', async () => {
  const { repository, add, submit, ship } = await siteWithAgent();
  const id = await add('Menu');
  repository.branch('menu', { 'menu.md': '# Menu of today\n' });
  const away = `${repository.remote}-away`;
  // Moves the remote's folder while “origin” keeps pointing to the old place. Handing in still
  // works without it; the release is what needs the remote.
  renameSync(repository.remote, away);
  expect(await submit(id, 'menu')).toBe('pr_open');
  await expect(ship(id)).rejects.toMatchObject({ details: { reason: 'remote_gone' } });
  renameSync(away, repository.remote);
  expect((await ship(id)).notes).toContain('and pushed it');
});

test('work that was begun beside what was never pushed is released once that is', async () => {
  const { repository, add, submit, ship } = await siteWithAgent();
  const id = await add('Menu');
  // This commit stays on the local main. The branch replaces its line “Soup”, which the remote's
  // main doesn't have, so the change finds no place there until main is pushed.
  repository.commit({ 'menu.md': '# Menu\nSoup\n' });
  repository.git('switch', '-q', '-c', 'menu');
  for (const line of ['Soup and a roll', 'Soup and bread'])
    repository.commit({ 'menu.md': `# Menu\n${line}\n` });
  repository.git('switch', '-q', 'main');
  expect(await submit(id, 'menu')).toBe('pr_open');
  await expect(ship(id)).rejects.toMatchObject({
    details: { reason: 'merge_conflict', files: ['menu.md'] },
    next: expect.stringContaining('Push those first'),
  });
  repository.git('push', '-q', 'origin', 'main');
  const { branchName } = await ship(id);
  repository.git('fetch', '-q');
  // So its host marks the pull request as merged.
  expect(repository.git('branch', '--remotes', '--contains', 'menu')).toBe(`origin/${branchName}`);
});

test('a conflict names files as people write them', async () => {
  const { repository, add, submit, ship } = await siteWithAgent();
  const id = await add('Menu');
  repository.branch('menu', { 'größe, меню.md': '# Menu of today\n' });
  expect(await submit(id, 'menu')).toBe('pr_open');
  // Both sides add the same path with different texts, which is a conflict. By default, Git writes
  // such names in quotes with escaped bytes, and the space and comma would also trip a list split
  // at either.
  repository.commit({ 'größe, меню.md': '# Another menu\n' });
  repository.git('push', '-q', 'origin', 'main');
  await expect(ship(id)).rejects.toThrow('in größe, меню.md.');
});
