/*
 * Takes orders from their creation to the end of their check, with real git repositories in a
 * started world. `orderedWork` prepares a site and a claimed order, and its `submit` waits for the
 * check to end. Sound work brings the order to `pr_open`, doubtful work leaves it in `needs_input`
 * with reasons, and work that can't be taken makes the call itself reject. After the last two the
 * agent still holds the order, so a test can hand in one branch after another. Many tests turn on
 * the difference between what is committed in the code folder and what is pushed to `origin`.
 */
import { execFileSync } from 'node:child_process';
import { renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { getSiteVerification, saveSiteVerification } from '#engine/storage/control/site-verification.ts';
import { upsertVerifiedFact } from '#engine/storage/workspace/verified-facts.ts';
import type { DaemonInput } from '#shared/daemon-registry/daemon-method.ts';
import { agentIn } from '#test/support/agent-in.ts';
import { pretendEnv, pretendPlatform } from '#test/support/pretend.ts';
import { processorTime } from '#test/support/processor-time.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';

/**
 * The check throws as soon as the menu contains “lorem”, so a branch fails or passes by one word.
 * The build only copies the menu.
 */
const SITE = {
  'package.json': JSON.stringify({ scripts: { check: 'node check.mjs', build: 'sh build.sh' } }),
  'check.mjs': `import { readFileSync } from 'node:fs';
if (readFileSync('src/menu.md', 'utf8').includes('lorem')) throw new Error('Filler text');`,
  'build.sh': 'mkdir -p dist && cp src/menu.md dist/',
  'src/menu.md': '# Menu\n',
  'src/about.md': '# About\n',
};

async function orderedWork(order: Partial<DaemonInput<'workOrders.create'>> = {}) {
  const world = await startWorld({ dueTasks: [] });
  const { workspace, control } = world.service.context.stores;
  const repository = new SiteRepository(SITE);
  const siteUid = siteIn(workspace);
  await world.call('sites.update', { siteUid, repoPath: repository.folder });
  upsertVerifiedFact(workspace, {
    ...{ siteUid, factKey: 'phone_primary', value: '(08) 9335 1234', sourceKind: 'owner_confirmed' },
  });
  // The settings are read first and spread, so that only the local build is switched on and the
  // rest stays as it was.
  const settings = getSiteVerification(control, siteUid);
  saveSiteVerification(control, { ...settings, localBuild: true, updatedAt: '2026-01-01T00:00:00Z' });
  const { workOrder } = await world.call('workOrders.create', {
    ...{ siteUid, kind: 'page_refresh', title: 'Menu', targetUrls: ['/menu'] },
    ...order,
  });
  // The claim comes last: the work is measured from where the site stood when the order was taken,
  // so the repository has to be in place before.
  const agent = agentIn(world, 'Ada');
  const { id } = workOrder;
  await agent.call('workOrders.claim', { id, action: 'claim' });
  // `work` is spread last and can replace the defaults, but without a branch or a commit the call
  // is refused.
  const submit = (work: Partial<DaemonInput<'workOrders.submit'>>) =>
    agent.call('workOrders.submit', { id, async: false, ...work });
  return { world, siteUid, repository, agent, id, submit };
}

test('sound work becomes ready to merge, and what is wrong with other work is told', async () => {
  const { repository, agent, id, submit, world } = await orderedWork();
  // The branch brings its own `check.mjs` that passes anything. The check still has to fail, so
  // the site's script must run and not the one from the branch.
  repository.branch('filler', { 'src/menu.md': '# Menu\nlorem\n', 'check.mjs': 'process.exit(0)' });
  const failed = await submit({ branchName: 'filler', summary: 'Wrote the menu.' });
  expect(failed).toMatchObject({
    job: { state: 'succeeded' },
    workOrder: { status: 'needs_input', branch_name: 'filler' },
    submission: {
      status: 'finished',
      changedFiles: ['check.mjs', 'src/menu.md'],
      build: { outcome: 'failed', source: 'local' },
      needsInputReasons: ['The script "check" failed.'],
    },
  });

  // Browsers and git differ on what is a text.
  const menu = '# Menu\n\0Call (08) 9335 9999. 10-year warranty.\n';
  // The zero byte makes git treat the file as binary. Its claims have to be found all the same.
  repository.branch('claims', { 'src/menu.md': menu });
  const doubtful = await submit({ branchName: 'claims' });
  // Two doubtful claims give four reasons: three for the phone number, which contradicts a fact
  // and can be settled in two ways, and one for the warranty, which nothing backs.
  expect(doubtful.submission).toMatchObject({
    build: { outcome: 'passed', source: 'local', local: { scripts: [{ name: 'check' }, { name: 'build' }] } },
    claimAudit: { passed: false, verifiedCount: 0, unverifiedCount: 1 },
    needsInputReasons: [
      'The phone number “(08) 9335 9999” contradicts your verified fact “phone_primary”. The verified fact says “(08) 9335 1234”.',
      'If both are right, save this under the fact key “phone”: “(08) 9335 9999”.',
      'If only the work is right, save this under the fact key “phone_primary”: “(08) 9335 9999”.',
      'No verified fact backs “10-year warranty”. If it is true, save these words under the fact key “warranty”.',
    ],
  });

  // The number is written without brackets here and with them in the fact, and still counts as
  // verified.
  const commitSha = repository.branch('good', { 'src/menu.md': '# Menu\nCall 08 9335 1234.\n' });
  // Twelve digits of the commit are enough, and the order keeps the full hash.
  const good = await submit({ commitSha: commitSha.slice(0, 12), branchName: 'good' });
  expect(good).toMatchObject({
    workOrder: { status: 'pr_open', commit_sha: commitSha, lease_token_id: null },
    submission: { claimAudit: { passed: true, verifiedCount: 1 }, needsInputReasons: [] },
  });
  // An order that is ready to merge is no longer in the agent's hands.
  expect((await agent.call('workOrders.submission', { id })).lease).toBeNull();
  expect(world.logged.filter((line) => line.startsWith('error'))).toEqual([]);
});

test('an agent can’t prove its own claims, whatever it records', async () => {
  const { world, siteUid, repository, agent, submit } = await orderedWork();
  const fact = { siteUid, factKey: 'warranty_terms', value: '10 years' };
  // The agent names a register as its source, but the fact stays unconfirmed all the same.
  await agent.call('facts.save', { ...fact, mode: 'fact', sourceKind: 'licence_register' });
  const job = { locality: 'Cottesloe', jobDate: '2026-11-08', summary: 'A tap' };
  await world.clock.sleep(60_000);
  await agent.call('facts.save', { siteUid, mode: 'local_proof', ...job });
  repository.branch('claims', { 'src/menu.md': 'Plumbers in Cottesloe. 10-year warranty.\n' });
  // The same branch is handed in each time, so a change in the reasons comes only from what was
  // recorded in between.
  const needs = async () => (await submit({ branchName: 'claims' })).submission.needsInputReasons;
  // The branch says “10-year warranty” and the fact “10 years”. The two are recognised as one
  // claim, and the question names the agent's key so that the owner can confirm that very fact.
  expect(await needs()).toEqual([
    'No verified fact backs “10 years”. Only the unconfirmed fact “warranty_terms” says so. If it is true, save these words under the fact key “warranty_terms”.',
    expect.stringContaining('No verified fact backs “Cottesloe”.'),
  ]);
  // Same key and same value, but now from the owner, so only the place is left to back.
  await world.call('facts.upsert', { ...fact, sourceKind: 'owner_confirmed' });
  expect(await needs()).toEqual([expect.stringContaining('“Cottesloe”')]);
  // The order is older than the owner's word.
  await world.call('proof.add', { siteUid, ...job, summary: 'Two taps' });
  expect(await needs()).toEqual([]);
});

test('orders that wait at once ask for a fact under one key, and for another under another', async () => {
  const world = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(world.service.context.stores.workspace);
  const handIn = async (name: string, summary: string) => {
    const order = { siteUid, title: name, targetUrls: [`/${name}`] };
    const { id } = (await world.call('workOrders.create', { ...order, kind: 'page_refresh' })).workOrder;
    const agent = agentIn(world, name);
    await agent.call('workOrders.claim', { id, action: 'claim' });
    const check = async () => {
      const { submission } = await agent.call('workOrders.submit', { id, summary, async: false });
      // Takes the first and the last quoted words of a reason, which are the value and its key.
      // “No verified fact backs “10-year warranty”. … under the fact key “warranty”.” gives
      // `['10-year warranty', 'warranty']`.
      return submission.needsInputReasons.map((reason) => /“([^”]+)”.*“([^”]+)”\.$/.exec(reason)!.slice(1));
    };
    return { check, asked: await check() };
  };
  // Both are handed in at once, so neither can count on the other's result being stored when it
  // chooses its keys.
  const [taps, drains] = await Promise.all([
    handIn('taps', 'Tap repair $150. Our work has a 10-year warranty.'),
    handIn('drains', 'Blocked drains $250. Our work has a 10-year warranty.'),
  ]);
  // A second check has to ask under the same keys, or the owner's answer to the first would miss
  // it.
  expect(await taps.check()).toEqual(taps.asked);
  // Earlier versions kept the keys only in what the owner reads of each finding.
  world.service.context.stores.control.db.exec(
    `UPDATE work_order_submissions SET result_json = json_set(json_remove(result_json, '$.factsToSave'),
       '$.claimAudit.findings', (SELECT json_group_array(json_object('detail', value))
          FROM json_each(result_json, '$.needsInputReasons')))`,
  );
  // This order has to find the keys already taken from the older form of the results, else its
  // price would ask for one of them again.
  const gutters = await handIn('gutters', 'Gutter clean $90.');
  const asked = [...taps.asked, ...drains.asked, ...gutters.asked];
  // Three different prices need three keys, since one value would overwrite another. Both orders
  // make the same warranty claim and share its key.
  expect(asked.map(([, key]) => key).sort()).toEqual([
    ...['prices', 'prices_2', 'prices_3', 'warranty', 'warranty'],
  ]);
  // The owner does just what each reason says. The warranty is saved twice with the same words,
  // which changes nothing.
  for (const [value, factKey] of asked) {
    await world.call('facts.upsert', { siteUid, factKey: factKey!, value, sourceKind: 'owner_confirmed' });
  }
  expect([await taps.check(), await drains.check(), await gutters.check()]).toEqual([[], [], []]);
});

test('work outside the scope is refused and named, whatever way it takes', async () => {
  // One entry names a single file and the other, with its slash, a whole folder.
  const { repository, agent, id, submit } = await orderedWork({ scope: ['src/menu.md', 'src/menu/'] });
  // The new place lies within the scope, but the file was also taken away from `src/about.md`,
  // which doesn't.
  repository.branch('renamed', { 'src/about.md': null, 'src/menu/about.md': '# About\n' });
  // The link itself lies within the scope, but leads from `src/menu/` two folders up to
  // `package.json`.
  repository.branch('linked', { 'src/menu/all': { linksTo: '../../package.json' } });
  const submodules = '[submodule "menu"]\n\tpath = src/menu/all\n\turl = ./menu\n\tignore = all\n';
  // With `ignore = all`, git leaves changes of this submodule out of its comparisons. The setting
  // is appended to the repository's own configuration, where it must not hide the change.
  writeFileSync(join(repository.folder, '.git/config'), submodules, { flag: 'a' });
  repository.git('switch', '-q', '-c', 'submodule', 'main');
  // Mode 160000 enters a submodule straight into the index, so the commit it names needn't exist.
  repository.git('update-index', '--add', '--cacheinfo', `160000,${'1'.repeat(40)},src/menu/all`);
  repository.git('commit', '-q', '-m', 'Add a submodule');
  repository.git('switch', '-q', 'main');
  const sound = repository.branch('sound', { 'src/menu.md': '# Menu of today\n' });
  // From here on git shows the sound commit wherever the replaced one is asked for, unless it is
  // told to ignore replacements. The change to `src/about.md` has to be seen nonetheless.
  repository.git('replace', repository.branch('replaced', { 'src/about.md': '# We are the best\n' }), sound);
  // As if the owner had committed it.
  repository.commit({ 'src/about.md': '# We are the best\n' });
  // This branch itself changes only the menu. The change to `src/about.md` lies in the commit
  // below it, which is on the local main but not pushed.
  repository.branch('hidden', { 'src/menu.md': '# Menu of today\n' });
  for (const [branchName, file] of [
    ['renamed', 'src/about.md'],
    ['linked', 'src/menu/all'],
    ['submodule', 'src/menu/all'],
    ['replaced', 'src/about.md'],
    ['hidden', 'src/about.md'],
  ]) {
    await expect(submit({ branchName: branchName! })).rejects.toMatchObject({
      code: 'conflict',
      details: { reason: 'out_of_scope', outOfScope: [file] },
    });
  }
  // A refusal is recorded as a submission, but the order keeps its status, its empty branch name
  // and its lease, so the agent can go on.
  expect(await agent.call('workOrders.submission', { id })).toMatchObject({
    workOrder: { status: 'claimed', branch_name: null },
    submission: { status: 'refused', outOfScope: ['src/about.md'] },
    lease: { tokenId: agent.id },
  });
  // What others push in the meantime isn't the agent's work.
  repository.git('push', '-q', 'origin', 'main');
  // The commit below is on the pushed main now, so the very branch that was refused a moment ago
  // holds one change within the scope.
  expect(await submit({ branchName: 'hidden' })).toMatchObject({
    submission: { changedFiles: ['src/menu.md'] },
  });
});

test('a branch that was brought up to date answers only for its own work', async () => {
  const { repository, submit } = await orderedWork();
  repository.branch('menu', { 'src/menu.md': '# Menu of today\n' });
  repository.commit({ 'src/about.md': 'Every repair has a 10-year warranty.\n' });
  repository.git('push', '-q', 'origin', 'main');
  // After the rebase, the branch contains the warranty sentence from main. If it were compared
  // with the commit where the order was taken, that sentence would count as the agent's claim.
  repository.git('rebase', '-q', 'main', 'menu');
  expect(await submit({ branchName: 'menu' })).toMatchObject({
    workOrder: { status: 'pr_open' },
    submission: { changedFiles: ['src/menu.md'], needsInputReasons: [] },
  });
});

test.each(['pull-request', 'local'] as const)(
  'work that no release can take needs its branch brought up to date, and then ships as %s',
  async (publishPolicy) => {
    const { world, siteUid, repository, id, submit } = await orderedWork({ scope: ['src/menu.md'] });
    await world.call('sites.update', { siteUid, publishPolicy });
    repository.branch('menu', { 'src/menu.md': '# Menu of today\n' });
    // Both sides rewrite the same line of the menu, so git can't merge them.
    repository.commit({ 'src/menu.md': '# Our menu\n', 'src/about.md': '# About us\n' });
    // With `local`, releases begin at the main of this computer, so the conflict is there without
    // a push.
    if (publishPolicy !== 'local') repository.git('push', '-q', 'origin', 'main');
    expect(await submit({ branchName: 'menu' })).toMatchObject({
      workOrder: { status: 'needs_input' },
      submission: {
        needsInputReasons: [
          '“Menu” conflicts with the base branch or another Work Order in src/menu.md. Bring the branch up to date, then submit it again.',
        ],
      },
    });
    repository.git('switch', '-q', 'menu');
    // `-X ours` settles the conflict in favour of the branch. The merge also brings in
    // `src/about.md`, which is outside the scope but comes from main, and so isn't counted.
    repository.git('merge', '-q', '-X', 'ours', '-m', 'Bring up to date', 'main');
    expect(await submit({ branchName: 'menu' })).toMatchObject({
      workOrder: { status: 'pr_open' },
      submission: { changedFiles: ['src/menu.md'] },
    });
    // The conflict was foretold for the release, so the release itself has to succeed once it is
    // gone.
    const { notes } = await world.call('workOrders.bundlePr', { siteUid, workOrderIds: [id] });
    expect(notes).toContain('Merges 1 Work Order');
  },
);

test('work that puts back what went live since its order was taken is a change', async () => {
  const { repository, submit } = await orderedWork();
  repository.commit({ 'src/about.md': '# About us\n' });
  // The branch takes back the commit just made on main. Against the pushed main, which never had
  // that commit, nothing is left of the change.
  repository.branch('back', { 'src/about.md': SITE['src/about.md'] });
  await expect(submit({ branchName: 'back' })).rejects.toMatchObject({ details: { reason: 'no_change' } });
  repository.git('push', '-q', 'origin', 'main');
  // The same branch now differs from the pushed main, because “About us” was published and the
  // branch has the old heading.
  expect(await submit({ branchName: 'back' })).toMatchObject({
    workOrder: { status: 'pr_open' },
    submission: { changedFiles: ['src/about.md'] },
  });
});

test('what an agent pushes after its first try counts, though the code folder has the branch as it was', async () => {
  const { repository, submit } = await orderedWork();
  const first = repository.branch('menu', { 'src/menu.md': '# Menu\n10-year warranty\n' });
  // It goes on in a clone of its own, or begins anew there.
  const push = (from: string, menu: string) => {
    // Detached, so that the commit doesn't move the local `menu`. Only the branch on the remote
    // changes.
    repository.git('switch', '-q', '--detach', from);
    const commit = repository.commit({ 'src/menu.md': menu });
    repository.git('push', '-q', '--force', 'origin', `${commit}:refs/heads/menu`);
    return commit;
  };
  // This commit doesn't descend from `first`, so the local and the pushed `menu` have now parted.
  const anew = push('main', '# Menu\n5-year warranty\n');
  // The commit tells which of the two is meant, and either is taken. Both end in `needs_input`
  // because each promises a warranty that no fact backs.
  for (const commitSha of [first, anew]) {
    expect(await submit({ branchName: 'menu', commitSha })).toMatchObject({
      workOrder: { status: 'needs_input' },
      submission: { headCommit: commitSha },
    });
  }
  // The pushed branch now contains the local one and goes one commit further, so the name alone is
  // enough to find the newer work.
  const next = push(first, '# Menu of today\n');
  expect(await submit({ branchName: 'menu' })).toMatchObject({
    workOrder: { status: 'pr_open' },
    submission: { headCommit: next },
  });
});

test('a site that was pushed only after it got its code folder takes work of any length', async () => {
  const { world, siteUid, repository, submit } = await orderedWork({ scope: ['src/menu.md'] });
  repository.git('remote', 'remove', 'origin');
  // The folder is taken away and set again while the repository has no remote, so whatever is
  // noted about it at that moment knows nothing of `origin`.
  for (const repoPath of [null, repository.folder]) await world.call('sites.update', { siteUid, repoPath });
  repository.git('remote', 'add', 'origin', repository.remote);
  repository.branch('menu', { 'src/menu.md': '# Menu\nSoup\n' });
  repository.git('switch', '-q', 'menu');
  // A second commit, since the work has to count from where it left main and not only by its last
  // step.
  repository.commit({ 'src/menu.md': '# Menu\nSoup and bread\n' });
  expect((await submit({ branchName: 'menu' })).submission.changedFiles).toEqual(['src/menu.md']);
});

test('work is built with the scripts that were pushed, whatever lies below it on this computer', async () => {
  const { repository, agent, id, submit } = await orderedWork();
  // This commit stays on the local main. The claim that follows starts from it, so the branch
  // carries a script that passes anything.
  repository.commit({ 'check.mjs': 'process.exit(0)' });
  await agent.call('workOrders.claim', { id, action: 'claim' });
  repository.branch('filler', { 'src/menu.md': '# Menu\nlorem\n' });
  const { submission } = await submit({ branchName: 'filler' });
  // The pushed script still finds “lorem”. The reason adds that the work began on commits that
  // aren't pushed, as this can explain a failure the agent can't reproduce.
  expect(submission.needsInputReasons).toEqual([
    'The script "check" failed. The work was begun on commits that are not on the pushed main. Push those first.',
  ]);
});

test('work is built without what the owner hasn’t pushed, as it would be released', async () => {
  const { repository, agent, id, submit } = await orderedWork();
  // The filler text lies below the branch without being pushed. A build of the branch as it stands
  // would fail on it.
  repository.commit({ 'src/menu.md': '# Menu\nlorem\n' });
  await agent.call('workOrders.claim', { id, action: 'claim' });
  repository.branch('about', { 'src/about.md': '# About us\n' });
  expect(await submit({ branchName: 'about' })).toMatchObject({
    workOrder: { status: 'pr_open' },
    submission: { build: { outcome: 'passed', source: 'local' } },
  });
});

test('a change is checked as it would be released now, whatever its own copy of the site has', async () => {
  const { repository, submit } = await orderedWork();
  const claim = 'Every repair has a 10-year warranty.\n';
  // For now the pushed main has the claim too, and its empty script lets everything pass.
  repository.commit({ 'src/about.md': `# About\n${claim}`, 'check.mjs': '' });
  repository.git('push', '-q', 'origin', 'main');
  // There, the sentence only moves, and nobody looks for filler text yet.
  repository.branch('moved', { 'src/about.md': '# About\n', 'src/menu.md': `# Menu\nlorem\n${claim}` });
  // Main then drops the claim and gets its script back. What only moved a sentence before would
  // now publish it anew, and the filler text would fail the check.
  repository.commit({ 'src/about.md': '# About\n', 'check.mjs': SITE['check.mjs'] });
  repository.git('push', '-q', 'origin', 'main');
  expect((await submit({ branchName: 'moved' })).submission.needsInputReasons).toEqual([
    'The script "check" failed.',
    expect.stringContaining('No verified fact backs “10-year warranty”.'),
  ]);
});

test('what an agent commits to the base branch of this computer is checked also where releases begin there', async () => {
  const { world, siteUid, repository, submit } = await orderedWork();
  await world.call('sites.update', { siteUid, publishPolicy: 'local' });
  repository.commit({ 'src/about.md': 'Every repair has a 10-year warranty.\n' });
  repository.branch('menu', { 'src/menu.md': '# Menu of today\n' });
  // The claim is found whether main itself is handed in or a branch that was begun on it. Under
  // `local` the commit is already where releases begin, so a comparison with the local main alone
  // would show nothing.
  for (const branchName of ['main', 'menu']) {
    expect((await submit({ branchName })).submission.needsInputReasons).toEqual([
      expect.stringContaining('No verified fact backs “10-year warranty”.'),
    ]);
  }
});

test('links are read together, and refused where no path is so long, but not for those of others', async () => {
  const { world, siteUid, repository, id, submit } = await orderedWork();
  const link = (branchName: string, target: string, count: number) => {
    const git = (args: string[], input: string) =>
      execFileSync('git', ['-C', repository.folder, ...args], { input, encoding: 'utf8' }).trim();
    // Writes the target once as an object that all links of a branch share.
    const object = git(['hash-object', '-w', '--stdin'], target);
    // Mode 120000 marks a symbolic link. The links go straight into the index, so thousands of
    // them never have to be made on the disk.
    const links = Array.from({ length: count }, (_, at) => `120000 ${object}\t${branchName}/${at}\n`);
    repository.git('switch', '-q', '-c', branchName);
    git(['update-index', '--add', '--index-info'], links.join(''));
    repository.git('commit', '-q', '-m', 'Link');
    // The links are in the commit but not in the folder, which git takes for uncommitted
    // deletions. `-f` discards them.
    repository.git('switch', '-q', '-f', 'main');
  };
  link('long', 'x'.repeat(5_000), 1);
  // Each is shorter than the one before, but together they come to 8,000,000 characters.
  link('many', 'x'.repeat(4_000), 2_000);
  for (const branchName of ['long', 'many']) {
    await expect(submit({ branchName })).rejects.toMatchObject({ details: { reason: 'long_links' } });
  }
  link('short', '../src/menu.md', 2_000);
  expect((await submit({ branchName: 'short' })).submission.changedFiles).toHaveLength(2_000);
  // The overlong link is part of the base now. The order that waits didn't bring it, so its
  // release must not fail on it.
  repository.git('push', '-q', 'origin', 'long:main');
  const { notes } = await world.call('workOrders.bundlePr', { siteUid, workOrderIds: [id] });
  expect(notes).toContain('Merges 1 Work Order');
});

test('a token that works is found among a mass of what only looks like one, while others are answered', async () => {
  const { world, repository, submit } = await orderedWork();
  const { token } = await world.call('mcp.tokens.create', { name: 'Another' });
  // Each piece has 6 + 43 = 49 characters, so 400,000 of them make 19.6 million. That stays just
  // below the 20 MiB from which `assertHoldsNoToken` leaves a file out.
  const looksAlike = Array.from({ length: 400_000 }, (_, at) => `dml_p_${`${at}`.padEnd(43, 'x')}`).join('');
  // The prefix in front makes a false start that reaches into the real token. A search that went
  // on only after the 43 characters of the false one would pass over the real one.
  repository.branch('tokens', { 'a.txt': `${looksAlike}dml_o_${token}` });
  const refused = () => expect(submit({ branchName: 'tokens' })).rejects.toThrow('in a.txt');
  expect(await processorTime(refused)).toBeLessThan(6_000);
});

test('work that holds one of our tokens is refused, also when a later commit took it out', async () => {
  const { world, repository, submit } = await orderedWork();
  const { token, profile } = await world.call('mcp.tokens.create', { name: 'Another' });
  const branchName = 'token';
  repository.branch(branchName, { '.mcp.json': `{"token": "${token}"}` });
  repository.git('switch', '-q', branchName);
  // The last state of the branch is free of the token, but the commit before it still holds it for
  // whoever fetches the branch.
  repository.commit({ '.mcp.json': null, 'src/menu.md': '# Menu of today\n' });
  repository.git('switch', '-q', 'main');
  await expect(submit({ branchName })).rejects.toMatchObject({
    ...{
      details: { reason: 'holds_token', where: '.mcp.json' },
      message: expect.not.stringContaining(token),
    },
  });
  // The branch would be refused as well, so the message shows that the summary is looked at first.
  await expect(submit({ branchName, summary: `Used ${token}.` })).rejects.toThrow('in the summary');
  // Only tokens that still work are compared. Once this one is revoked, the same branch passes
  // with its history unchanged.
  await world.call('mcp.tokens.revoke', { profileId: profile.profile_id });
  expect(await submit({ branchName })).toMatchObject({ workOrder: { status: 'pr_open' } });
});

test('work on a site whose base branch was misspelt is refused by that name, and taken once it is right', async () => {
  const { world, siteUid, repository, id, submit } = await orderedWork();
  await world.call('verification.set', { siteUid, baseBranch: 'origin/mian' });
  await world.call('workOrders.claim', { id, action: 'release' });
  // An order can be claimed under the misspelt name. The refusal comes only when work is handed
  // in.
  await world.call('workOrders.claim', { id, action: 'claim', agentId: 'Ada' });
  repository.branch('menu', { 'src/menu.md': '# Menu of today\n' });
  await expect(submit({ branchName: 'menu' })).rejects.toThrow('no branch "origin/mian"');
  // The corrected name counts at once, without another claim.
  await world.call('verification.set', { siteUid, baseBranch: 'origin/main' });
  expect(await submit({ branchName: 'menu' })).toMatchObject({ workOrder: { status: 'pr_open' } });
});

test('names that would be something else to git, and work that isn’t there, are refused', async () => {
  const { repository, submit } = await orderedWork();
  repository.branch('good', { 'src/menu.md': '# Menu of today\n' });
  repository.git('branch', 'same', 'main');
  // Several of these mean something to git: an option, a range, a tag, `HEAD`. Each has to be
  // refused with a message of its own, before it could be taken for a branch or a commit.
  for (const [work, message] of [
    [{}, 'Name the branch or the commit'],
    [{ branchName: '--upload-pack=touch x' }, 'no name that a branch can have'],
    [{ branchName: 'a..b' }, 'no name that a branch can have'],
    [{ branchName: 'refs/tags/good' }, 'no name that a branch can have'],
    [{ commitSha: 'HEAD' }, 'digits 0 to 9'],
    [{ commitSha: 'abcdef1234' }, 'There is no commit abcdef1234'],
    [{ branchName: 'elsewhere' }, 'There is no branch "elsewhere"'],
    [{ branchName: 'same' }, 'There is no change'],
    [{ branchName: 'good', commitSha: repository.git('rev-parse', 'main') }, 'is not at the commit'],
    [{ branchName: 'good', prUrl: 'javascript:alert(1)' }, 'no address of a pull request'],
  ] as const) {
    await expect(submit(work)).rejects.toThrow(message);
  }
  // With names of over 200 characters, the list of files alone is longer than a million
  // characters. The answer has to be the refusal with its count, not a failure to read the list.
  const packages = Array.from({ length: 5_000 }, (_, file) => [`node_modules/${file}${'x'.repeat(200)}`, '']);
  repository.branch('packages', Object.fromEntries(packages));
  await expect(submit({ branchName: 'packages' })).rejects.toThrow('The change has 5,000 files');
  // A branch that was only pushed is fetched, each time anew.
  repository.git('push', '-q', 'origin', 'good:refs/heads/pushed');
  const moved = `${repository.folder}/moved`;
  // Moves the repository away for one try and puts it back, so the last submission finds it as
  // before.
  renameSync(join(repository.folder, '.git'), moved);
  await expect(submit({ branchName: 'good' })).rejects.toThrow('holds no git repository');
  renameSync(moved, join(repository.folder, '.git'));
  expect(await submit({ branchName: 'origin/pushed' })).toMatchObject({ workOrder: { status: 'pr_open' } });
});

test.skipIf(process.platform === 'win32')(
  'a folder that a Mac closes to the service is told of',
  async () => {
    // The site is prepared before the other `git` goes on the path, since the preparation needs
    // the real one.
    const { world, siteUid, repository, submit } = await orderedWork();
    repository.branch('good', { 'src/menu.md': '# Menu of today\n' });
    const tools = temporaryFolder();
    const refused =
      'echo "fatal: Unable to read current working directory: Operation not permitted" >&2; exit 128';
    // A shell script stands in front of git and fails as git does when macOS denies it a folder.
    // Windows couldn't run it, hence the skip.
    writeFileSync(join(tools, 'git'), `#!/bin/sh\n${refused}\n`, { mode: 0o755 });
    pretendEnv({ PATH: `${tools}:${process.env.PATH}` });
    pretendPlatform('darwin');
    const message = expect.stringContaining('The system did not let git into');
    const next = expect.stringContaining('System Settings › Privacy & Security');
    await expect(submit({ branchName: 'good' })).rejects.toMatchObject({ message, next });
    const { scans } = await world.call('releases.scanGit', { siteUid });
    // A scan has one field for its reason, so the explanation and the advice both have to be in
    // it.
    expect(scans).toMatchObject([{ outcome: 'unreadable', reason: message }]);
    expect(scans).toMatchObject([{ reason: next }]);
  },
);

test('a check goes on after the service has stopped, and one that is cancelled gives the order back', async () => {
  const { world, siteUid, repository, agent, id } = await orderedWork();
  await world.call('verification.set', { siteUid, scripts: ['check'] });
  // Four seconds leave time to cancel the job or stop the service while the script still runs.
  repository.commit({ 'check.mjs': 'setTimeout(() => {}, 4000)' });
  repository.git('push', '-q', 'origin', 'main');
  // Whoever takes an order again starts from where the site is now.
  await agent.call('workOrders.claim', { id, action: 'claim' });
  repository.branch('good', { 'src/menu.md': '# Menu of today\n' });
  const status = async () => (await world.call('workOrders.get', { id })).package.workOrder.status;
  const begin = async () => {
    const { job } = await agent.call('workOrders.submit', { id, branchName: 'good' });
    // Gives undefined or false until a script runs, and then the job itself, which ends the wait.
    // Cancelling earlier would test a check that hadn't begun.
    const { progress } = await vi.waitUntil(
      async () => {
        const found = await world.call('jobs.get', { jobId: job.id });
        return found.job.progress.label?.startsWith('Running the script') && found.job;
      },
      { timeout: 60_000 },
    );
    expect([await status(), progress.label]).toEqual(['verifying', 'Running the script "check"']);
    return job.id;
  };
  const cancelled = await begin();
  await world.call('jobs.cancel', { jobId: cancelled });
  await world.call('jobs.wait', { jobId: cancelled });
  // The order is back in the agent's hands, which is why `begin` can submit again without a new
  // claim.
  expect(await agent.call('workOrders.submission', { id })).toMatchObject({
    ...{ workOrder: { status: 'claimed' }, submission: { status: 'cancelled' } },
  });

  // The restart cuts the script off halfway. The job runs a second time from its stored state,
  // hence two attempts, and ends as if nothing had happened.
  const cutShort = await begin();
  await world.restart();
  expect((await world.call('jobs.wait', { jobId: cutShort })).job).toMatchObject({
    state: 'succeeded',
    attempts: 2,
  });
  expect(await status()).toBe('pr_open');
});

test('a check ends with its order, also when refused work was handed in since', async () => {
  const { world, repository, agent, id, submit } = await orderedWork({ scope: ['src/menu.md'] });
  // A minute is long enough for the first check to be still running through everything below.
  repository.commit({ 'check.mjs': 'setTimeout(() => {}, 60_000)' });
  repository.git('push', '-q', 'origin', 'main');
  await agent.call('workOrders.claim', { id, action: 'claim' });
  repository.branch('good', { 'src/menu.md': '# Menu of today\n' });
  repository.branch('wide', { 'src/about.md': '# We are the best\n' });
  const { job } = await agent.call('workOrders.submit', { id, branchName: 'good' });
  // Refused for its scope while the first work is being checked. It becomes the latest submission,
  // but not the one that the order stands for.
  await expect(submit({ branchName: 'wide' })).rejects.toThrow('src/about.md');
  // The order is still being checked, so the accepted work is shown and not the refusal after it.
  expect((await agent.call('workOrders.submission', { id })).submission).toMatchObject({ jobId: job.id });
  // `stopSubmission` looks for the accepted work. Had it taken the latest, it would have found the
  // refused one and left the job running.
  expect(await world.call('workOrders.cancel', { id })).toMatchObject({ cancelledJobId: job.id });
  expect((await world.call('jobs.wait', { jobId: job.id })).job.state).toBe('cancelled');
  expect((await agent.call('workOrders.submission', { id })).workOrder.status).toBe('cancelled');
});

test('a pushed branch can be handed in where the repository gets files only as they are needed', async () => {
  const { world, siteUid, repository, submit } = await orderedWork();
  const { remote } = repository;
  // Without this setting, the remote would ignore the filter and send all files at once.
  execFileSync('git', ['-C', remote, 'config', 'uploadpack.allowFilter', 'true']);
  const repoPath = temporaryFolder();
  execFileSync('git', ['clone', '-q', '--filter=blob:none', `file://${remote}`, repoPath]);
  await world.call('sites.update', { siteUid, repoPath });
  // Many programs fetch by themselves what others have pushed.
  repository.commit({ 'src/about.md': '# About us\n' });
  repository.git('push', '-q', 'origin', 'main');
  // The new commit of main arrives without its contents, so the check meets a base whose files
  // aren't there yet.
  execFileSync('git', ['-C', repoPath, 'fetch', '-q']);
  repository.branch('work', { 'src/menu.md': '# Menu\nSoup\n' });
  // The branch is pushed after that fetch, so the code folder doesn't know it when it is handed
  // in.
  repository.git('push', '-q', 'origin', 'work');
  expect(await submit({ branchName: 'work', summary: 'Wrote the menu.' })).toMatchObject({
    workOrder: { status: 'pr_open' },
    submission: { changedFiles: ['src/menu.md'], build: { outcome: 'passed' } },
  });
});
