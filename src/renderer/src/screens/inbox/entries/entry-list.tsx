import { useId } from 'react';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { ignoreSecondClick } from '../../../acts/ignore-second-click.ts';
import type { EntryPart, InboxPosition } from '../inbox-position.ts';
import styles from './entry-list.module.css';
import { type EntryActs, EntryRow } from './entry-row.tsx';

interface EntryListProps extends Pick<InboxPosition, 'view' | 'selected' | 'opened'> {
  label: string;
  entries: readonly InboxEntry[];
  acts: EntryActs;
  /** All entries of the view were read. */
  isComplete: boolean;
}

const NO_PARTS: readonly EntryPart[] = [];

/** The queue itself. Its heading is for screen readers, which go by headings. */
export function EntryList({ entries, acts, view, selected, opened, ...props }: EntryListProps) {
  const headingId = useId();
  return (
    <>
      <h2 id={headingId} className="unseen">
        {props.label}
      </h2>
      <ol
        className={styles.entries}
        aria-labelledby={headingId}
        data-complete={props.isComplete}
        onClickCapture={ignoreSecondClick}
      >
        {entries.map((entry, at) => (
          <EntryRow
            key={entry.key}
            entry={entry}
            acts={acts}
            isOpen={view === 'open'}
            isSelected={entry.key === selected.key}
            isFirst={view === 'open' && at > 0 && entries[at - 1]!.severity !== entry.severity}
            parts={partsOf(entry, opened)}
          />
        ))}
      </ol>
    </>
  );
}

/** The same empty list for all that are closed: they needn't be drawn again. */
function partsOf({ key }: InboxEntry, opened: InboxPosition['opened']): readonly EntryPart[] {
  const parts = opened.filter((other) => other.key === key).map(({ part }) => part);
  return parts.length > 0 ? parts : NO_PARTS;
}
