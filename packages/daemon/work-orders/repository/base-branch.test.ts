/*
 * Asks baseOfWork, in a real repository with a remote, which ref and commit each way of naming a
 * base branch leads to.
 */
import { expect, test } from 'vitest';
import { codeIn } from '#test/support/code-in.ts';
import { SiteRepository } from '#test/support/site-repository.ts';
import { openRepository } from '../../repositories/open-repository.ts';
import { baseOfWork, noBaseBranch } from './base-branch.ts';

test('a base branch is found as people name it, and one that is really called like another’s place is itself', async () => {
  const site = new SiteRepository({ 'a.md': 'One\n' });
  site.git('branch', 'feature/x');
  site.git('push', '-q', 'origin', 'main:live');
  using repository = await openRepository(await codeIn(site.folder));
  const baseOf = (baseBranch: string | null) => baseOfWork(repository.place, { baseBranch });
  // The branches compared here share this commit, so the ref alone tells the cases apart. Where
  // own and pushed stand level, the pushed one is given.
  const commit = site.git('rev-parse', 'main');
  for (const [typed, ref] of [
    [null, 'refs/remotes/origin/main'],
    ['HEAD', 'refs/remotes/origin/main'],
    ['origin/HEAD', 'refs/remotes/origin/main'],
    ['main', 'refs/remotes/origin/main'],
    ['origin/main', 'refs/remotes/origin/main'],
    ['refs/heads/main', 'refs/remotes/origin/main'],
    ['remotes/origin/live', 'refs/remotes/origin/live'],
    ['feature/x', 'refs/heads/feature/x'],
  ] as const) {
    expect(await baseOf(typed), `${typed}`).toEqual({ ref, commit });
  }
  site.git('branch', 'origin/main');
  expect(await baseOf('origin/main')).toEqual({ ref: 'refs/heads/origin/main', commit });
  // With no such branch, the name stays as typed: the ref becomes refs/heads/origin/master without
  // a commit, and the message still says “origin/master”.
  const lacking = await baseOf('origin/master');
  expect(lacking.commit).toBeNull();
  expect(noBaseBranch(lacking).message).toContain('no branch "origin/master"');
});
