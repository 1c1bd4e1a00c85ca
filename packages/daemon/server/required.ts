import { AppError } from '#shared/errors/app-error.ts';

/** A text without the blanks around it, which must leave something. */
export function required(text: string | undefined, field: string): string {
  const trimmed = text?.trim();
  if (trimmed) return trimmed;
  throw new AppError('invalid_input', `The field "${field}" is needed.`, { field });
}
