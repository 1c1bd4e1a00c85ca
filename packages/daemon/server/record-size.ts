import { MAX_SOCKET_FRAME_BYTES } from '#engine/socket/wire-messages.ts';
import { AppError } from '#shared/errors/app-error.ts';

/** Dozens of the longest records fit into one answer. */
const LONGEST_RECORD = 100_000;
/** Left free for whatever an answer holds besides its rows. */
const AROUND_ROWS = 10_000;

/** Refuses a record that would take up a good part of every answer it is in. */
export function assertShortEnough(record: object, name: string): void {
  if (JSON.stringify(record).length <= LONGEST_RECORD) return;
  throw new AppError(
    'invalid_input',
    `${name} is too long to be saved: it can have at most ${LONGEST_RECORD.toLocaleString('en-AU')} characters.`,
    { reason: 'too_long' },
    'Keep what matters, and leave the rest where it is from.',
  );
}

/**
 * A test for the rows of one answer, which holds for as many as fit into it. The others are left out whole, since a value
 * that was cut could be saved back. They come once what is in their place has been deleted.
 */
export function roomInAnswer(): (row: object) => boolean {
  let left = MAX_SOCKET_FRAME_BYTES - AROUND_ROWS;
  return (row) => {
    const bytes = Buffer.byteLength(JSON.stringify(row)) + 1;
    if (bytes > left) return false;
    left -= bytes;
    return true;
  };
}
