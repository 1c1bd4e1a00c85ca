/*
 * Edits a copy of a note draft, new or saved, and gives the whole draft to its caller on submit.
 * Nothing leaves the form before that, so cancelling needs no undoing. Whether the text is
 * acceptable, and how the draft is sent, is settled by the caller.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { Button } from '../../../../components/pieces/button.tsx';
import { Panel } from '../../../../components/pieces/section.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import type { NoteDraft } from './note-draft.ts';
import styles from './timeline-notes-panel.module.css';

/**
 * Holds back typing, but does not shorten a longer text the form starts with. The counter and
 * maxLength both count UTF-16 units, so most emoji take two or more.
 */
const MOST_CHARACTERS = 280;

interface NoteFormProps {
  start: NoteDraft;
  /** Why nothing can be saved now */
  disabled: string | false;
  onSave: (draft: NoteDraft) => void;
  onCancel: () => void;
}

export function NoteForm({ start, disabled, onSave, onCancel }: NoteFormProps) {
  // start is read on the first render only. Another draft needs a newly mounted form; a changed
  // prop would leave the fields as they are.
  const [draft, setDraft] = useState(start);
  const textField = useRef<HTMLInputElement>(null);
  // Merges into the latest state, so two changes before a render don't undo each other.
  const change = (part: Partial<NoteDraft>) => setDraft((before) => ({ ...before, ...part }));
  const isNew = start.id === null;
  useEffect(() => textField.current?.focus(), []);

  function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    onSave(draft);
  }

  return (
    <Panel>
      <form aria-label={isNew ? 'Add a note' : 'Edit the note'} className={styles.form} onSubmit={save}>
        <TextField
          type="date"
          label="Date (blank is today)"
          value={draft.date}
          onChange={(date) => change({ date })}
        />
        <TextField
          ref={textField}
          label={`Note (${draft.text.length}/${MOST_CHARACTERS})`}
          placeholder="Google core update"
          maxLength={MOST_CHARACTERS}
          autoComplete="off"
          value={draft.text}
          onChange={(text) => change({ text })}
        />
        <footer>
          <Checkbox
            label="Show on every site's timeline"
            checked={draft.isOnEverySite}
            onChange={(isOnEverySite) => change({ isOnEverySite })}
          />
          <Checkbox
            label="Show in the client report"
            checked={draft.clientVisible}
            onChange={(clientVisible) => change({ clientVisible })}
          />
          <Button disabled={disabled} onClick={onCancel} data-offline-ok="">
            Cancel
          </Button>
          <Button type="submit" disabled={disabled}>
            {isNew ? 'Add note' : 'Save note'}
          </Button>
        </footer>
      </form>
    </Panel>
  );
}
