import type { z } from 'zod';
import { CLI_NAME, PRODUCT_NAME } from '#shared/brand.ts';
import { cutText } from '#shared/cut-text.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** The service's refusals to run a method, before the method has seen anything. */

export function unknownCall(method: string): AppError {
  return new AppError(
    'unknown_call',
    `This version of the ${PRODUCT_NAME} service doesn't know the call "${method.slice(0, 64)}".`,
    {},
    `Restart the service with \`${CLI_NAME} stop\`, then open ${PRODUCT_NAME} again.`,
  );
}

export function inputRefused(method: string, error: z.ZodError, next?: string): AppError {
  // The names of unknown fields stand in them, and those are as long as the caller likes.
  const problems = error.issues
    .slice(0, 20)
    .map(({ path, message }) => ({ field: cutText(path.join('.'), 300), message: cutText(message, 300) }));
  const { field, message } = problems[0] ?? { field: '', message: 'it does not fit' };
  const subject = field === '' ? `The input of ${method}` : `The field "${field}" of ${method}`;
  const refusal = `${subject} was refused: ${lowerFirst(message)}.`;
  return new AppError('invalid_input', refusal, { field, problems }, next);
}

export function ownerActNeeded(method: string, act: string): AppError {
  return new AppError(
    'forbidden',
    `Only the workspace's owner can ${act}.`,
    { reason: 'owner_only', method },
    `Ask the owner to ${act}.`,
  );
}

export function tokenRevoked(): AppError {
  return new AppError('unauthorized', 'The owner revoked this agent token.');
}

function lowerFirst(text: string): string {
  return (text.charAt(0).toLowerCase() + text.slice(1)).replace(/\.$/, '');
}
