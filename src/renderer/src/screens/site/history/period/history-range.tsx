/*
 * Shows which period is on screen and offers the ways to change it. The dates belong to the owner:
 * a control builds a new choice and passes it to onApply, and only whether the editor is open is
 * kept here. Moving by a period and opening the editor need the report, while the length can be
 * changed without it.
 */
import { CalendarDays, ChevronLeft, ChevronRight } from 'lucide-react';
import { type ReactNode, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { windowLabel } from '#shared/history/history-metrics.ts';
import { periodEnding } from '#shared/history/periods.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Button, IconButton } from '../../../../components/pieces/button.tsx';
import { Choice } from '../../../../components/pieces/choice.tsx';
import { DateEditor } from './date-editor.tsx';
import { canTurn, type HistoryChoice, historyChoice, spans, turned, withLength } from './history-choice.ts';
import styles from './history-range.module.css';

interface HistoryRangeProps {
  /** Absent until it is read. */
  report: SiteHistory | undefined;
  choice: HistoryChoice;
  onApply(choice: HistoryChoice): void;
  /** What a link to these dates names them by */
  focus: string;
  /**
   * Gives the owner the bar's element, which code can focus although it is no tab stop.
   */
  bar: RefObject<HTMLDivElement | null>;
  /** Stands beside the lengths. */
  children: ReactNode;
}

const LENGTHS = spans.map((days) => ({ value: days, label: `${days}d`, tip: plural(days, 'day') }));
/** Said instead of taking a button from the keyboard that was just pressed. */
const UNREAD = 'These dates haven’t been read yet.';

/** Moves through time: by whole periods, or to dates of one's own. */
export function HistoryRange({ report, choice, onApply, focus, bar, children }: HistoryRangeProps) {
  // The editor needs the report too: if that goes absent, an open editor is removed along with its
  // draft.
  const [isOpen, setIsOpen] = useState(false);
  const dates = useRef<HTMLButtonElement>(null);
  // Ties the dates button to the form that it opens.
  const editorId = useId();

  // Dates are also chosen elsewhere: a day in the drawing, or the way back from it.
  useEffect(() => setIsOpen(false), [choice]);

  // The focused field goes away with the editor, so focus returns to the button that opened it
  // instead of being lost.
  function closeEditor() {
    setIsOpen(false);
    dates.current?.focus();
  }
  /** The button for it goes as well. */
  function showLatest() {
    // Keeps the length alone, so both dates are left out of the new choice.
    onApply(historyChoice(choice.days));
    dates.current?.focus();
  }
  // Counts from the dates in the report, since the choice may have none; without a report nothing
  // happens.
  const turn = (by: -1 | 1) => report && onApply(turned(choice, report, by));
  // False lets the button work; a text is the reason why it doesn't. A missing report is checked
  // first, because the limits can't be worked out without it.
  const refusal = (by: -1 | 1, atEnd: string) => (report ? !canTurn(report, by) && atEnd : UNREAD);
  // Lets a chosen end date be shown before its report is there: 2026-12-08 over 28 days already
  // gives the period from 11 Nov. A choice without an end date has nothing to show yet.
  const chosen = choice.endDate && periodEnding(choice.endDate, choice.days);
  const period = report?.current ?? chosen;
  const shown = period ? windowLabel(period) : 'Choose dates';

  return (
    <>
      <div ref={bar} data-focus={focus} tabIndex={-1} className={styles.bar}>
        <h2 className="head">Site history</h2>
        <Choice
          label="Period length"
          options={LENGTHS}
          value={choice.days}
          onChange={(days) => onApply(withLength(choice, days))}
        />
        {children}
        <div className={styles.turn}>
          <IconButton
            icon={ChevronLeft}
            size="small"
            label="Previous period"
            tip="Move both periods back"
            disabled={refusal(-1, 'There are no earlier dates.')}
            onClick={() => turn(-1)}
          />
          <Button
            ref={dates}
            size="small"
            icon={CalendarDays}
            aria-label="Choose dates and comparison"
            aria-description={shown}
            aria-expanded={isOpen}
            aria-controls={editorId}
            disabled={!report && UNREAD}
            onClick={() => setIsOpen(!isOpen)}
          >
            <span className="num">{shown}</span>
          </Button>
          <IconButton
            icon={ChevronRight}
            size="small"
            label="Next period"
            tip="Move both periods forward"
            disabled={refusal(1, 'The next period isn’t over yet.')}
            onClick={() => turn(1)}
          />
          {(choice.endDate || choice.compareEndDate) && (
            <Button look="quiet" size="small" onClick={showLatest}>
              Latest
            </Button>
          )}
        </div>
      </div>
      {isOpen && report && (
        <DateEditor
          id={editorId}
          report={report}
          choice={choice}
          onApply={(next) => {
            // The effect above also closes the editor when the choice changes, but it doesn't
            // bring the focus back.
            closeEditor();
            onApply(next);
          }}
          onCancel={closeEditor}
        />
      )}
    </>
  );
}
