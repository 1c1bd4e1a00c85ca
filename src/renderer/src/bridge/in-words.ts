import { CLI_NAME } from '#shared/brand.ts';
import { upperFirst } from '#shared/key-to-words.ts';
import { OWN_COMMAND } from '../own-command.ts';

interface Failure {
  message: string;
  /** A step that the person can take. */
  next?: string | null;
  /** The window says once what to do about a service that is away. */
  offline?: boolean;
}

/** What went wrong, and what to do next. */
export function inWords({ message, next, offline = false }: Failure): string {
  // Some steps were written to stand on a line of their own.
  const step = offline ? '' : upperFirst(next?.replace(/^next:\s*/i, '') ?? '');
  // The service names its command as an installed one has it.
  return [message, step]
    .filter(Boolean)
    .join(' ')
    .replaceAll(`\`${CLI_NAME} `, () => `\`${OWN_COMMAND} `);
}
