/*
 * Lets the owner write, save or remove the note on one month's report. Typing puts a draft, tagged
 * with its month, on the shared desk, and the field falls back on the saved words when there is no
 * draft. Saving sends the trimmed draft over the bridge, passes the answer up through onSaved and
 * then clears the draft.
 */
import { useId } from 'react';
import { monthInWords } from '#shared/month-in-words.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { TextAreaField } from '../../../../components/pieces/text-area-field.tsx';
import styles from './monthly.module.css';
import { useReportAct } from './use-report-act.ts';
import { useReportDesk } from './use-report-desk.ts';

interface ReportNoteProps {
  siteUid: string;
  /** The report's; empty until it is known */
  month: string;
  /** Undefined until it has been read: nobody writes over words that they haven't seen. */
  saved: string | null | undefined;
  /** Hears what is saved now. */
  onSaved: (note: string | null) => void;
}

const NOTE_MAX = 1500;

/** The owner's own words on one month's report. */
export function ReportNote({ siteUid, month, saved, onSaved }: ReportNoteProps) {
  const { note, change } = useReportDesk();
  const { run, running, isBusy } = useReportAct(siteUid);
  const notices = useNotices();
  const hintId = useId();
  // A draft counts for the month it was written in: with a draft for "2026-10" and month "2026-11"
  // this is null, and the saved note shows. An emptied field gives '', which is still a draft and
  // can be saved.
  const draft = note?.month === month ? note.text : null;
  const text = draft ?? saved ?? '';
  // A saved null and '' count as the same, so typing a word and deleting it again where no note
  // exists leaves nothing unsaved.
  const isUnsaved = draft !== null && draft !== (saved ?? '');

  const save = () =>
    run('note', async () => {
      const answer = await invoke('reports.saveNote', { siteUid, month, note: text.trim() });
      // The parent hears the answer before the draft is cleared, because the field shows saved as
      // soon as draft is null.
      onSaved(answer.note);
      // What was exported or checked is without these words.
      change({ note: null, lastExport: null, publishCheck: null });
      notices.tell(`Note ${answer.note === null ? 'removed' : 'saved'} for ${monthInWords(month)}.`);
    });
  const title = `Your note${month && ` for ${monthInWords(month)}`}`;
  return (
    <Section level={3} className={styles.note} aria-label="Note for this report" title={title}>
      <p id={hintId} className="muted small">
        Shown on the report under your name. Plain text; leave it empty to leave it out.
      </p>
      <TextAreaField
        label={title}
        layout="bare"
        describedBy={hintId}
        maxLength={NOTE_MAX}
        value={text}
        disabled={saved === undefined || running === 'note'}
        onChange={(text) => change({ note: { month, text } })}
      />
      <div className={styles.underNote}>
        <span className="muted small num">
          {text.length} / {NOTE_MAX}
          {isUnsaved && ' · Not saved: exports leave it out'}
        </span>
        <Button size="small" disabled={isBusy || draft === null || saved === undefined} onClick={save}>
          {running === 'note' ? 'Saving…' : 'Save note'}
        </Button>
      </div>
    </Section>
  );
}
