import type { ComponentProps, FocusEvent } from 'react';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { type Inspectable, inspectableKey } from '../entries/inspectable.ts';
import type { Inspection } from '../use-inspection.ts';
import styles from './entry-rows.module.css';

/** What makes the rows of a table inspectable: by a press, by the lens's keys, and by links from elsewhere. */
export function entryRows({ selected, select, inspect }: Inspection) {
  return {
    rowKey: inspectableKey,
    rowProps(entry: Inspectable): ComponentProps<'tr'> {
      const focus = focusOf(entry);
      return {
        className: styles.row,
        tabIndex: -1,
        'aria-current': entry === selected || undefined,
        ...(focus && { 'data-focus': focus }),
        onClick: () => inspect(entry),
        onFocus: (event) => {
          showWhole(event);
          select(entry);
        },
      };
    },
  };
}

interface EntryNameProps {
  entry: Inspectable;
  name: string;
  /** For screen readers, where the name alone is not enough */
  label?: string;
  inspection: Inspection;
}

/** Opens the entry; its row does so on a press. */
export function EntryName({ entry, name, label, inspection }: EntryNameProps) {
  const { selected, inspectorOpen } = inspection;
  return (
    <button
      type="button"
      className={styles.name}
      title={name}
      aria-label={label}
      aria-expanded={inspectorOpen && entry === selected}
    >
      {name}
    </button>
  );
}

function focusOf(entry: Inspectable): string | null {
  switch (entry.kind) {
    case 'quick_win':
      return inboxFocus.quickWin(entry.item.query, entry.item.pageUrl);
    case 'cannibalisation':
      return inboxFocus.sharedSearch(entry.item.query);
    case 'finding':
      return entry.item.url && inboxFocus.finding(entry.item.title, entry.item.url);
  }
}

/** The browser only brings the control itself into view. */
function showWhole({ target, currentTarget }: FocusEvent<HTMLElement>): void {
  if (target !== currentTarget && target.matches(':focus-visible')) {
    currentTarget.scrollIntoView({ block: 'nearest', behavior: 'instant' });
  }
}
