import type { World } from '../world.ts';
import type { Choice } from './accounts.ts';

interface SignInChoice extends Choice {
  includeBusinessProfile?: boolean;
}

/** Signs the owner in to Google, the way a person does it. */
export async function signInToGoogle(
  { call, google }: World,
  { includeBusinessProfile = false, ...choice }: SignInChoice = {},
): Promise<void> {
  const { accounts } = google;
  await call('auth.saveGoogleOAuthClient', accounts.client);
  const { authUrl } = await call('auth.googleSignIn.begin', { includeBusinessProfile });
  await accounts.visit(authUrl!, choice);
}
