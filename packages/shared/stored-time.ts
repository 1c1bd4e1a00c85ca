/** The three forms in which moments are stored, all on the UTC calendar. */

/** An instant to the whole second: 2026-12-08T14:05:09Z. */
export function isoUtcNow(date: Date = new Date()): string {
  return `${date.toISOString().slice(0, 19)}Z`;
}

/** A calendar day: 2026-12-08. */
export function utcDay(date: Date = new Date()): string {
  return date.toISOString().slice(0, 10);
}

/** A calendar month: 2026-12. */
export function utcMonth(date: Date = new Date()): string {
  return date.toISOString().slice(0, 7);
}
