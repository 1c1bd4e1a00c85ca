import { createHash } from 'node:crypto';

/**
 * A secret that is too long for one entry of a keyring: its parts have entries of their own, and a head tells how they
 * belong together.
 */
export interface SecretHead {
  /** Tells the parts of this secret from those of the one before */
  generation: string;
  parts: number;
  /** In bytes */
  total: number;
  sha256: string;
}

export const CREDMAN_FORMAT = 'drumel-secret/1';
/** The Credential Manager holds 2,560 bytes an entry. */
const PART_BYTES = 2_400;
const MOST_BYTES = 999_999;
const HEAD = new RegExp(`^${CREDMAN_FORMAT} ([0-9a-f]{16}) (\\d{3}) (\\d{6}) ([0-9a-f]{64})\\n$`);

/** Null when it is too long for that as well. */
export function splitSecret(
  secret: Buffer,
  generation: string,
): { generation: string; head: string; parts: Buffer[] } | null {
  if (secret.length > MOST_BYTES) return null;
  const parts = Array.from({ length: Math.ceil(secret.length / PART_BYTES) }, (_, index) =>
    secret.subarray(index * PART_BYTES, (index + 1) * PART_BYTES),
  );
  const count = String(parts.length).padStart(3, '0');
  const total = String(secret.length).padStart(6, '0');
  return {
    generation,
    head: `${CREDMAN_FORMAT} ${generation} ${count} ${total} ${digestOf(secret)}\n`,
    parts,
  };
}

/** Null for a text that is no head. */
export function readSecretHead(text: string): SecretHead | null {
  const [, generation, parts, total, sha256] = HEAD.exec(text) ?? [];
  return generation ? { generation, parts: Number(parts), total: Number(total), sha256: sha256! } : null;
}

/** Null unless every part is there and none was changed. */
export function joinSecret(
  { parts: count, total, sha256 }: SecretHead,
  parts: readonly Buffer[],
): Buffer | null {
  const secret = Buffer.concat(parts);
  return parts.length === count && secret.length === total && digestOf(secret) === sha256 ? secret : null;
}

function digestOf(secret: Buffer): string {
  return createHash('sha256').update(secret).digest('hex');
}
