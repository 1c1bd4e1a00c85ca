/*
 * Lists a site's timeline notes and lets the owner add, edit and delete them. One draft state
 * decides whether the form is open and what it starts with; while it is set, adding and editing
 * are held back, but deletion is not. Saving and deletion run through the same act, whose busy
 * state disables the form and the entries' buttons. Each step waits for the one before: check or
 * confirm, call the service, tell the outcome, then close the form where that applies.
 */
import { Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { TimelineAnnotation } from '#shared/daemon-registry/timeline-annotations.ts';
import { NoticeBoard } from '../../../../acts/notice-board.tsx';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { inWords } from '../../../../bridge/in-words.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import type { ConfirmRequest } from '../../../../components/pieces/confirm-dialog.tsx';
import { NoticeBanners } from '../../../../components/pieces/notice-banners.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import type { LensProps } from '../../lenses.ts';
import { draftOf, NEW_NOTE, type NoteDraft, savedDraft } from './note-draft.ts';
import { NoteEntry } from './note-entry.tsx';
import { NoteForm } from './note-form.tsx';
import styles from './timeline-notes-panel.module.css';

const BUSY = 'The last change is still being made.';
const WRITING = 'A note is being written.';
/**
 * Fewer than the form lets a note have, so the question before a deletion may quote only its
 * beginning.
 */
const MOST_QUOTED = 120;

/** What the owner wrote beside the days. It tells by itself what came of its acts. */
export function TimelineNotesPanel({ siteUid }: LensProps) {
  // Notes is a component of its own so that its notice hooks run beneath the board.
  return (
    <NoticeBoard>
      <Notes siteUid={siteUid} />
    </NoticeBoard>
  );
}

function Notes({ siteUid }: LensProps) {
  // save and remove don't touch this list themselves; what they changed shows once it is read
  // again, for which the timeline domain is named here.
  const { data, error, loading } = useCall(
    'annotations.list',
    { siteUid },
    { siteUid, invalidateDomains: ['timeline'] },
  );
  // Null means that the form is closed. A new note has a draft as well, one whose id is null.
  const [draft, setDraft] = useState<NoteDraft | null>(null);
  const addButton = useRef<HTMLButtonElement>(null);
  const act = useAct('The note could not be saved.');
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const disabled = act.isBusy && BUSY;
  const notes = data?.annotations ?? [];

  /** What had the keyboard has gone, so it goes on from the button that is always there. */
  function close() {
    // The render has to be done before the focus moves: until the draft is gone, the add button
    // still carries its disabled reason. An ordinary state update would come after the focus call.
    flushSync(() => setDraft(null));
    addButton.current?.focus();
  }

  async function save(changed: NoteDraft) {
    notices.clear('notice');
    // Spaces alone count as no text, since savedDraft would trim them to nothing. The form stays
    // open with what was typed.
    if (!changed.text.trim()) return notices.fail('A note needs some text.');
    // A falsy result ends it here, before the word of success and before close, so a failed save
    // keeps the form open.
    if (!(await act.run(() => invoke('annotations.save', savedDraft(changed, siteUid))))) return;
    notices.tell(changed.id === null ? 'Note added.' : 'Note updated.');
    close();
  }

  // A form that holds a different note stays open after the deletion, with what was typed in it
  // and the focus left alone.
  async function remove(note: TimelineAnnotation) {
    if (!(await confirm(deletionOf(note)))) return;
    notices.clear('notice');
    if (!(await act.run(() => invoke('annotations.delete', { id: note.id })))) return;
    notices.tell('Note deleted.');
    // The form may hold the very note that is gone.
    if (draft === null || draft.id === note.id) close();
  }

  return (
    <Section
      title="Timeline Notes"
      aria-label="Timeline notes"
      actions={
        <Button
          ref={addButton}
          size="small"
          icon={Plus}
          disabled={draft !== null && WRITING}
          onClick={() => setDraft(NEW_NOTE)}
        >
          Add note
        </Button>
      }
    >
      <p className="small muted prose">
        A dated note on the chart. It stays out of the client report unless you tick that box.
      </p>
      <div className={styles.above}>
        <NoticeBanners unread={error && `Could not load the notes: ${inWords(error)}`} />
        {draft && <NoteForm start={draft} disabled={disabled} onSave={save} onCancel={close} />}
        {notes.length === 0 && !(error && !data) && (
          <p className="muted">{loading && !data ? 'Loading notes…' : 'No notes yet.'}</p>
        )}
      </div>
      {notes.length > 0 && (
        <ol className={styles.notes} data-complete="true">
          {notes.map((note) => (
            <NoteEntry
              key={note.id}
              note={note}
              disabled={disabled}
              cannotEdit={draft !== null && WRITING}
              onEdit={() => setDraft(draftOf(note))}
              onDelete={() => remove(note)}
            />
          ))}
        </ol>
      )}
      {dialog}
    </Section>
  );
}

function deletionOf({ date, text, clientVisible }: TimelineAnnotation): ConfirmRequest {
  // A text of 120 characters is quoted whole; one of 121 gets its first 120 and an ellipsis.
  const quoted = text.length > MOST_QUOTED ? `${text.slice(0, MOST_QUOTED)}…` : text;
  const reports = clientVisible ? ' and off client reports that have not been exported yet' : '';
  return {
    title: `Delete the note from ${formatCalendarDate(date)}?`,
    body: `The note “${quoted}” comes off the timeline${reports}.`,
    irreversible: 'A deleted note cannot be brought back; you would have to write it again.',
    confirmLabel: 'Delete note',
  };
}
