import { UNKNOWN } from './figures.ts';

const MICROS_PER_DOLLAR = 1_000_000;

export function formatMicros(micros: number | null, decimals = 4): string {
  return micros === null ? UNKNOWN : `US$${(micros / MICROS_PER_DOLLAR).toFixed(decimals)}`;
}

/** An amount as somebody types it, "2.50" or "US$ 2.50"; null for anything else. "1,000" could mean two amounts. */
export function parseDollars(text: string): number | null {
  const amount = text.trim().replace(/^(US\$)?\s*\$?\s*/i, '');
  if (!/^(\d+(\.\d{0,6})?|\.\d{1,6})$/.test(amount)) return null;
  const micros = Math.round(Number(amount) * MICROS_PER_DOLLAR);
  return Number.isSafeInteger(micros) ? micros : null;
}

/** Cents are enough, except for amounts that would then read as nothing. */
export function formatMicrosCompact(micros: number | null): string {
  const underOneCent = micros !== null && micros !== 0 && micros < MICROS_PER_DOLLAR / 100;
  return formatMicros(micros, underOneCent ? 4 : 2);
}
