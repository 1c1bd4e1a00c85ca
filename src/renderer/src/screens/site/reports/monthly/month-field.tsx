import { useState } from 'react';
import { localCalendarDay } from '../../../../components/format/dates.ts';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import styles from './monthly.module.css';

interface MonthFieldProps {
  /** "2026-11" */
  month: string;
  disabled: boolean;
  /** Hears an empty text when the field is emptied. */
  onPick: (month: string) => void;
}

/** A year is typed digit by digit, and each of them makes a month of its own: the year 2 is nobody's choice. */
const FIRST = '2000-01';

export function MonthField({ month, disabled, onPick }: MonthFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <div className={styles.month}>
      <TextField
        label="Month"
        type="month"
        max={localCalendarDay().slice(0, 7)}
        value={typed ?? month}
        disabled={disabled}
        onChange={(value) => {
          const isWhole = value === '' || value >= FIRST;
          setTyped(isWhole ? null : value);
          if (isWhole) onPick(value);
        }}
        onBlur={() => setTyped(null)}
      />
    </div>
  );
}
