/*
 * Holds an editable copy of one proposal and sends it off as a release once the owner submits. The
 * copy starts from the proposal, each field writes back into it, and the pages and the freeze are
 * worked out anew from it on each render. The request goes through the caller's `run`, whose
 * answer decides whether the form closes or stays open with the typed text.
 */
import { type FormEvent, type KeyboardEvent, useState } from 'react';
import type { ReleaseProposal } from '#shared/daemon-registry/release-proposals.ts';
import { FREEZE_EXPLAINED } from '#shared/releases/route-freeze.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Panel } from '../../../../components/pieces/section.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import { useSite } from '../../../../components/site/site-queries.ts';
import { RELEASE_STAYS } from '../releases/release-draft.ts';
import { pagesMeant, releaseFreezeOn } from '../releases/release-pages.ts';
import { acceptedProposal, draftOf, TITLE_LENGTH, typedPages } from './proposal-draft.ts';
import styles from './release-proposals-panel.module.css';

interface AcceptProposalFormProps {
  proposal: ReleaseProposal;
  /**
   * The reason for the block, or false when the form may be used.
   */
  disabled: string | false;
  onClose: () => void;
  /**
   * Must resolve to true only when the work went through, as the form closes on that; the text the
   * work answers is for the caller to announce.
   */
  run: (work: () => Promise<string | null>) => Promise<boolean>;
}

/** Lets the owner correct a proposal before it is logged as a release. */
export function AcceptProposalForm({ proposal, disabled, onClose, run }: AcceptProposalFormProps) {
  // Made once per mounted form, so a refreshed proposal does not overwrite what was typed, and the
  // same object remains to compare the draft with.
  const [start] = useState(() => draftOf(proposal));
  const [draft, setDraft] = useState(start);
  const field = (key: 'title' | 'date' | 'pagesText') => ({
    value: draft[key],
    // Builds on the latest draft rather than the rendered one, so edits in quick succession do not
    // drop each other.
    onChange: (value: string) => setDraft((before) => ({ ...before, [key]: value })),
  });
  const pages = pagesMeant(useSite(proposal.siteUid).data, typedPages(draft));
  // The draft's choice stays null until the box is touched, so until then the pages are what this
  // has to go on, and the box can change as they are typed.
  const freezes = releaseFreezeOn(pages, draft.freezes);
  // Either the reason shown on the submit button or false. A title of spaces only counts as
  // missing.
  const needsTitle = !draft.title.trim() && 'A release needs a title.';

  /** Undoes the opening, while nothing would be lost with it. */
  function leaveUntouched({ key }: KeyboardEvent) {
    // Compared by reference: each edit makes a new object, so typing a letter and deleting it
    // again already keeps Escape from closing the form.
    if (key === 'Escape' && draft === start) onClose();
  }

  async function accept(event: FormEvent) {
    event.preventDefault();
    // Checked here too, so that submitting does not depend on the button's state alone.
    if (disabled || needsTitle) return;
    const isLogged = await run(async () => {
      // Sends the freeze as the box shows it, not the draft's own value, which may still be null.
      await invoke('releases.acceptProposal', acceptedProposal(draft, proposal, freezes));
      return 'Release logged.';
    });
    // After a failure the form stays, and the corrections with it.
    if (isLogged) onClose();
  }

  return (
    <Panel>
      <form
        aria-label="Accept the proposed release"
        className={styles.form}
        onSubmit={accept}
        onKeyDown={leaveUntouched}
      >
        <TextField label="Title" hint={RELEASE_STAYS} maxLength={TITLE_LENGTH} {...field('title')} />
        <TextField label="Release date" type="date" {...field('date')} />
        <TextField
          label="Pages (comma-separated)"
          placeholder="/services/, /pricing/"
          mono
          {...field('pagesText')}
        />
        <footer>
          <div data-tip={FREEZE_EXPLAINED}>
            <Checkbox
              label="Freeze these pages until the read-back date"
              hint={FREEZE_EXPLAINED}
              checked={freezes}
              onChange={(choice) => setDraft({ ...draft, freezes: choice })}
            />
          </div>
          <Button disabled={disabled} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" disabled={disabled || needsTitle}>
            Log release
          </Button>
        </footer>
      </form>
    </Panel>
  );
}
