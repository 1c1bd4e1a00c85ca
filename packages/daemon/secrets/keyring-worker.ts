import type { EntryOptions } from '@napi-rs/keyring';
import { KEYRING_APPLICATION } from '#shared/brand.ts';
import type { KeyringProblem } from './keyring-refusal.ts';
import { type KeyringEntry, readSecret, removeSecret, saveSecret } from './secret-in-parts.ts';
import { keyringOnBus, secretServiceProblem } from './secret-service-problem.ts';

/** What the keyring's process is told and what it answers. */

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
const LOOK_AFTER_KEYRING_MS = 1_000;

const ON_LINUX = process.platform === 'linux';
/** There Node.js itself reaches the keyring. The library needs another one, which a new Windows lacks. */
const windows = process.platform === 'win32' ? await import('./credential-manager.ts') : null;
const Entry: new (service: string, account: string, options: EntryOptions) => KeyringEntry =
  windows?.CredentialEntry ?? (await import('@napi-rs/keyring')).AsyncEntry;
const workspaceId = process.argv[2]!;
const found = { problem: null as KeyringProblem | null, keyring: null as string | null, until: 0 };
/**
 * Each holds a connection to the session bus until it is collected as garbage, which may take thousands of them.
 * Some keyrings also ask the owner to allow each connection that wants to read a secret.
 */
const entries = new Map<string, KeyringEntry>();
/** Those whose entry under an earlier shown name is gone. */
const renamed = new Set<string>();

process.on('message', async (request: KeyringRequest) => process.send!(await reply(request)));
process.on('disconnect', end);

async function reply(request: KeyringRequest): Promise<KeyringReply> {
  const problem = problemNow();
  if (problem) return { problem };
  const watch = ON_LINUX ? endWithKeyring() : undefined;
  try {
    return { answer: await act(request) };
  } catch (error) {
    found.until = 0;
    return { problem: problemOf(codeOf(error)) };
  } finally {
    clearInterval(watch);
  }
}

async function act(request: KeyringRequest): Promise<Answer> {
  const { name } = request;
  const partAt = partOf(name);
  if (request.action === 'save') {
    await save(name, request.secret);
    await removeEarlier(name);
    return true;
  }
  if (request.action === 'remove') {
    const removed = await removeEarlier(name);
    return (await use(name, (entry) => removeSecret(entry, partAt))) || removed;
  }
  return (await use(name, (entry) => readSecret(entry, partAt))) ?? (await takeOverEarlier(name));
}

/** A keyring that has been started anew no longer knows the session of an earlier entry, and may save nothing for it. */
async function save(name: string, secret: string): Promise<void> {
  // As bytes, because Windows stores texts at twice their length and has little room.
  await saveSecret(entryOf(name, shownName(name)), partOf(name), Buffer.from(secret));
}

/** Entries of their own for the parts of a secret that is too long for one. */
function partOf(name: string): (part: string) => KeyringEntry {
  return (part) => entryOf(name, `${shownName(name)} ${part}`);
}

async function use<Answer>(name: string, act: (entry: KeyringEntry) => Promise<Answer>): Promise<Answer> {
  const kept = entries.get(name);
  if (kept) {
    try {
      return await act(kept);
    } catch (error) {
      if (codeOf(error) !== 'PlatformFailure') throw error;
    }
  }
  const entry = entryOf(name, shownName(name));
  entries.set(name, entry);
  return act(entry);
}

/** What tells the entries apart comes early: keyrings cut long names off where they ask for permission. */
function shownName(name: string): string {
  return `${KEYRING_APPLICATION} ${name} ${workspaceId}`;
}

/** Entries were once shown under the same name, but for the end. */
function earlierEntry(name: string): KeyringEntry {
  return entryOf(name, `${KEYRING_APPLICATION} ${workspaceId}`);
}

async function takeOverEarlier(name: string): Promise<string | null> {
  if (renamed.has(name)) return null;
  const secret = await readSecret(earlierEntry(name), partOf(name));
  if (secret !== null) await save(name, secret);
  await removeEarlier(name);
  return secret;
}

async function removeEarlier(name: string): Promise<boolean> {
  if (renamed.has(name)) return false;
  const removed = await earlierEntry(name).deleteCredential();
  renamed.add(name);
  return removed;
}

function entryOf(name: string, account: string): KeyringEntry {
  // Without the store named, Linux falls back in silence to the kernel's keyring, which a restart empties.
  return new Entry(name, account, { linux: { store: 'secret-service' } });
}

function problemNow(): KeyringProblem | null {
  if (performance.now() >= found.until) {
    if (ON_LINUX) {
      found.problem = secretServiceProblem();
      // Now that it was asked, the session has started one if there was none.
      found.keyring = keyringOnBus();
    } else if (windows) {
      found.problem = windows.credentialManagerProblem();
    }
    found.until = performance.now() + (found.problem === null ? OPEN_FOR_MS : CLOSED_FOR_MS);
  }
  return found.problem;
}

/** The library waits for ever for a keyring that ended while it asked its owner. */
function endWithKeyring(): NodeJS.Timeout {
  return setInterval(() => {
    if (keyringOnBus() !== found.keyring) end();
  }, LOOK_AFTER_KEYRING_MS);
}

/** An ordinary end would wait for the library. */
function end(): void {
  process.kill(process.pid, 'SIGKILL');
}

function problemOf(code: string | undefined): KeyringProblem {
  if (code === 'NoStorageAccess') return 'locked';
  return code === 'TooLong' ? 'too_long' : 'no_service';
}

function codeOf(error: unknown): string | undefined {
  return (error as { code?: string }).code;
}
