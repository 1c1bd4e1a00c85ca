import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { GoogleClientKey } from '#shared/google-client-file.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { confirmReplaceSecret } from '../replace-secret.tsx';
import { GOOGLE_SIGN_IN, isSignedIn } from './google-access.ts';
import styles from './google-sign-in.module.css';

const FAILED = 'Could not save the Google client. Check that your system keyring is unlocked and try again.';

/** Saves the owner's own Google client once the owner has seen what it replaces, or which one a file held. */
export function useSaveClient(settings: AppSettings) {
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const { run, isBusy } = useAct(FAILED, { on: GOOGLE_SIGN_IN });

  /** Answers whether it was saved. */
  async function save({ id, secret }: GoogleClientKey, isFromFile: boolean): Promise<boolean> {
    const { googleClientId, googleClientSecret } = settings;
    // The ID comes along with a backup, and the secret doesn't. A locked keyring may hold one.
    const isReplacing =
      googleClientSecret === 'set' || (googleClientSecret === 'unknown' && Boolean(googleClientId));
    const isMeant =
      isFromFile && !isReplacing
        ? await confirm({
            title: 'Save this Google client?',
            body: (
              <>
                <p className={`mono ${styles.address}`}>{id}</p>
                <p>{PRODUCT_NAME} will store the secret in your system keyring. You’ll sign in separately.</p>
              </>
            ),
            confirmLabel: 'Save to keyring',
            tone: 'caution',
          })
        : await confirmReplaceSecret(isReplacing, confirm, {
            what: 'Google OAuth client',
            usedFor: `Your next Google sign-in will use ${id}. You may need to sign in again.`,
          });
    if (!isMeant) return false;
    return run(async () => {
      const saved = await invoke('settings.get');
      if (isSignedIn(saved) || hasOtherClient(saved, settings)) {
        throw new Error('Google settings changed. Check the saved client and try again.');
      }
      await invoke('settings.saveSecret', { kind: 'google_oauth_client', login: id, secret }).catch(() => {
        throw new Error(FAILED);
      });
      notices.tell('Google client saved. Sign in with the account that can access your sites.');
    });
  }
  return { save, isBusy, dialog };
}

/** What was asked about may have been replaced while the question stood there. */
function hasOtherClient(now: AppSettings, then: AppSettings): boolean {
  return now.googleClientId !== then.googleClientId || now.googleClientSecret !== then.googleClientSecret;
}
