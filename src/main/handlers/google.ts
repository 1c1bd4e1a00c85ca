import { PRODUCT_NAME } from '#shared/brand.ts';
import { openExternalChecked } from '../window/external-link.ts';
import type { AppHandlerHost, AppHandlers, Daemon } from './app-handlers.ts';

export function googleHandlers(daemon: Daemon, host: AppHandlerHost) {
  return {
    'settings.googleSignInBegin': async ({ includeBusinessProfile }) => {
      const signIn = await daemon.call('auth.googleSignIn.begin', { includeBusinessProfile });
      if (signIn.state === 'pending' && signIn.authUrl) {
        // Where no browser can be opened, the window shows the address to go on with by hand.
        await openExternalChecked(signIn.authUrl, (url) => host.openExternal(url).catch(() => {}));
      }
      return signIn;
    },
    'settings.googleSignInStatus': () => daemon.call('auth.googleSignIn.status'),
    'settings.googleSignInCancel': () => daemon.call('auth.googleSignIn.cancel'),
    'settings.googleProperties': () => daemon.call('auth.googleProperties'),
    'settings.googleCheck': () => daemon.call('auth.googleCheck'),
    'settings.googleSignOut': async () => {
      const { revoked = null } = await daemon.call('auth.clearCredentials', { provider: 'google_oauth' });
      return { signedOut: true, revoked, message: signOutMessage(revoked) };
    },
    'settings.googleClientRemove': async () => {
      await daemon.call('auth.clearCredentials', { provider: 'google_oauth_client' });
      return {
        removed: true,
        message:
          'Removed your own Google client. Sign-in now uses the client built into this app, if it has one.',
      };
    },
  } satisfies Partial<AppHandlers>;
}

function signOutMessage(revoked: boolean | null): string {
  if (revoked === null) return 'Not signed in to Google; nothing to revoke.';
  if (revoked) return 'Signed out. Google confirmed the access is revoked.';
  return `Signed out on this computer. Google did not confirm the revoke; remove ${PRODUCT_NAME} under your Google Account, Security, Third-party access if it is still listed.`;
}
