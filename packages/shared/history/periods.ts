import { addDays } from '../calendar-day.ts';

/** Some days in a row, the first and the last included. */
export interface Period {
  startDate: string;
  endDate: string;
}

/** What a change is told between. The two have one length, and the earlier one ends first. */
export interface TwoPeriods {
  previous: Period;
  current: Period;
}

export function periodEnding(endDate: string, days: number): Period {
  return { startDate: addDays(endDate, 1 - days), endDate };
}

/** The days up to one, against as many before them. */
export function periodsEnding(endDate: string, days: number): TwoPeriods {
  return { previous: periodEnding(addDays(endDate, -days), days), current: periodEnding(endDate, days) };
}
