/*
 * Draws the buttons at the end of an Inbox row. An open entry gets its primary action, snooze and
 * dismiss; one that was put aside gets only a way back. Dismiss and restore go through
 * useDecisions, while the primary action and the unfolding of the snooze choices go through the
 * acts that the rows share.
 */
import { Clock, Undo2, X } from 'lucide-react';
import { dismissRefusal } from '#shared/inbox/decision-limits.ts';
import { useNotices } from '../../../acts/notices.ts';
import { Button, IconButton } from '../../../components/pieces/button.tsx';
import { useDecisions } from '../actions/use-decisions.ts';
import styles from './entry-row.module.css';
import type { EntryRowProps } from './entry-row.tsx';

const DISMISS_BLOCKED = 'Data has stopped, so this can be snoozed but not dismissed until it is fixed.';

interface EntryButtonsProps extends EntryRowProps {
  /** The entry's title as it is shown */
  title: string;
  /**
   * EntryRow gives -1 for the open entries that aren't selected, which takes their buttons out of
   * the Tab order.
   */
  tabIndex: number;
}

/** The entry's one primary action, and what else can become of it. */
export function EntryButtons({ title, tabIndex, ...props }: EntryButtonsProps) {
  const { entry, acts, isOpen, isSelected, parts } = props;
  const { key, action, canDismiss, label } = entry;
  const notices = useNotices();
  const { dismiss, restore, isBusy } = useDecisions(key, acts);
  // This return has to stay below the hooks above, since isOpen can change while the row is
  // mounted.
  if (!isOpen)
    return (
      <div className={styles.buttons}>
        <Button
          size="small"
          look={isSelected ? undefined : 'quiet'}
          icon={Undo2}
          aria-label={`Restore to the Inbox: ${title}`}
          disabled={isBusy && 'This is being saved.'}
          onClick={() => restore(entry.title)}
        >
          Restore
        </Button>
      </div>
    );

  // The button is marked with aria-disabled, which leaves it focusable and by itself doesn't stop
  // a click. So canDismiss is tested here, and a refused click is answered with the reason.
  function dismissOrRefuse() {
    // The decision is given the entry's full title, not the shortened one used in the labels.
    if (canDismiss) void dismiss(entry.title);
    else notices.fail(dismissRefusal(label));
  }
  // Only the answer_question action unfolds something in the row, so for other commands
  // aria-expanded is undefined and React leaves the attribute out.
  return (
    <div className={styles.buttons}>
      <Button
        size="small"
        look={isSelected ? 'primary' : 'quiet'}
        arrow
        aria-label={`${action.label}: ${title}`}
        aria-expanded={action.command === 'answer_question' ? parts.includes('answer') : undefined}
        data-opens="answer"
        data-primary=""
        tabIndex={tabIndex}
        onClick={() => acts.run(entry)}
      >
        {action.label}
      </Button>
      <span className={styles.later}>
        <IconButton
          icon={Clock}
          size="small"
          label={`Snooze: ${title}`}
          tip="Snooze"
          aria-expanded={parts.includes('snooze')}
          data-opens="snooze"
          tabIndex={tabIndex}
          onClick={() => acts.toggle('snooze', key)}
        />
        {/* It stays within reach, to say why an entry can't be dismissed. */}
        <IconButton
          icon={X}
          size="small"
          label={`Dismiss: ${title}`}
          tip={canDismiss ? 'Dismiss' : DISMISS_BLOCKED}
          aria-disabled={!canDismiss || isBusy}
          tabIndex={tabIndex}
          onClick={dismissOrRefuse}
        />
      </span>
    </div>
  );
}
