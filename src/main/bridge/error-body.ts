import { withOwnCommand } from '#engine/install/own-command.ts';
import { AppError, type ErrorBody } from '#shared/errors/app-error.ts';
import { toPlainAppError } from '#shared/errors/plain-app-error.ts';
import { userHome, withoutUserPaths } from '#shared/errors/user-paths.ts';

/** The codes that the window knows. Any other one reaches it as "internal". */
const ALLOWED_CODES: ReadonlySet<unknown> = new Set([
  'unknown_call',
  'invalid_input',
  'not_found',
  'conflict',
  'unauthorized',
  'forbidden',
  'spend_cap',
  'ssrf_blocked',
  'freeze_active',
  'secret_store_locked',
  'secret_store_unavailable',
  'storage_unavailable',
  'provider_unavailable',
  'timeout',
  'maintenance',
  'internal',
  'busy',
  'rate_limited',
]);

/** Whatever was thrown, in words for a person and under a code that the window knows. */
export function toErrorBody(thrown: unknown): ErrorBody {
  const { code, message, details, next } = toPlainAppError(isFromElsewhere(thrown) ? adopt(thrown) : thrown);
  return {
    code: ALLOWED_CODES.has(code) ? code : 'internal',
    message: forReader(message),
    ...(Object.keys(details).length > 0 && { details }),
    ...(next && { next: forReader(next) }),
  };
}

/** For a reader of the window: with the command that works in the home folder, where a new terminal opens. */
export function forReader(text: string): string {
  return withOwnCommand(withoutUserPaths(text), userHome());
}

interface CodedError {
  code: string;
  message: string;
  next?: unknown;
}

/** An error that speaks our codes but isn't ours: it may have been copied from another process. */
function isFromElsewhere(thrown: unknown): thrown is CodedError {
  if (thrown instanceof AppError || typeof thrown !== 'object' || thrown === null) return false;
  const { code, message } = thrown as Partial<CodedError>;
  return ALLOWED_CODES.has(code) && typeof message === 'string';
}

/** Without its details, which nobody has vouched for. */
function adopt({ code, message, next }: CodedError): AppError {
  return new AppError(code, message, {}, typeof next === 'string' ? next : undefined);
}
