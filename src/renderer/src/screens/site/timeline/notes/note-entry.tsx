/*
 * Shows one saved note as a list item and hands editing and deletion back to its caller. It keeps
 * no state; the caller's two reasons decide which of its buttons can be used.
 */
import type { TimelineAnnotation } from '#shared/daemon-registry/timeline-annotations.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { StatusBadge } from '../../../../components/pieces/status-badge.tsx';

interface NoteEntryProps {
  note: TimelineAnnotation;
  /** Why nothing can be done with it now */
  disabled: string | false;
  /** Why it can't be edited although it could be deleted */
  cannotEdit: string | false;
  onEdit: () => void;
  /**
   * Called at once on the click; asking whether the owner is sure is up to the caller.
   */
  onDelete: () => void;
}

/**
 * Edit gives the general reason before its own: while a change is being made, that is what it says
 * even if a note is being written too.
 */
export function NoteEntry({ note, disabled, cannotEdit, onEdit, onDelete }: NoteEntryProps) {
  const { date, text, siteUid, clientVisible, createdBy } = note;
  return (
    <li>
      <time dateTime={date} className="muted num">
        {formatCalendarDate(date)}
      </time>
      <div>
        <bdi>{text}</bdi>
        <p>
          {siteUid === null && <StatusBadge tone="neutral" icon="none" label="Every site" />}
          {clientVisible && <StatusBadge tone="data" icon="none" label="In the client report" />}
          <span>by {createdBy}</span>
        </p>
      </div>
      <Button look="quiet" size="small" disabled={disabled || cannotEdit} onClick={onEdit}>
        Edit
      </Button>
      <Button
        look="quiet"
        size="small"
        aria-label={`Delete the note from ${date}`}
        disabled={disabled}
        onClick={onDelete}
      >
        Delete
      </Button>
    </li>
  );
}
