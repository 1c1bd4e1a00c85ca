import { hash, randomBytes, timingSafeEqual } from 'node:crypto';
import { TOKEN_PREFIX_OWNER, TOKEN_PREFIX_PROFILE } from '#shared/brand.ts';

export interface MintedToken {
  /** Handed out once and never stored. */
  token: string;
  /** The only trace of the token that is kept. */
  verifier: string;
}

export function mintBearerToken(kind: 'owner' | 'profile'): MintedToken {
  const prefix = kind === 'owner' ? TOKEN_PREFIX_OWNER : TOKEN_PREFIX_PROFILE;
  const token = prefix + randomBytes(32).toString('base64url');
  return { token, verifier: hashToken(token) };
}

export function hashToken(rawToken: string): string {
  return hash('sha256', rawToken);
}

/** Whether a token belongs to a stored verifier, found out in the same time whatever the answer. */
export function verifyTokenHash(rawToken: string, expectedHex: string): boolean {
  if (!/^[0-9a-f]{64}$/i.test(expectedHex)) return false;
  return timingSafeEqual(Buffer.from(hashToken(rawToken), 'hex'), Buffer.from(expectedHex, 'hex'));
}
