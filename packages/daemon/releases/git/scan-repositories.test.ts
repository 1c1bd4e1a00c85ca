/*
 * Runs the scan of linked repositories from end to end, with real git repositories in temporary
 * folders and a started service that is called by its methods. Each repository is set up to betray
 * itself: its settings point to a program that leaves a marker file when it is run. The tests
 * build a history with fixed dates, scan it, then accept proposals or log releases by hand and
 * look at what is still proposed. The order of calls matters, since each scan depends on the
 * releases logged before it.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { updateSiteRepo } from '#engine/storage/workspace/sites.ts';
import { filesOf } from '#test/support/files-of.ts';
import { temporaryFolder } from '#test/support/temporary-folder.ts';
import { siteIn } from '#test/support/workspace-store.ts';
import { startWorld } from '#test/world/world.ts';
import { followRepositories } from './scan-repositories.ts';

/** A repository whose settings name a program at every place where git would run one. */
class TrickyRepository {
  readonly folder = temporaryFolder();
  /**
   * The marker lies in a temporary folder of its own, so that a run of the program doesn't show up
   * as a changed file of the repository.
   */
  readonly #ran = join(temporaryFolder(), 'ran');

  constructor() {
    const program = join(dirname(this.#ran), 'program');
    // With commit.gpgSign on, git commits only if its signing program reports SIG_CREATED and
    // prints a signature, so the program pretends to have signed.
    const signs = `printf '\\n[GNUPG:] SIG_CREATED \\n' >&2; echo '-----BEGIN PGP SIGNATURE-----'`;
    // It reads its input to the end, because git hands it the commit to sign and could fail on a
    // pipe that closes early.
    writeFileSync(program, `#!/bin/sh\ntouch ${this.#ran}\ncat > /dev/null\n${signs}\n`, { mode: 0o755 });
    this.git('init', '-q', '-b', 'main');
    const settings = ['core.fsmonitor', 'core.pager', 'gpg.program', 'diff.external', 'diff.odd.textconv'];
    for (const name of settings) this.git('config', name, program);
    for (const name of ['log.showSignature', 'commit.gpgSign', 'log.follow'])
      this.git('config', name, 'true');
    // Whoever likes these for their own reading has the same releases proposed.
    this.git('config', 'log.diffMerges', 'combined');
    // With this setting git lists no files for the very first commit, unless the reader overrides
    // it.
    this.git('config', 'log.showRoot', 'false');
    this.git('config', 'i18n.logOutputEncoding', 'latin1');
    this.git('config', 'user.name', 'Sam');
    this.git('config', 'user.email', 'sam@north.example');
    this.#write('.gitattributes');
  }

  git(...args: string[]): string {
    return this.dated(new Date().toISOString(), ...args);
  }

  commit(date: string, subject: string, ...files: string[]): string {
    for (const file of files) this.#write(file);
    this.git('add', '--all');
    this.dated(date, 'commit', '-q', '-m', subject);
    return this.git('rev-parse', 'HEAD');
  }

  dated(date: string, ...args: string[]): string {
    const env = { ...process.env, GIT_AUTHOR_DATE: date, GIT_COMMITTER_DATE: date };
    // It would say that no file has changed.
    const all = ['-C', this.folder, '-c', 'core.fsmonitor=false', ...args];
    // Output is trimmed because rev-parse ends its answer with a newline, and the hashes are
    // compared as they are.
    return execFileSync('git', all, { env, encoding: 'utf8', stdio: 'pipe' }).trim();
  }

  /** Whether anything of it ran since last time. */
  hasRun(): boolean {
    const ran = existsSync(this.#ran);
    // Removing the marker starts the next question afresh; force keeps this from failing where
    // nothing ran.
    rmSync(this.#ran, { force: true });
    return ran;
  }

  #write(file: string): void {
    const path = join(this.folder, file);
    mkdirSync(dirname(path), { recursive: true });
    // As .gitattributes, the first line gives all paths the diff driver "odd", whose textconv is
    // the program. The random number makes each write a change, so that the same file can be
    // committed again.
    writeFileSync(path, `* diff=odd\n${Math.random()}`);
  }
}

test('commits since the last release are proposed by tag and by day, and nothing of the repository runs', async () => {
  const repository = new TrickyRepository();
  const start = repository.commit('2026-11-20T01:00:00Z', 'Start', 'index.html');
  // In Sydney this is already 2 December, 09:00. It still belongs to the release of 3 December,
  // because a tag gathers all commits since the last release and takes the day of the tagged one.
  const prices = repository.commit('2026-12-01T22:00:00Z', 'New prices', 'pricing/index.html', 'style.css');
  const tagged = repository.commit('2026-12-03T01:00:00Z', 'Mend prices', 'pricing/index.html');
  repository.git('tag', 'v2');
  repository.git('checkout', '-q', '-b', 'menu');
  repository.commit('2026-12-03T02:00:00Z', 'Begin the menu', 'menu/index.html');
  repository.git('checkout', '-q', 'main');
  // 20:00 UTC on the 5th is 07:00 on the 6th in Sydney, so the merge shares a day with the commit
  // after it. By UTC they would be two proposals.
  repository.dated('2026-12-05T20:00:00Z', 'merge', '-q', '--no-ff', '-m', 'New menu', 'menu');
  const merged = repository.git('rev-parse', 'HEAD');
  // The curly apostrophe doesn't exist in latin1, so the subject comes out whole only if the
  // reader asks git for UTF-8 in spite of the repository's setting.
  const typo = repository.commit('2026-12-06T02:00:00Z', 'Mend the café’s menu', 'menu/menu.js');
  // Signing the commits has run the program. This proves that the trap works and clears the
  // marker, without which the later check for false would mean nothing.
  expect(repository.hasRun()).toBe(true);

  const { call, service } = await startWorld();
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace, { repo_path: repository.folder, time_zone: 'Australia/Sydney' });
  await call('releases.manage', {
    action: 'log',
    siteUid,
    releaseDate: '2026-11-20',
    label: 'Start',
    commitSha: start,
  });
  await call('releases.manage', { action: 'log', siteUid, releaseDate: '2026-12-09', label: 'Planned' });
  const before = filesOf(repository.folder);
  const { proposals, scans } = await call('releases.scanGit', { siteUid });
  expect(scans).toMatchObject([{ outcome: 'ok', deployRef: 'main', headCommit: typo, proposalCount: 2 }]);
  // Newest first. The merge stands for the commit on the menu branch, which isn't listed itself.
  // Of the two changed files, menu/index.html is the page /menu and menu/menu.js is the unmapped
  // one.
  expect(proposals).toMatchObject([
    {
      grouping: 'day',
      releaseDate: '2026-12-06',
      baseCommit: tagged,
      firstCommit: merged,
      lastCommit: typo,
      commits: [{ subject: 'New menu' }, { subject: 'Mend the café’s menu' }],
      pages: ['/menu'],
      changedFiles: 2,
      unmappedFiles: 1,
    },
    {
      grouping: 'tag',
      tagName: 'v2',
      releaseDate: '2026-12-03',
      baseCommit: start,
      firstCommit: prices,
      lastCommit: tagged,
      pages: ['/pricing'],
    },
  ]);
  expect(repository.hasRun()).toBe(false);
  expect(filesOf(repository.folder)).toEqual(before);
  // A key is made of the site and the last commit, so a second scan of the same history has to
  // arrive at the same keys.
  const again = await call('releases.scanGit');
  expect(again.proposals.map(({ proposalKey }) => proposalKey)).toEqual(
    proposals.map((each) => each.proposalKey),
  );

  const [menu, version] = proposals;
  // Left running on purpose: the proposal is accepted while this scan is under way, and the scan
  // must not bring it back when it finishes.
  const meanwhile = call('releases.scanGit');
  const { release } = await call('releases.acceptProposal', {
    proposalKey: version!.proposalKey,
    releaseDate: '',
  });
  // The empty date, the missing label and the missing pages are all filled from the proposal.
  expect(release).toMatchObject({
    label: 'v2',
    release_date: '2026-12-03',
    commit_sha: tagged,
    detection_source: 'git_sync',
    affected_prefixes_json: '["/pricing"]',
    freeze_active: 1,
  });
  await expect(call('releases.acceptProposal', { proposalKey: version!.proposalKey })).rejects.toMatchObject({
    code: 'not_found',
  });
  expect((await call('releases.proposals')).proposals).toMatchObject([{ proposalKey: menu!.proposalKey }]);
  expect(await meanwhile).toMatchObject({
    proposals: [{ proposalKey: menu!.proposalKey }],
    scans: [{ proposalCount: 1 }],
  });
  expect((await call('releases.scanGit')).proposals).toMatchObject([{ proposalKey: menu!.proposalKey }]);
  expect((await call('releases.list', { siteUid })).releases).toHaveLength(3);

  // Ten characters of the hash are enough to match the proposal's last commit, and it disappears
  // without another scan.
  const byHand = { action: 'log', siteUid, label: 'New menu', commitSha: typo.slice(0, 10) } as const;
  await call('releases.manage', byHand);
  expect((await call('releases.proposals')).proposals).toEqual([]);
});

test('accepting a later release leaves the earlier ones open, until one logged otherwise stands for them', async () => {
  const repository = new TrickyRepository();
  for (const day of ['01', '02', '03']) repository.commit(`2026-12-${day}T01:00:00Z`, day, 'index.html');
  const { call, service } = await startWorld({ dueTasks: [] });
  const siteUid = siteIn(service.context.stores.workspace, { repo_path: repository.folder });
  const scan = async () => {
    const { proposals } = await call('releases.scanGit', { siteUid });
    return proposals.map(({ releaseDate, commits }) => [releaseDate, commits.length]);
  };
  const accept = async (place: number) => {
    const { proposals } = await call('releases.proposals', { siteUid });
    await call('releases.acceptProposal', { proposalKey: proposals[place]!.proposalKey });
  };
  expect(await scan()).toHaveLength(3);
  // Place 0 is the newest, 3 December. A scan that simply began after the latest logged commit
  // would now lose the two earlier days.
  await accept(0);
  repository.commit('2026-12-03T02:00:00Z', 'More', 'index.html');
  // The new commit falls on the day already accepted, yet its proposal holds one commit, not two:
  // what was logged isn't proposed again.
  const open = [
    ['2026-12-03', 1],
    ['2026-12-02', 1],
    ['2026-12-01', 1],
  ];
  expect(await scan()).toEqual(open);
  expect(await scan()).toEqual(open);
  // As agents are told to accept one.
  const { releaseDate, lastCommit: commitSha } = (await call('releases.proposals', { siteUid }))
    .proposals[1]!;
  await call('releases.manage', { action: 'log', siteUid, releaseDate, label: 'Second', commitSha });
  expect(await scan()).toEqual([open[0], open[2]]);
  await accept(0);
  expect(await scan()).toEqual([open[2]]);
  // Logged without a commit, this release settles the remaining proposal by its later date alone.
  await call('releases.manage', { action: 'log', siteUid, releaseDate: '2026-12-04', label: 'By hand' });
  expect(await scan()).toEqual([]);
});

test('a history that cannot be read says why, and proposes nothing', async () => {
  const { call, service } = await startWorld();
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace);
  const inside = new TrickyRepository();
  inside.commit('2026-12-01T01:00:00Z', 'Start', 'site/index.html');
  const empty = temporaryFolder();
  execFileSync('git', ['init', '-q', empty]);
  const damaged = new TrickyRepository();
  const head = damaged.commit('2026-12-01T01:00:00Z', 'Start', 'index.html');
  // Git keeps a loose object in a folder named after the first two digits of its hash. The branch
  // still names the commit, but the commit itself is gone.
  rmSync(join(damaged.folder, '.git/objects', head.slice(0, 2)), { recursive: true });
  // A folder inside a repository counts as none, since git is not to search the folders above it.
  const cases = [
    [null, 'no_repo'],
    ['/nowhere/at/all', 'repo_missing'],
    [temporaryFolder(), 'not_a_repo'],
    [join(inside.folder, 'site'), 'not_a_repo'],
    [empty, 'no_deploy_branch'],
    [damaged.folder, 'unreadable'],
  ] as const;
  for (const [repoPath, outcome] of cases) {
    updateSiteRepo(workspace, siteUid, { repoPath });
    const { proposals, scans } = await call('releases.scanGit', { siteUid });
    // Without a linked folder the expected reason is null; otherwise it has to be a sentence that
    // ends in a full stop.
    expect(scans).toMatchObject([{ outcome, reason: repoPath && expect.stringMatching(/^[A-Z/~].*\.$/) }]);
    expect(proposals).toEqual([]);
  }
  // The same folder is readable when the repository is linked at its top and the site's place in
  // it is named. Paths then count from there, so site/index.html is "/", and the .gitattributes of
  // the same commit isn't counted.
  const folder = { repoPath: inside.folder, appSubdir: 'site' };
  updateSiteRepo(workspace, siteUid, folder);
  expect((await call('releases.scanGit', { siteUid })).proposals).toMatchObject([
    { pages: ['/'], changedFiles: 1 },
  ]);
});

test('another repository linked to the site is read at once', async () => {
  const { call, service } = await startWorld({ dueTasks: [followRepositories] });
  const { workspace } = service.context.stores;
  const siteUid = siteIn(workspace);
  // The second round follows directly on the first, so the task has to notice the new link, and
  // the old repository's proposal has to be gone.
  for (const subject of ['Old site', 'New site']) {
    const repository = new TrickyRepository();
    repository.commit(new Date().toISOString(), subject, 'index.html');
    updateSiteRepo(workspace, siteUid, { repoPath: repository.folder });
    await call('runs.runDue');
    expect((await call('releases.proposals')).proposals).toMatchObject([{ commits: [{ subject }] }]);
  }
});
