/*
 * Draws one proposed release as a list item: its day, commits and pages, with buttons to accept or
 * dismiss it. Which proposal is being accepted is decided by the parent through `acceptedKey`; the
 * entry whose key matches opens the form beneath its commits. Accepting therefore only reports the
 * key upwards, and the logging itself happens in the form, through the parent's `run`.
 */
import { useRef } from 'react';
import type { ReleaseProposal } from '#shared/daemon-registry/release-proposals.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { AcceptProposalForm } from './accept-proposal-form.tsx';
import styles from './release-proposals-panel.module.css';

/**
 * Longer lists are cut here and the rest is counted: 8 commits show 5 and "and 3 more".
 */
const SHOWN_COMMITS = 5;

interface ProposalEntryProps {
  proposal: ReleaseProposal;
  /** Why nothing can be done with it now */
  disabled: string | false;
  /** The one proposal that is being accepted */
  acceptedKey: string | null;
  /**
   * Takes this proposal's key to open its form, and null to close it.
   */
  onAccept: (key: string | null) => void;
  onDismiss: () => void;
  run: (work: () => Promise<string | null>) => Promise<boolean>;
}

export function ProposalEntry({ proposal, disabled, acceptedKey, ...props }: ProposalEntryProps) {
  const { proposalKey, releaseDate, commits, firstCommit, lastCommit, deployRef } = proposal;
  // A proposal grouped by tag but without a tag name reads just "tag", as the trailing space is
  // trimmed.
  const grouping = proposal.grouping === 'tag' ? `tag ${proposal.tagName ?? ''}`.trim() : 'one day';
  const opener = useRef<HTMLButtonElement>(null);
  // Holds for this entry too while its own form is open, so Accept cannot be pressed again.
  // Dismiss is not held back by it.
  const isOther = acceptedKey !== null && 'A proposal is being accepted.';
  return (
    <li data-focus={inboxFocus.releaseProposal(proposalKey)}>
      <header>
        <div>
          <h3 className="strong">
            {formatCalendarDate(releaseDate)} · {plural(commits.length, 'commit')} ({grouping})
          </h3>
          <p className="mono muted">
            {firstCommit.slice(0, 7)}..{lastCommit.slice(0, 7)} on {deployRef}
          </p>
        </div>
        <Button
          ref={opener}
          size="small"
          disabled={disabled || isOther}
          onClick={() => props.onAccept(proposalKey)}
        >
          Accept
        </Button>
        <Button size="small" look="quiet" disabled={disabled} onClick={props.onDismiss}>
          Dismiss
        </Button>
      </header>
      <ul className={styles.commits}>
        {commits.slice(0, SHOWN_COMMITS).map(({ sha, subject }) => (
          <li key={sha}>
            <span className="mono muted">{sha.slice(0, 7)}</span> <bdi>{subject}</bdi>
          </li>
        ))}
        {commits.length > SHOWN_COMMITS && (
          <li className="muted">and {commits.length - SHOWN_COMMITS} more</li>
        )}
      </ul>
      <p className="small muted">{pagesLine(proposal)}</p>
      {acceptedKey === proposalKey && (
        <AcceptProposalForm
          proposal={proposal}
          disabled={disabled}
          onClose={() => {
            props.onAccept(null);
            // The field that had the focus goes away with the form, so focus returns to the button
            // that opened it, without moving the page.
            opener.current?.focus({ preventScroll: true });
          }}
          run={props.run}
        />
      )}
    </li>
  );
}

/**
 * Files that could not be tied to a page are mentioned only beside pages that were found. With no
 * pages the line says "unknown", whatever the count of such files.
 */
function pagesLine({ pages, unmappedFiles }: ReleaseProposal): string {
  if (pages.length === 0) return 'Pages: unknown (not guessed)';
  const others = ` · ${plural(unmappedFiles, 'other changed file')} could not be tied to a page`;
  return `Pages: ${pages.join(', ')}${unmappedFiles > 0 ? others : ''}`;
}
