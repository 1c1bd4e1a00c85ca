import { dlopen, getRawPointer, getUint32, getUint64, toBuffer } from 'node:ffi';
import type { KeyringProblem } from './keyring-refusal.ts';
import type { KeyringEntry } from './secret-in-parts.ts';

const { functions: system } = dlopen('advapi32.dll', {
  CredWriteW: { arguments: ['pointer', 'uint32'], return: 'int32' },
  CredReadW: { arguments: ['pointer', 'uint32', 'uint32', 'pointer'], return: 'int32' },
  CredDeleteW: { arguments: ['pointer', 'uint32', 'uint32'], return: 'int32' },
  CredFree: { arguments: ['pointer'], return: 'void' },
  CredGetSessionTypes: { arguments: ['uint32', 'pointer'], return: 'int32' },
});

const GENERIC = 1;
const THIS_COMPUTER_ONLY = 2;
const MOST_BYTES = 2_560;

/** How long a credential's record is, and where it has what we use of it. */
const RECORD_BYTES = 80;
const TYPE = 4;
const NAME = 8;
const SECRET_BYTES = 32;
const SECRET = 40;
const KEPT_ON = 48;
const ACCOUNT = 72;

/** An entry of the Windows Credential Manager. */
export class CredentialEntry implements KeyringEntry {
  readonly #name: Buffer;
  readonly #account: Buffer;

  constructor(service: string, account: string) {
    this.#name = asWindowsText(`${account}.${service}`);
    this.#account = asWindowsText(account);
  }

  async getSecret(): Promise<Buffer | null> {
    const found = Buffer.alloc(8);
    if (!system.CredReadW(this.#name, GENERIC, 0, found)) return null;
    const record = found.readBigUInt64LE();
    try {
      return toBuffer(getUint64(record, SECRET), getUint32(record, SECRET_BYTES));
    } finally {
      system.CredFree(record);
    }
  }

  async setSecret(secret: Uint8Array): Promise<void> {
    if (secret.length > MOST_BYTES) throw Object.assign(new Error('Too long'), { code: 'TooLong' });
    // All that the record points to is in one piece with it, and so stays there until the call is over.
    const record = Buffer.concat([Buffer.alloc(RECORD_BYTES), this.#name, this.#account, secret]);
    const name = getRawPointer(record) + BigInt(RECORD_BYTES);
    const account = name + BigInt(this.#name.length);
    record.writeUInt32LE(GENERIC, TYPE);
    record.writeBigUInt64LE(name, NAME);
    record.writeUInt32LE(secret.length, SECRET_BYTES);
    record.writeBigUInt64LE(account + BigInt(this.#account.length), SECRET);
    record.writeUInt32LE(THIS_COMPUTER_ONLY, KEPT_ON);
    record.writeBigUInt64LE(account, ACCOUNT);
    if (!system.CredWriteW(record, 0)) throw new Error('The Credential Manager did not save it.');
  }

  async deleteCredential(): Promise<boolean> {
    if (system.CredDeleteW(this.#name, GENERIC, 0)) return true;
    if (await this.getSecret()) throw new Error('The Credential Manager did not delete it.');
    return false;
  }
}

/**
 * Why the Credential Manager can't be used now, or null. Reading alone doesn't tell: Windows may have forgotten why it
 * failed before Node.js can ask, and a secret that can't be read would look like one never saved.
 */
export function credentialManagerProblem(): KeyringProblem | null {
  const keptOn = Buffer.alloc(4 * (GENERIC + 1));
  const isAnswered = system.CredGetSessionTypes(GENERIC + 1, keptOn);
  return isAnswered && keptOn.readUInt32LE(4 * GENERIC) >= THIS_COMPUTER_ONLY ? null : 'no_service';
}

function asWindowsText(text: string): Buffer {
  return Buffer.from(`${text}\0`, 'utf16le');
}
