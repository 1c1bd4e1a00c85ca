import { LOCALE } from './plain-date.ts';

const decimal = new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 2 });

/** A figure as people read it, with two decimals at most: "1,234.5" */
export function plainNumber(value: number): string {
  return decimal.format(value);
}
