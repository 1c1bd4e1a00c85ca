import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { Socket } from 'node:net';
import { PRODUCT_SLUG } from '#shared/brand.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { FrameReader, HandshakeIoError } from './frame-reader.ts';
import { DaemonNotAuthenticError, DaemonRefusedError } from './link-errors.ts';

/**
 * Where a socket cannot be kept to one user, both ends first prove that they know the user's key: the client sends a
 * nonce, the service proves itself over it and sends its own, and the client proves itself over both.
 */

const MAGIC = Buffer.from('DDHS');
const VERSION = 1;
const HEADER_BYTES = 6;
const MAC_BYTES = 32;
const NONCE_BYTES = 32;

const FRAME_HELLO = 1;
const FRAME_CHALLENGE = 2;
const FRAME_PROOF = 3;
const FRAME_ACCEPTED = 4;

const HANDSHAKE_FRAME_BYTES = {
  hello: HEADER_BYTES + NONCE_BYTES,
  challenge: HEADER_BYTES + MAC_BYTES + NONCE_BYTES,
  proof: HEADER_BYTES + MAC_BYTES,
  accepted: HEADER_BYTES,
} as const;

const HANDSHAKE_TIMEOUT_MS = 5000;
const NOT_A_FRAME = 'the other end sent something that is not a daemon handshake frame';

/** They differ, so that neither end's proof can be sent back as the other's. */
const SERVER_LABEL = `${PRODUCT_SLUG} daemon handshake v1 daemon proof`;
const CLIENT_LABEL = `${PRODUCT_SLUG} daemon handshake v1 client proof`;

/**
 * The client's side. Answers the bytes that came behind the service's acceptance: they are its first messages. The
 * connection is left paused, and needs an error listener of its own throughout.
 */
export async function runClientHandshake(
  connection: Socket,
  key: Buffer,
  timeoutMs: number = HANDSHAKE_TIMEOUT_MS,
  randomNonce: () => Buffer = newNonce,
): Promise<Buffer> {
  assertKey(key);
  const reader = new FrameReader(connection, timeoutMs);
  try {
    const clientNonce = randomNonce();
    if (clientNonce.length !== NONCE_BYTES) {
      throw new DaemonNotAuthenticError('the client nonce has the wrong length');
    }
    connection.write(frame(FRAME_HELLO, clientNonce));

    const challenge = bodyOf(await reader.read(HANDSHAKE_FRAME_BYTES.challenge), FRAME_CHALLENGE);
    if (!challenge) throw new DaemonNotAuthenticError(NOT_A_FRAME);
    const daemonNonce = challenge.subarray(MAC_BYTES);
    if (daemonNonce.equals(clientNonce)) {
      throw new DaemonNotAuthenticError('it echoed the nonce this client sent');
    }
    if (!timingSafeEqual(challenge.subarray(0, MAC_BYTES), serverProof(key, clientNonce, daemonNonce))) {
      throw new DaemonNotAuthenticError('its proof did not match the daemon key for this user');
    }
    connection.write(frame(FRAME_PROOF, clientProof(key, clientNonce, daemonNonce)));

    const accepted = bodyOf(await reader.read(HANDSHAKE_FRAME_BYTES.accepted, true), FRAME_ACCEPTED);
    if (!accepted) throw new DaemonNotAuthenticError(NOT_A_FRAME);
    return reader.detach();
  } catch (error) {
    reader.detach();
    throw error instanceof HandshakeIoError ? asLinkError(error) : error;
  }
}

/**
 * The service's side. Once it resolves, the connection is paused and messages may follow. When it fails, close the
 * connection without a word.
 */
export async function answerHandshake(
  connection: Socket,
  key: Buffer,
  timeoutMs: number = HANDSHAKE_TIMEOUT_MS,
): Promise<void> {
  assertKey(key);
  const reader = new FrameReader(connection, timeoutMs);
  try {
    const clientNonce = bodyOf(await reader.read(HANDSHAKE_FRAME_BYTES.hello), FRAME_HELLO);
    if (!clientNonce) throw clientRefused(NOT_A_FRAME);
    const daemonNonce = newNonce();
    const proof = serverProof(key, clientNonce, daemonNonce);
    connection.write(frame(FRAME_CHALLENGE, proof, daemonNonce));

    const answer = bodyOf(await reader.read(HANDSHAKE_FRAME_BYTES.proof), FRAME_PROOF);
    if (!answer) throw clientRefused(NOT_A_FRAME);
    if (!timingSafeEqual(answer, clientProof(key, clientNonce, daemonNonce))) {
      throw clientRefused('its proof did not match the daemon key');
    }
    connection.write(frame(FRAME_ACCEPTED));
  } finally {
    reader.detach();
  }
}

function frame(type: number, ...body: Buffer[]): Buffer {
  return Buffer.concat([MAGIC, Buffer.of(VERSION, type), ...body]);
}

/** What a frame carries, or null when it isn't one of that type. */
function bodyOf(received: Buffer, type: number): Buffer | null {
  const isFrame = received.subarray(0, HEADER_BYTES).equals(frame(type));
  return isFrame ? received.subarray(HEADER_BYTES) : null;
}

function serverProof(key: Buffer, clientNonce: Buffer, daemonNonce: Buffer): Buffer {
  return createHmac('sha256', key).update(SERVER_LABEL).update(clientNonce).update(daemonNonce).digest();
}

function clientProof(key: Buffer, clientNonce: Buffer, daemonNonce: Buffer): Buffer {
  return createHmac('sha256', key).update(CLIENT_LABEL).update(daemonNonce).update(clientNonce).digest();
}

function newNonce(): Buffer {
  return randomBytes(NONCE_BYTES);
}

function assertKey(key: Buffer): void {
  if (key.length === MAC_BYTES) return;
  throw new AppError(
    'unauthorized',
    'The daemon socket key is missing or the wrong length; connection refused.',
  );
}

function clientRefused(reason: string): AppError {
  return new AppError(
    'unauthorized',
    `The client could not prove who it is (${reason}); connection refused.`,
  );
}

function asLinkError({ kind, message }: HandshakeIoError): AppError {
  if (kind === 'oversized') return new DaemonNotAuthenticError(message);
  return new DaemonRefusedError(kind === 'timeout' ? 'no_answer' : 'refused');
}
