import { createHmac, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { replaceFile } from '../storage/atomic-rename.ts';
import { readTextIfPresent } from '../storage/read-text.ts';

/** Where whoever is told the agents' address asks the endpoint to prove whose it is. */
export const RELAY_PROOF_PATH = '/relay-proof';

/** A program that took the endpoint's port cannot answer this: the secret is in the workspace's own folder. */
export interface RelayProof {
  nonce: string;
  /** Milliseconds since the epoch. */
  ts: number;
  hmac: string;
}

/** What both sides compute from the workspace's secret, over the asker's nonce and the answerer's time. */
export function relayHmac(secret: string, nonce: string, ts: number): string {
  return createHmac('sha256', Buffer.from(secret, 'hex')).update(`${nonce}.${ts}`).digest('hex');
}

/** Null when there is none, or a damaged one. */
export function readRelaySecret(dataDir: string): string | null {
  const secret = readTextIfPresent(secretPath(dataDir))?.trim() ?? '';
  return /^[0-9a-f]{64}$/.test(secret) ? secret : null;
}

/** The secret on file, or a fresh one. Only the holder of the service lock may call it. */
export async function ensureRelaySecret(dataDir: string): Promise<string> {
  const kept = readRelaySecret(dataDir);
  if (kept !== null) return kept;
  const secret = randomBytes(32).toString('hex');
  await replaceFile(secretPath(dataDir), `${secret}\n`);
  return secret;
}

function secretPath(dataDir: string): string {
  return join(dataDir, 'relay-secret');
}
