import { AppError } from '#shared/errors/app-error.ts';

/** Nothing that costs money is started by the call that names it. */
export function needsPreview(subject: string): AppError {
  return new AppError(
    'invalid_input',
    `${subject} spends money, so it starts from a price preview.`,
    {},
    'Preview the price first, then confirm that preview to run exactly what it showed.',
  );
}
