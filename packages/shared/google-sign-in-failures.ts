import { PRODUCT_NAME } from './brand.ts';
import type { GoogleSignInStatus } from './daemon-registry/outputs/sign-ins.ts';

type Reason = NonNullable<GoogleSignInStatus['reason']>;

const FAILURE_TEXT: Record<Reason, string> = {
  denied: 'Google sign-in was cancelled or refused in the browser.',
  expired: 'Google sign-in timed out before the browser came back. Start again.',
  state_mismatch:
    'The browser came back from a different sign-in attempt. Start again and use the newest tab.',
  port_in_use: `${PRODUCT_NAME} could not open a local port for Google to return to. Close other sign-in attempts and try again.`,
  missing_scope: `Google did not grant every permission ${PRODUCT_NAME} needs. Sign in again and tick every box on the consent page.`,
  client_misconfigured:
    'Google rejected the OAuth client. Check the client ID and secret, and that the client type is "Desktop app".',
  exchange_failed: 'Google answered, but the sign-in could not be finished. Try again.',
  keyring_unavailable:
    'Signed in, but the keyring would not store the token. Unlock the keyring and sign in again.',
};

/** Why a sign-in failed, with what is known of the cause in brackets. */
export function describeSignInFailure({
  reason,
  message,
}: Pick<GoogleSignInStatus, 'reason' | 'message'>): string {
  const text = reason === null ? 'Google sign-in did not finish.' : FAILURE_TEXT[reason];
  return message && message !== text ? `${text} (${message})` : text;
}
