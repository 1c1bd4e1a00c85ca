/*
 * Warns while the system keyring is not known to be unlocked, and offers a button that asks for it
 * to be unlocked. The answer is told as a notice, then the settings are read again, and their new
 * status decides whether the banner stays.
 */
import { Lock } from 'lucide-react';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { useAppSettings } from '../use-app-settings.ts';

/** Stands while no secret can be saved or used. Only the owner's desktop can unlock the keyring. */
export function KeyringBanner() {
  const settings = useAppSettings();
  const notices = useNotices();
  const checking = useAct('The system keyring could not be checked.');
  const status = settings.data?.secretStoreStatus;
  // An unread status is undefined and so counts as not unlocked; the banner then says 'checking'.
  // This return has to stay below the hooks, which React needs in the same order on each render.
  if (status === 'unlocked') return null;

  async function check() {
    await checking.run(async () => {
      const found = await invoke('app.unlockSecretStore', {});
      notices.tell(found.message, found.status === 'unlocked' ? {} : { tone: 'data' });
      // The banner goes by the settings and not by `found`, so without this it would keep showing
      // the old status after a successful unlock.
      settings.reload();
    });
  }
  return (
    <Banner
      tone="fail"
      icon={Lock}
      data-focus={inboxFocus.keyring}
      actions={
        <Button size="small" disabled={checking.isBusy} onClick={check}>
          Check / Unlock Keyring
        </Button>
      }
    >
      System keyring status: <b className="strong">{status ?? 'checking'}</b>. Keys and logins are kept only
      in the keyring, never in a plain file, so they cannot be saved or used until it is unlocked.
    </Banner>
  );
}
