import { DAY_MS, HOUR_MS, MINUTE_MS } from './durations.ts';
import { plural } from './plain-number.ts';

/** Each unit with its length and the age from which it is used */
const UNITS = [
  { unit: 'month', length: 30 * DAY_MS, from: 60 * DAY_MS },
  { unit: 'day', length: DAY_MS, from: DAY_MS },
  { unit: 'hour', length: HOUR_MS, from: HOUR_MS },
  { unit: 'minute', length: MINUTE_MS, from: MINUTE_MS },
];

/** How long ago, or how soon: "3 hours ago", "in 2 days". A calendar day begins at midnight UTC. */
export function plainAge(iso: string | null | undefined, now = new Date()): string | null {
  const time = iso && /^\d{4}-\d\d-\d\d/.test(iso) ? Date.parse(iso) : Number.NaN;
  if (Number.isNaN(time)) return null;
  const age = now.getTime() - time;
  const words = plainDuration(Math.abs(age));
  if (words === null) return 'just now';
  return age < 0 ? `in ${words}` : `${words} ago`;
}

/** A length of time in its largest unit: "25 minutes". Null below a minute. */
export function plainDuration(milliseconds: number): string | null {
  const match = UNITS.find(({ from }) => milliseconds >= from);
  if (!match) return null;
  return plural(Math.floor(milliseconds / match.length), match.unit);
}
