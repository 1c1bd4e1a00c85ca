import { AppError } from '#shared/errors/app-error.ts';

/** An amount as it is recorded: whole micro-dollars, halves up, never below 0. */
export function wholeMicros(amount: number): number {
  return Math.max(0, Math.round(safeMicros(amount)));
}

/**
 * The amount unchanged. One that is no number would pass under every cap, and one too large to be counted exactly would
 * make every sum wrong: both are refused.
 */
export function safeMicros(amount: number): number {
  if (Math.abs(amount) <= Number.MAX_SAFE_INTEGER) return amount;
  throw new AppError(
    'invalid_input',
    'An amount of money was not a usable number, so nothing was recorded.',
    {
      amount: String(amount),
    },
  );
}
