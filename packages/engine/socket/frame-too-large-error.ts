/*
 * Describes a message over the size limit in a form that survives the socket. The constructor puts
 * the facts into the details as well as the text, and fromWire rebuilds an equal error from those
 * details alone, ignoring the text received. A detail added to one must therefore be read by the
 * other.
 */
import { AppError } from '#shared/errors/app-error.ts';
import { MAX_SOCKET_FRAME_BYTES, type WireError } from './wire-messages.ts';

export type FrameDirection = 'request' | 'response';

/**
 * What the caller can do next, which depends on the end whose message was too large.
 */
const NEXT: Record<FrameDirection, string> = {
  request: 'Send less in one call: split the input into smaller batches.',
  response:
    'Narrow the request (a shorter date range, a smaller limit or one site) or page through the results.',
};

/** Fails the one call whose message is over the limit. The connection and every other call carry on. */
export class DaemonFrameTooLargeError extends AppError {
  override readonly name: string = 'DaemonFrameTooLargeError';
  readonly direction: FrameDirection;
  readonly frameBytes: number;
  readonly limitBytes: number;

  constructor(
    direction: FrameDirection,
    frameBytes: number,
    limitBytes: number = MAX_SOCKET_FRAME_BYTES,
    method?: string,
  ) {
    // Without a method the text reads "The response was", with one "The sites.list response was".
    const subject = method === undefined ? direction : `${method} ${direction}`;
    super(
      'invalid_input',
      `The ${subject} was ${formatMiB(frameBytes)}, over the ${formatMiB(limitBytes)} limit for one daemon message.`,
      {
        reason: 'frame_too_large',
        direction,
        frameBytes,
        limitBytes,
        ...(method !== undefined && { method }),
      },
      NEXT[direction],
    );
    this.direction = direction;
    this.frameBytes = frameBytes;
    this.limitBytes = limitBytes;
  }

  /** The error as the other end raised it, or null when it raised another one. */
  static fromWire({ code, details }: WireError): DaemonFrameTooLargeError | null {
    // Both are checked, because invalid input can have other reasons and details may be absent.
    if (code !== 'invalid_input' || details?.reason !== 'frame_too_large') return null;
    const { direction, frameBytes, limitBytes, method } = details;
    // Details come from the other end, so each is checked by type. An undefined limit lets the
    // constructor's default apply.
    return new DaemonFrameTooLargeError(
      direction === 'request' ? 'request' : 'response',
      typeof frameBytes === 'number' ? frameBytes : 0,
      typeof limitBytes === 'number' ? limitBytes : undefined,
      typeof method === 'string' ? method : undefined,
    );
  }
}

/**
 * One decimal, in units of 1,048,576 bytes: 8,388,608 gives "8.0 MiB".
 */
export function formatMiB(bytes: number): string {
  return `${(bytes / 1024 ** 2).toFixed(1)} MiB`;
}
