import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import type { StatusTone } from '../../../components/pieces/status-badge.tsx';

/** What every act of the card is done to, so that there is one at a time. */
export const GOOGLE_SIGN_IN = 'Google sign-in';

export const GOOGLE_ACCESS: Readonly<
  Record<AppSettings['googleAccess'], { tone: StatusTone; label: string }>
> = {
  connected: { tone: 'pass', label: 'Connected' },
  expired: { tone: 'fail', label: 'Access expired' },
  keyring_locked: { tone: 'warn', label: 'Keyring locked' },
  keyring_unavailable: { tone: 'fail', label: 'Keyring unavailable' },
  not_connected: { tone: 'neutral', label: 'Not connected' },
};

/** Whether a person is signed in. A service account connects too, and gives way to a sign-in. */
export function isSignedIn({ googleAccess, googleAuthMode }: AppSettings): boolean {
  return googleAccess === 'connected' && googleAuthMode !== 'service_account';
}

/** Whether the owner's own client can be signed in with; null while the keyring doesn't say. */
export function hasOwnClient({ googleClientId, googleClientSecret }: AppSettings): boolean | null {
  if (googleClientSecret === 'unknown') return null;
  return Boolean(googleClientId) && googleClientSecret === 'set';
}
