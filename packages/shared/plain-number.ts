import { LOCALE } from './plain-date.ts';

// It takes time to make, and the application never uses it: so its bundle can leave it out.
const decimal = /* @__PURE__ */ new Intl.NumberFormat(LOCALE, { maximumFractionDigits: 2 });

/** A figure as people read it, with two decimals at most: "1,234.5" */
export function plainNumber(value: number): string {
  return decimal.format(value);
}

export function formatInt(value: number): string {
  // Adding 0 turns the -0 that a small negative value rounds to into 0.
  return (Math.round(value) + 0).toLocaleString(LOCALE);
}

/** "1 item", "1,234 items" */
export function plural(count: number, one: string, many = `${one}s`): string {
  return `${formatInt(count)} ${count === 1 ? one : many}`;
}
