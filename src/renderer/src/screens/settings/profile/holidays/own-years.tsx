/*
 * Shows the years of holidays that the owner added and lets each be removed after a question. The
 * rows come from the parent and no copy is kept here, so a removed year goes away when the parent
 * passes a new list. Removal runs through the parent's act, then posts a notice and tells the
 * parent.
 */
import type { OwnHolidayYear } from '#shared/daemon-registry/holidays.ts';
import { HOLIDAY_REGION_LABELS } from '#shared/holiday-regions.ts';
import { useNotices } from '../../../../acts/notices.ts';
import type { Act } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { formatCalendarDate } from '../../../../components/format/dates.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import styles from './holidays.module.css';

interface OwnYearsProps {
  years: readonly OwnHolidayYear[];
  /**
   * The parent's own act, so the remove buttons are disabled while dates are being checked or
   * saved too.
   */
  act: Act;
  /**
   * Called after a removal has succeeded, so that the parent can drop a preview that may no longer
   * be right.
   */
  onRemoved: () => void;
}

/** The lists that the owner added, of every state and territory. */
export function OwnYears({ years, act, onRemoved }: OwnYearsProps) {
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  // Stands after the hooks, which React needs called in the same order whether or not there are
  // years.
  if (years.length === 0) return null;

  // Region and year are all that identifies the list to remove; the other two fields serve the
  // wording of the question.
  async function remove({ region, year, holidays, supersededByBundled }: OwnHolidayYear) {
    const list = `${HOLIDAY_REGION_LABELS[region]} ${year}`;
    const isMeant = await confirm({
      title: `Remove your dates for ${list}?`,
      body: `The ${plural(holidays.length, 'date')} you added for ${list} come off every timeline${
        supersededByBundled
          ? '. Official data for this year is bundled, so nothing changes on the chart.'
          : `, and ${list} goes back to having no holiday data.`
      }`,
      irreversible: 'To show them again you would have to add the dates again.',
      confirmLabel: 'Remove dates',
      cancelLabel: 'Keep them',
    });
    // Declining leaves everything as it was, including any earlier notice.
    if (!isMeant) return;
    notices.clear('notice');
    await act.run(async () => {
      // The notice uses the count from the answer rather than the one on screen. If the call
      // rejects, neither the notice nor onRemoved follows.
      const { removed } = await invoke('holidays.remove', { region, year });
      notices.tell(`Removed your ${plural(removed, 'date')} for ${list}.`);
      onRemoved();
    });
  }
  return (
    <>
      <ul aria-label="Dates you added" className={styles.years}>
        {years.map((own) => {
          const list = `${HOLIDAY_REGION_LABELS[own.region]} ${own.year}`;
          return (
            <li key={list}>
              <p>
                <b className="strong">{list}</b>: {plural(own.holidays.length, 'date')}, added by you on{' '}
                {formatCalendarDate(own.addedOn)}
                {own.note && ` (${own.note})`}.
                {own.supersededByBundled &&
                  ' Official data for this year is now bundled and is shown instead.'}
              </p>
              <Button
                size="small"
                look="quiet"
                aria-label={`Remove your dates for ${list}`}
                disabled={act.isBusy && 'The dates are being changed.'}
                onClick={() => remove(own)}
              >
                Remove
              </Button>
            </li>
          );
        })}
      </ul>
      {dialog}
    </>
  );
}
