/*
 * Draws one Inbox entry as a list item: its site and kind, its story with whatever is unfolded,
 * and its buttons. The row keeps no state of its own; selection and unfolded parts come in as
 * props, and clicks and focus go back through the shared acts with the entry's key. The parent
 * then passes new props to the rows concerned. That only spares the other rows if the acts and the
 * parts keep their identity between draws.
 */
import { CircleQuestionMark, Zap } from 'lucide-react';
import { memo, useEffect, useRef } from 'react';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { parseQuestionKey } from '#shared/inbox/question-key.ts';
import { formatCalendarDate } from '../../../components/format/dates.ts';
import { IconButton } from '../../../components/pieces/button.tsx';
import { Mark } from '../../../components/pieces/mark.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { WorkOrderAnswerForm } from '../../../components/work-orders/work-order-answer-form.tsx';
import type { AfterDecision } from '../actions/use-decisions.ts';
import type { EntryPart } from '../inbox-position.ts';
import { PRIORITY_LABELS } from '../overview/priorities.ts';
import { DecisionNote } from './decision-note.tsx';
import { EntryButtons } from './entry-buttons.tsx';
import { EntryDetail } from './entry-detail.tsx';
import { EntryPages } from './entry-pages.tsx';
import styles from './entry-row.module.css';
import { kindTone } from './kind-tone.ts';
import { SnoozeChoices } from './snooze-choices.tsx';

/** What can be done in the rows. They share it, so that a change in one draws only that one again. */
export interface EntryActs extends AfterDecision {
  /**
   * Called whenever focus enters a row, so it should be cheap and harmless to repeat for the key
   * already selected.
   */
  select: (key: string) => void;
  toggle: (part: EntryPart, key: string) => void;
  /** The entry's one primary action */
  run: (entry: InboxEntry) => void;
}

export interface EntryRowProps {
  entry: InboxEntry;
  acts: EntryActs;
  /** It is open, and neither snoozed nor dismissed. */
  isOpen: boolean;
  isSelected: boolean;
  /** The first of its priority */
  isFirst: boolean;
  /** What of it is unfolded */
  parts: readonly EntryPart[];
}

/**
 * memo compares the props one by one by identity. An acts object or parts array made anew would
 * redraw the row even with equal content, which is why EntryList passes one constant empty array
 * for closed rows.
 */
export const EntryRow = memo(function EntryRow(props: EntryRowProps) {
  const { entry, acts, parts, isSelected } = props;
  const { ref, key, severity, kind, label } = entry;
  const isQuickWin = kind === 'quick_win';
  // "Quick win: Add a title" becomes "Add a title", as the badge already shows the kind. Only the
  // shown title is shortened; the entry keeps its own.
  const title = isQuickWin ? entry.title.replace(/^quick win:\s*/i, '') : entry.title;
  const site = entry.site_name ?? 'Workspace';
  const priority = `${PRIORITY_LABELS[severity]} priority`;
  // The question is read out of the entry's key, and only while the answer part is unfolded. A
  // null result draws no form.
  const question = parts.includes('answer') ? parseQuestionKey(key) : null;
  // J and K lead to the others. So it is a few steps from any entry to the messages above and the filters beside.
  const tabIndex = props.isOpen && !isSelected ? -1 : 0;
  const row = useRef<HTMLLIElement>(null);
  // What opens below the edge of the page comes into view.
  useEffect(() => {
    // Runs when the number of unfolded parts changes, and on mounting if some are unfolded
    // already. "nearest" scrolls as little as possible, and not at all when the row is in full
    // view.
    if (parts.length > 0) row.current?.scrollIntoView({ block: 'nearest' });
  }, [parts.length]);
  // With tabIndex -1 the item can be focused by script but is passed over by Tab. React's focus
  // events bubble, so focusing any control inside the row selects the entry too.
  return (
    <li
      ref={row}
      className={styles.entry}
      data-priority={severity}
      data-first={props.isFirst ? '' : undefined}
      aria-label={`${priority}. ${site}. ${label}. ${title}`}
      aria-current={isSelected || undefined}
      tabIndex={-1}
      onFocus={() => acts.select(key)}
    >
      <span className={styles.mark} role="img" aria-label={priority} data-tip={priority}>
        <Mark shape={severity} />
      </span>
      <div className={styles.facts}>
        <span className={`clip ${entry.site_name ? '' : 'muted'}`}>{site}</span>
        <span className={styles.kind}>
          {isQuickWin && <Zap />}
          <StatusBadge
            tone={kindTone(entry)}
            label={label}
            icon={isQuickWin ? 'none' : kind === 'freeze_active' ? 'freeze' : 'auto'}
          />
          <IconButton
            icon={CircleQuestionMark}
            label={`What this means: ${title}`}
            tip={entry.meaning}
            aria-expanded={parts.includes('meaning')}
            data-opens="meaning"
            tabIndex={tabIndex}
            onClick={() => acts.toggle('meaning', key)}
          />
          {entry.due_date && <span className={styles.due}>Due {formatCalendarDate(entry.due_date)}</span>}
        </span>
      </div>
      <div className={styles.story}>
        <h3>{title}</h3>
        <EntryDetail kind={kind} detail={entry.detail} />
        {parts.includes('meaning') && <p className={styles.meaning}>{entry.meaning}</p>}
        <EntryPages
          entry={entry}
          tabIndex={tabIndex}
          isOpen={parts.includes('pages')}
          onToggle={() => acts.toggle('pages', key)}
        />
        {question && (
          <div ref={focusField} className={styles.answer}>
            <WorkOrderAnswerForm
              {...question}
              idPrefix={`inbox-${ref}`}
              onAnswered={() => acts.closeEntry(key)}
            />
          </div>
        )}
        <DecisionNote entry={entry} />
        {parts.includes('snooze') && <SnoozeChoices entry={entry} after={acts} />}
      </div>
      <EntryButtons {...props} title={title} tabIndex={tabIndex} />
    </li>
  );
});

/** Whoever opens the form wants to write. */
function focusField(form: HTMLElement | null) {
  // React calls this ref with the element when the form appears and with null when it goes, hence
  // the optional chaining. It stands outside the component so that its identity is stable; an
  // inline function would run on each draw and pull the focus back to the textarea.
  form?.querySelector('textarea')?.focus();
}
