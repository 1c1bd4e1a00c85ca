import { expect, test } from 'vitest';
import type { ReleaseProposal } from '#shared/daemon-registry/release-proposals.ts';
import { acceptedProposal, draftOf } from './proposal-draft.ts';

const commit = (subject: string) => ({ sha: 'a'.repeat(40), date: '2026-12-01', subject });

function proposal(part: Partial<ReleaseProposal>): ReleaseProposal {
  const pages = ['/services', '/pricing'];
  const commits = [commit('First'), commit('Second')];
  return {
    proposalKey: 'k',
    tagName: null,
    releaseDate: '2026-12-01',
    pages,
    commits,
    ...part,
  } as ReleaseProposal;
}

test('a proposal is titled by its tag or last commit, and freezes the pages that it names', () => {
  expect(draftOf(proposal({}))).toMatchObject({ title: 'Second', freezes: true });
  expect(draftOf(proposal({ tagName: 'v2', pages: [] }))).toMatchObject({ title: 'v2', freezes: false });
  expect(draftOf(proposal({ commits: [] })).title).toBe('');
});

test('what the owner corrected is sent, and what the service would refuse untouched is left to the proposal', () => {
  const small = proposal({});
  const typed = { ...draftOf(small), pagesText: ' /a  /b,,/c ', date: '' };
  expect(acceptedProposal(typed, small)).toEqual({
    proposalKey: 'k',
    label: 'Second',
    freezeActive: true,
    affectedPrefixes: ['/a', '/b', '/c'],
  });

  const large = proposal({ pages: Array(51).fill('/page'), commits: [commit('x'.repeat(400))] });
  const accepted = acceptedProposal(draftOf(large), large);
  expect(accepted).not.toHaveProperty('affectedPrefixes');
  expect(accepted.label).toHaveLength(160);
});
