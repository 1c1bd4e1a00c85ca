import { parentPort, workerData } from 'node:worker_threads';
import { Entry } from '@napi-rs/keyring';
import type { KeyringProblem } from './keyring-refusal.ts';
import { secretServiceProblem } from './secret-service-problem.ts';

/** What the keyring's thread is told and what it answers. */

export interface KeyringSetup {
  account: string;
}

export type KeyringRequest =
  | { action: 'read'; name: string }
  | { action: 'save'; name: string; secret: string }
  | { action: 'remove'; name: string };

export type KeyringReply = { answer: Answer } | { problem: KeyringProblem };

type Answer = string | boolean | null;

/** How long a keyring that was found open, or closed, is taken to stay so: the secrets of one status are read in a row. */
const OPEN_FOR_MS = 1_000;
/** Its owner may be opening it just now. */
const CLOSED_FOR_MS = 200;

const port = parentPort!;
const { account } = workerData as KeyringSetup;
const found: { problem: KeyringProblem | null; until: number } = { problem: null, until: 0 };
/**
 * Each holds a connection to the session bus until it is collected as garbage, which may take thousands of them.
 * Some keyrings also ask the owner to allow each connection that wants to read a secret.
 */
const entries = new Map<string, Entry>();

port.on('message', (request: KeyringRequest) => port.postMessage(reply(request)));

function reply(request: KeyringRequest): KeyringReply {
  const problem = process.platform === 'linux' ? linuxProblem() : null;
  if (problem) return { problem };
  try {
    return { answer: act(request) };
  } catch (error) {
    found.until = 0;
    return { problem: problemOf(codeOf(error)) };
  }
}

function act(request: KeyringRequest): Answer {
  const kept = entries.get(request.name);
  if (kept) {
    try {
      return use(kept, request);
    } catch (error) {
      // A keyring that has been started anew no longer knows the entry's session.
      if (codeOf(error) !== 'PlatformFailure') throw error;
    }
  }
  // Without the store named, Linux falls back in silence to the kernel's keyring, which a restart empties.
  const entry = new Entry(request.name, account, { linux: { store: 'secret-service' } });
  entries.set(request.name, entry);
  return use(entry, request);
}

function use(entry: Entry, request: KeyringRequest): Answer {
  if (request.action === 'remove') return entry.deleteCredential();
  if (request.action === 'save') {
    // As bytes, because Windows stores texts at twice their length and has little room.
    entry.setSecret(Buffer.from(request.secret));
    return true;
  }
  const bytes = entry.getSecret();
  return bytes && Buffer.from(bytes).toString();
}

function linuxProblem(): KeyringProblem | null {
  if (performance.now() >= found.until) {
    found.problem = secretServiceProblem();
    found.until = performance.now() + (found.problem === null ? OPEN_FOR_MS : CLOSED_FOR_MS);
  }
  return found.problem;
}

function problemOf(code: string | undefined): KeyringProblem {
  if (code === 'NoStorageAccess') return 'locked';
  return code === 'TooLong' ? 'too_long' : 'no_service';
}

function codeOf(error: unknown): string | undefined {
  return (error as { code?: string }).code;
}
