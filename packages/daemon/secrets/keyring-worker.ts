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

export type KeyringReply = { answer: string | boolean | null } | { problem: KeyringProblem };

/** How long a keyring that was found open is taken to be: the secrets of one status are read in a row. */
const OPEN_FOR_MS = 1_000;

const port = parentPort!;
const { account } = workerData as KeyringSetup;
let openUntil = 0;

port.on('message', (request: KeyringRequest) => port.postMessage(reply(request)));

function reply(request: KeyringRequest): KeyringReply {
  const problem = process.platform === 'linux' ? linuxProblem() : null;
  if (problem) return { problem };
  try {
    return { answer: act(request) };
  } catch (error) {
    openUntil = 0;
    return { problem: problemOf(error as { code?: string }) };
  }
}

function act(request: KeyringRequest): string | boolean | null {
  // Without the store named, Linux falls back in silence to the kernel's keyring, which a restart empties.
  const entry = new Entry(request.name, account, { linux: { store: 'secret-service' } });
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
  if (performance.now() < openUntil) return null;
  const problem = secretServiceProblem();
  if (problem === null) openUntil = performance.now() + OPEN_FOR_MS;
  return problem;
}

function problemOf({ code }: { code?: string }): KeyringProblem {
  if (code === 'NoStorageAccess') return 'locked';
  return code === 'TooLong' ? 'too_long' : 'no_service';
}
