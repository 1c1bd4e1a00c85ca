import type { DaemonEvent } from '#shared/daemon-event.ts';
import type { ErrorBody } from '#shared/errors/app-error.ts';

/**
 * What travels over the service's socket: one JSON object to a line. The payload always stands last, since a message
 * that is too large to keep is told apart by what comes before its payload.
 */
export type WireMessage = WireRequest | WireResponse | WireEvent;

export interface WireRequest {
  type: 'request';
  /** The caller's own number for this call. */
  id: number;
  method: string;
  params?: unknown;
}

export type WireResponse =
  | { type: 'response'; id: number; ok: true; result: unknown }
  | { type: 'response'; id: number; ok: false; error: WireError };

export type WireError = ErrorBody;

export interface WireEvent {
  type: 'event';
  event: DaemonEvent;
}

/** The most that one message may have, without the line feed that ends it. */
export const MAX_SOCKET_FRAME_BYTES = 8 * 1024 * 1024;

/** The line to send, and the size to hold against the limit before sending it. */
export function encodeFrame(message: WireMessage): { line: string; bytes: number } {
  const json = JSON.stringify(message);
  return { line: `${json}\n`, bytes: Buffer.byteLength(json) };
}
