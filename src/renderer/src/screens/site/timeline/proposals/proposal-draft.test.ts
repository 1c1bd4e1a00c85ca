/*
 * Pins down how a proposal becomes a draft and how a draft becomes the request that accepts it,
 * with the limits on title and pages. Each case goes through the real functions on a small made-up
 * proposal.
 */
import { expect, test } from 'vitest';
import type { ReleaseProposal } from '#shared/daemon-registry/release-proposals.ts';
import { acceptedProposal, draftOf } from './proposal-draft.ts';

const commit = (subject: string) => ({ sha: 'a'.repeat(40), date: '2026-12-01', subject });

/**
 * Fields in `part` win over the defaults. The cast lets the fixture leave out fields that these
 * functions do not read.
 */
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

test('a proposal is titled by its tag or last commit', () => {
  expect(draftOf(proposal({})).title).toBe('Second');
  expect(draftOf(proposal({ tagName: 'v2' })).title).toBe('v2');
  expect(draftOf(proposal({ commits: [] })).title).toBe('');
});

test('what the owner corrected is sent, and what the service would refuse untouched is left to the proposal', () => {
  const small = proposal({});
  // Stray spaces, a doubled comma and a missing space must still give three paths, and an emptied
  // date must drop out of the request.
  const typed = { ...draftOf(small), pagesText: ' /a  /b,,/c ', date: '' };
  expect(acceptedProposal(typed, small, true)).toEqual({
    proposalKey: 'k',
    label: 'Second',
    freezeActive: true,
    affectedPrefixes: ['/a', '/b', '/c'],
  });

  // One page over the limit of 50, and a subject well over the title's 160 characters.
  const large = proposal({ pages: Array(51).fill('/page'), commits: [commit('x'.repeat(400))] });
  const accepted = acceptedProposal(draftOf(large), large, true);
  expect(accepted).not.toHaveProperty('affectedPrefixes');
  expect(accepted.label).toHaveLength(160);
});
