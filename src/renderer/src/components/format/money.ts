import { UNKNOWN } from './figures.ts';

const MICROS_PER_DOLLAR = 1_000_000;

export function formatMicros(micros: number | null, decimals = 4): string {
  return micros === null ? UNKNOWN : `US$${(micros / MICROS_PER_DOLLAR).toFixed(decimals)}`;
}

/** Cents are enough, except for amounts that would then read as nothing. */
export function formatMicrosCompact(micros: number | null): string {
  const underOneCent = micros !== null && micros !== 0 && micros < MICROS_PER_DOLLAR / 100;
  return formatMicros(micros, underOneCent ? 4 : 2);
}
