/*
 * Edits the two end dates as a draft and hands them on only when the form is submitted. Each
 * change replaces the draft, and the problem, the limit for the comparison and the sentence under
 * the buttons are worked out from it again on each render. Submitting turns a draft without a
 * problem into a choice for the owner; Cancel and Escape leave without one.
 */
import { type FormEvent, type KeyboardEvent, useState } from 'react';
import { isIsoDate } from '#shared/calendar-day.ts';
import { earliestComparisonEnd, earliestEnd } from '#shared/history/comparable-dates.ts';
import { offsetDay } from '#shared/history/history-metrics.ts';
import type { SiteHistory } from '#shared/history/site-history.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { type DateDraft, draftInWords, draftProblem } from './date-draft.ts';
import styles from './date-editor.module.css';
import { type HistoryChoice, historyChoice } from './history-choice.ts';

interface DateEditorProps {
  id: string;
  report: SiteHistory;
  choice: HistoryChoice;
  onApply(choice: HistoryChoice): void;
  onCancel(): void;
}

/** Sets the last day of the period, and of the one that it is compared with. */
export function DateEditor({ id, report, choice, onApply, onCancel }: DateEditorProps) {
  const { days, today, previous, current } = report;
  // The end date comes from the report, which has one even where the choice leaves it out. The
  // comparison comes from the choice, so null still means the days just before.
  const [draft, setDraft] = useState<DateDraft>({
    endDate: current.endDate,
    compareEndDate: choice.compareEndDate ?? null,
  });
  const { endDate, compareEndDate } = draft;
  const problem = draftProblem(draft, days, today);
  // 28 days to 2026-12-08 give 2026-11-10. While the end date is empty there is no limit, and
  // switching to custom dates starts from the end of the reported comparison instead.
  const latestComparison = isIsoDate(endDate) ? offsetDay(endDate, -days) : undefined;

  function apply(event: FormEvent) {
    // The browser would otherwise send the form itself and load a page.
    event.preventDefault();
    // A null comparison is dropped from the choice here, not passed on as null.
    if (!problem) onApply(historyChoice(days, endDate, compareEndDate));
  }
  function leaveWithEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    // Keeps the key from handlers further up, which could close something else as well.
    event.stopPropagation();
    onCancel();
  }

  return (
    <form
      id={id}
      aria-label="Custom dates"
      className={styles.editor}
      onSubmit={apply}
      onKeyDown={leaveWithEscape}
    >
      <TextField
        type="date"
        label="End date"
        required
        autoFocus
        min={earliestEnd(days)}
        max={today}
        value={endDate}
        onChange={(date) => setDraft({ ...draft, endDate: date })}
      />
      <SelectField
        label="Compare with"
        options={[
          { value: 'previous', label: `Previous ${plural(days, 'day')}` },
          { value: 'custom', label: 'Custom dates' },
        ]}
        value={compareEndDate === null ? 'previous' : 'custom'}
        onChange={(way) =>
          setDraft({
            endDate,
            compareEndDate: way === 'previous' ? null : (latestComparison ?? previous.endDate),
          })
        }
      />
      {compareEndDate !== null && (
        <TextField
          type="date"
          label="Comparison end date"
          required
          min={earliestComparisonEnd(days)}
          max={latestComparison}
          value={compareEndDate}
          onChange={(date) => setDraft({ endDate, compareEndDate: date })}
        />
      )}
      <div className={styles.actions}>
        <Button type="submit" disabled={problem !== null}>
          Apply dates
        </Button>
        <Button look="quiet" onClick={onCancel}>
          Cancel
        </Button>
      </div>
      {problem ? (
        <p role="alert" className="small down">
          {problem}
        </p>
      ) : (
        <p role="status" className="small muted">
          {draftInWords(draft, days)}
        </p>
      )}
    </form>
  );
}
