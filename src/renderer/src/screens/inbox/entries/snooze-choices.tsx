/*
 * Offers preset lengths and a date of one's own for snoozing one entry. Both ways end in the same
 * snooze call, which gets the entry's title and the end of the snooze, and both wait while a
 * decision is being saved. The date field starts at tomorrow by the local calendar.
 */
import { useState } from 'react';
import { addDays } from '#shared/calendar-day.ts';
import type { InboxEntry } from '#shared/daemon-registry/outputs/inbox.ts';
import { snoozeLimit } from '#shared/inbox/decision-limits.ts';
import { localCalendarDay } from '../../../components/format/dates.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { SNOOZE_PRESETS, snoozeForDays, snoozeUntilDay } from '../actions/snooze.ts';
import { type AfterDecision, useDecisions } from '../actions/use-decisions.ts';
import styles from './entry-row.module.css';

interface SnoozeChoicesProps {
  entry: InboxEntry;
  after: AfterDecision;
}

/** For how long an entry is put off. */
export function SnoozeChoices({ entry, after }: SnoozeChoicesProps) {
  const { snooze, isBusy } = useDecisions(entry.key, after);
  // The raw value of the date field, empty until a day is picked.
  const [day, setDay] = useState('');
  // Worked out anew on each render. While it is falsy the date button is disabled, and the click
  // handler checks it once more before it snoozes.
  const dayStart = snoozeUntilDay(day);
  // Presets beyond this many days are left out: a limit of 7 keeps one of 7 days and drops one of
  // 8.
  const limit = snoozeLimit(entry.dataStopped);
  // With a reason the buttons keep the keyboard's focus while they wait.
  const busy = isBusy && 'This is being saved.';
  return (
    <div role="group" aria-label={`Snooze “${entry.title}” for`} className={styles.snooze}>
      {SNOOZE_PRESETS.filter(({ days }) => days <= limit).map(({ label, days }, at) => (
        <Button
          key={days}
          size="small"
          // Opened by the keyboard or the mouse, the choice begins here.
          autoFocus={at === 0}
          disabled={busy}
          onClick={() => snooze(entry.title, snoozeForDays(days))}
        >
          {label}
        </Button>
      ))}
      <span>
        <TextField
          label="Snooze until the start of"
          layout="bare"
          type="date"
          min={addDays(localCalendarDay(), 1)}
          value={day}
          onChange={setDay}
        />
        <Button
          size="small"
          disabled={busy || !dayStart}
          onClick={() => dayStart && snooze(entry.title, dayStart)}
        >
          Snooze Until Date
        </Button>
      </span>
      {entry.dataStopped && <p>Data has stopped: at most {limit} days.</p>}
    </div>
  );
}
