import { MONTHS } from '../plain-date.ts';
import { dateOfDayNumber, dayNumber, formatDay, weekdayIndex } from './day-numbers.ts';

export interface DateTick {
  date: string;
  label: string;
}

/** The finest even spacing of Mondays or months whose labels fit; a single label at the start when none does. */
export function dateTicks(first: string, last: string, mostLabels: number): DateTick[] {
  if (mostLabels < 1 || last < first) return [];
  const fits = (dates: string[]) => dates.length >= 1 && dates.length <= mostLabels;
  for (const weeks of [1, 2]) {
    const dates = mondays(first, last, weeks);
    if (fits(dates)) return dates.map(weekTick);
  }
  for (const months of [1, 2, 3, 6, 12]) {
    const dates = monthStarts(first, last, months);
    if (fits(dates)) return dates.map(monthTick);
  }
  return [{ date: first, label: withoutYear(first) }];
}

/** Every so many weeks, always the same Mondays: they don't move with the range. */
export function mondays(first: string, last: string, everyWeeks: number): string[] {
  const dates: string[] = [];
  const firstMonday = dayNumber(first) + ((7 - weekdayIndex(first)) % 7);
  for (let day = firstMonday; day <= dayNumber(last); day += 7) {
    // Day 4 was the first Monday of 1970.
    if (Math.floor((day - 4) / 7) % everyWeeks === 0) dates.push(dateOfDayNumber(day));
  }
  return dates;
}

/** The first days of every so many months, counted from January. */
export function monthStarts(first: string, last: string, everyMonths: number): string[] {
  const dates: string[] = [];
  const [year = 0, month = 0, day = 0] = first.split('-').map(Number);
  for (let index = year * 12 + month - (day === 1 ? 1 : 0); ; index += 1) {
    const start = `${String(Math.floor(index / 12)).padStart(4, '0')}-${String((index % 12) + 1).padStart(2, '0')}-01`;
    if (start > last) return dates;
    if ((index % 12) % everyMonths === 0) dates.push(start);
  }
}

function weekTick(date: string, index: number, dates: string[]): DateTick {
  const isNewYear = index > 0 && yearOf(date) !== yearOf(dates[index - 1]!);
  return { date, label: isNewYear ? formatDay(date) : withoutYear(date) };
}

function monthTick(date: string, index: number): DateTick {
  const month = Number(date.slice(5, 7));
  const name = MONTHS[month - 1]!;
  return { date, label: index === 0 || month === 1 ? `${name} ${yearOf(date)}` : name };
}

function withoutYear(date: string): string {
  return formatDay(date).replace(/ \d+$/, '');
}

function yearOf(date: string): string {
  return date.slice(0, 4);
}
