/*
 * Compares names with one shared collator, since building one for each comparison is costly.
 */
import { LOCALE } from './plain-date.ts';

const names = new Intl.Collator(LOCALE, { numeric: true });

/** "Shop 2" comes before "Shop 10". */
export function compareNames(one: { name: string }, other: { name: string }): number {
  return names.compare(one.name, other.name);
}
