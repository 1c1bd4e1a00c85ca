/*
 * Shows which Google account is connected, what it granted and, on request, the properties it can
 * read. The settings come from the parent, while the properties are fetched here after the first
 * press of the button. A banner names the sources that the granted scopes leave out. Signing out
 * asks first, then has the service do it and passes on the message it returns.
 */
import { useState } from 'react';
import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { GOOGLE_SCOPES, GOOGLE_SOURCES } from '#shared/google-client.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { GOOGLE_SIGN_IN, isSignedIn } from './google-access.ts';
import styles from './google-sign-in.module.css';
import { PropertyLists } from './property-lists.tsx';

/** In whose name Google is asked, and what that account can read. */
export function ConnectedAccount({ settings }: { settings: AppSettings }) {
  const { googleAccountEmail, googleScopes } = settings;
  // Turns true on the first press and stays so. The parent gives this component the account's
  // address as its key, so another account starts again with the list closed.
  const [isListed, setIsListed] = useState(false);
  // Nothing is asked of Google while enabled is false. The first press enables the call, and later
  // presses reload it.
  const properties = useCall('settings.googleProperties', {}, { enabled: isListed });
  const missing = missingSources(googleScopes);
  return (
    <>
      <div>
        <p>
          Connected as <b className="strong">{googleAccountEmail ?? 'an unnamed Google account'}</b>.
        </p>
        {googleScopes.length > 0 && (
          <p className={`small muted ${styles.wrapping}`}>Granted: {googleScopes.join(' · ')}</p>
        )}
      </div>
      {missing.length > 0 && (
        <Banner tone="warn">
          This sign-in does not include {missing.join(' or ')}. Sign out, then sign in again and tick every
          box on Google’s page.
        </Banner>
      )}
      <div className={styles.acts}>
        <Button onClick={() => (isListed ? properties.reload() : setIsListed(true))}>
          {isListed ? 'Refresh properties' : 'Show Search Console and GA4 properties'}
        </Button>
        {isSignedIn(settings) && <SignOutButton />}
      </div>
      {isListed && <PropertyLists query={properties} />}
    </>
  );
}

/** What the sign-in should include and doesn't. Business Profile is only asked for on request. */
function missingSources(granted: readonly string[]): string[] {
  // A service account has no scopes of its own.
  if (granted.length === 0) return [];
  // Compares whole scope strings. If two sources are left, the banner joins their names with “or”;
  // if the list is empty, no banner is shown.
  return GOOGLE_SOURCES.filter(
    ({ scope }) => scope !== GOOGLE_SCOPES.businessProfile && !granted.includes(scope),
  ).map(({ name }) => name);
}

function SignOutButton() {
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  // The act is tied to GOOGLE_SIGN_IN, the name shared by the acts of this card, so that signing
  // out doesn't run alongside another of them.
  const { run, isBusy } = useAct('Could not sign out of Google.', { on: GOOGLE_SIGN_IN });

  async function signOut() {
    const isMeant = await confirm({
      title: 'Sign out of Google?',
      body: `${PRODUCT_NAME} asks Google to revoke its access and removes the sign-in from the system keyring. Search Console, Analytics and Business Profile reads stop for every site until you sign in again.`,
      confirmLabel: 'Sign out',
    });
    // A refused question ends here without a call. The notice is told inside the act, so a failed
    // call shows the act's error and no message of success.
    if (isMeant) await run(async () => notices.tell((await invoke('settings.googleSignOut')).message));
  }
  return (
    <>
      <Button look="quiet" disabled={isBusy} onClick={signOut}>
        Sign out
      </Button>
      {dialog}
    </>
  );
}
