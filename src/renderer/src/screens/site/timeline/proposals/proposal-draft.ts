/*
 * Turns a proposal into editable text and that text back into the input for accepting it. Pages
 * travel as one comma-separated string, which is built the same way for the draft and for the
 * later check of whether the owner changed it.
 */
import type { BridgeInput } from '#bridge/bridge-types.ts';
import { cutText } from '#shared/cut-text.ts';
import type { ReleaseProposal } from '#shared/daemon-registry/release-proposals.ts';

/** A proposal as the owner corrects it */
export interface ProposalDraft {
  key: string;
  title: string;
  date: string;
  pagesText: string;
  /** Null until the owner has chosen */
  freezes: boolean | null;
}

export const TITLE_LENGTH = 160;
const MOST_PAGES = 50;
const PAGE_LENGTH = 300;

/**
 * A tag names the draft first, then the subject of the last commit; with neither, the title is
 * empty.
 */
export function draftOf(proposal: ReleaseProposal): ProposalDraft {
  const { proposalKey, tagName, commits, releaseDate } = proposal;
  return {
    key: proposalKey,
    // A commit's subject can be of any length.
    title: cutText(tagName || (commits.at(-1)?.subject ?? ''), TITLE_LENGTH),
    date: releaseDate,
    pagesText: pagesTextOf(proposal),
    freezes: null,
  };
}

/**
 * Spaces, line breaks and commas all separate, and empty pieces are dropped: " /a  /b,,/c " gives
 * /a, /b and /c.
 */
export function typedPages({ pagesText }: ProposalDraft): string[] {
  return pagesText.split(/[\s,]+/).filter(Boolean);
}

/** Left out, the proposal's own date and pages count. */
export function acceptedProposal(
  draft: ProposalDraft,
  proposal: ReleaseProposal,
  freezeActive: boolean,
): BridgeInput<'releases.acceptProposal'> {
  const pages = typedPages(draft);
  const isTooMuch = pages.length > MOST_PAGES || pages.some(({ length }) => length > PAGE_LENGTH);
  // 51 untouched pages are left out, so the proposal's own list counts. Once edited, the list is
  // sent even if it is too long. An emptied field is sent as an empty list, which is not the same
  // as leaving it out.
  const leavesPages = isTooMuch && draft.pagesText === pagesTextOf(proposal);
  return {
    proposalKey: draft.key,
    label: draft.title.trim(),
    freezeActive,
    ...(draft.date && { releaseDate: draft.date }),
    ...(!leavesPages && { affectedPrefixes: pages }),
  };
}

function pagesTextOf({ pages }: ReleaseProposal): string {
  return pages.join(', ');
}
