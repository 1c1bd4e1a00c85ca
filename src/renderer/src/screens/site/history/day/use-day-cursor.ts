import { useState } from 'react';

export interface DayCursor {
  /** The day's place in the period: that of the one pointed at, or else of the chosen one */
  day: number;
  select(day: number): void;
  /** Null when nothing is pointed at any more */
  preview(day: number | null): void;
}

/** The day of a period that is looked at. */
export function useDayCursor(first: number): DayCursor {
  const [chosen, setChosen] = useState(first);
  const [pointedAt, setPointedAt] = useState<number | null>(null);
  return {
    day: pointedAt ?? chosen,
    select(day) {
      setChosen(day);
      setPointedAt(null);
    },
    preview: setPointedAt,
  };
}
