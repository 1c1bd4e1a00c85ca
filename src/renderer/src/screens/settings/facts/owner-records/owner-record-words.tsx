/*
 * Holds the wording for deleting a fact, a proof item or a decision, and builds the question asked
 * first. A caller passes the record's kind and the service's finding to confirmRequest, which
 * looks up the words for that kind and lists the open Work Orders that rest on the record. Once
 * the record is gone, afterDelete gives the sentence to add to the notice. No state is kept here.
 */
import type { OwnerRecordDeleteResult, OwnerRecordKind } from '#shared/daemon-registry/owner-deletes.ts';
import type { ConfirmRequest } from '../../../../components/pieces/confirm-dialog.tsx';
import styles from '../facts.module.css';

interface OwnerRecordWords {
  call: 'facts.delete' | 'proof.delete' | 'facts.deleteDecision';
  noun: string;
  /** What stops relying on it */
  lost: string;
  /** How it comes back */
  again: string;
}

/**
 * The Record type demands an entry for each kind, so a new kind doesn't compile until its call and
 * words are written.
 */
export const OWNER_RECORDS: Readonly<Record<OwnerRecordKind, OwnerRecordWords>> = {
  fact: {
    call: 'facts.delete',
    noun: 'verified fact',
    lost: 'Work Order briefs and claim checks stop seeing it, so a claim that rests on it will no longer check out.',
    again: 'The fact is removed from this computer. You can add it again by hand.',
  },
  proof: {
    call: 'proof.delete',
    noun: 'proof item',
    lost: 'It no longer counts as proof of local work, so suburb pages and claims that rest on it lose that backing.',
    again:
      'The proof item is removed from this computer. You can add it again by hand or from a job-history CSV.',
  },
  decision: {
    call: 'facts.deleteDecision',
    noun: 'decision',
    lost: 'Work Order briefs stop carrying it, so agents no longer see it.',
    again: 'The decision is removed from the log. You can record it again.',
  },
};

/** Asks with what the service found to rest on the record. */
export function confirmRequest(kind: OwnerRecordKind, found: OwnerRecordDeleteResult): ConfirmRequest {
  // The noun is set in the middle of sentences, as in “Delete the proof item …?” and “Delete proof
  // item”, so it stays in lower case and has no article.
  const { noun, lost, again } = OWNER_RECORDS[kind];
  return {
    title: `Delete the ${noun} “${found.record.label}”?`,
    body: (
      <>
        <p>{lost} A line goes in the activity log.</p>
        <Reliances kind={kind} reliedOnBy={found.reliedOnBy} />
      </>
    ),
    irreversible: again,
    confirmLabel: `Delete ${noun}`,
    cancelLabel: 'Keep it',
  };
}

/** What is left to do when open Work Orders rested on a record that is gone. */
export function afterDelete(reliedOnBy: readonly object[]): string {
  // The text starts with a space because callers append it straight to a finished sentence. With
  // nothing relying on the record it is empty, so that sentence stands unchanged.
  return reliedOnBy.length > 0
    ? ' Check the Work Orders that relied on it before they are submitted again.'
    : '';
}

interface ReliancesProps extends Pick<OwnerRecordDeleteResult, 'reliedOnBy'> {
  kind: OwnerRecordKind;
}

function Reliances({ kind, reliedOnBy }: ReliancesProps) {
  if (reliedOnBy.length === 0) {
    // The sentence below speaks of facts and proof, which doesn't fit a decision, so a decision
    // that nothing rests on gets no paragraph.
    if (kind === 'decision') return null;
    return (
      <p className="muted">No open Work Order relies on it. Client reports never include facts or proof.</p>
    );
  }
  return (
    <>
      <p>
        <b className="strong">
          {reliedOnBy.length === 1
            ? 'An open Work Order relies on it:'
            : `${reliedOnBy.length} open Work Orders rely on it:`}
        </b>
      </p>
      <ul className={styles.reliances}>
        {reliedOnBy.map(({ id, title, reason }) => (
          <li key={id}>
            “{title}”. {reason}
          </li>
        ))}
      </ul>
    </>
  );
}
