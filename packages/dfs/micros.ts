import { AppError } from '#shared/errors/app-error.ts';

/** An amount as it is recorded: whole micro-dollars, halves up, never below 0. */
export function wholeMicros(amount: number): number {
  return Math.max(0, Math.round(finiteMicros(amount)));
}

/** The amount unchanged. One that is no number is refused, since it would pass under every cap. */
export function finiteMicros(amount: number): number {
  if (Number.isFinite(amount)) return amount;
  throw new AppError(
    'invalid_input',
    'An amount of money was not a usable number, so nothing was recorded.',
    {
      amount: String(amount),
    },
  );
}
