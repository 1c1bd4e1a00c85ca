import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { Disclosure } from '../../../components/pieces/disclosure.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { GOOGLE_SIGN_IN } from './google-access.ts';
import { OwnClient } from './own-client.tsx';
import { SignInSection } from './sign-in-section.tsx';
import type { SignInAttempt } from './use-sign-in-attempt.ts';

interface SignInViewProps {
  settings: AppSettings;
  attempt: SignInAttempt;
}

/** The way to a sign-in: with a client of the owner's own, unless this build brings one along. */
export function SignInView({ settings, attempt }: SignInViewProps) {
  const ownClient = <OwnClient settings={settings} isWaiting={attempt.pending !== null} />;
  if (!settings.googleBundledClient) {
    return (
      <>
        {ownClient}
        <SignInSection settings={settings} attempt={attempt} />
      </>
    );
  }
  const usesOwn = settings.googleClientSource === 'own';
  return (
    <>
      <p>
        Sign in with the Google account that can see your Search Console and Analytics properties.{' '}
        {PRODUCT_NAME} asks for read-only access to both; the sign-in is stored in this computer's keyring.
      </p>
      {usesOwn && (
        <Banner tone="neutral" actions={<BuiltInClientButton disabled={attempt.pending !== null} />}>
          Sign-in uses your own Google client ({settings.googleClientId}).
        </Banner>
      )}
      <SignInSection settings={settings} attempt={attempt} />
      <Disclosure summary="Advanced: use your own Google Cloud client" open={usesOwn}>
        {ownClient}
      </Disclosure>
    </>
  );
}

function BuiltInClientButton({ disabled }: { disabled: boolean }) {
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const { run, isBusy } = useAct('Could not remove your own Google client.', { on: GOOGLE_SIGN_IN });

  async function switchToBuiltIn() {
    const isMeant = await confirm({
      title: 'Use the built-in Google client?',
      body: `${PRODUCT_NAME} forgets your own client ID and removes its secret from the keyring. The next sign-in uses the client built into this app. Your Google Cloud project is not changed.`,
      confirmLabel: 'Use the built-in client',
    });
    if (isMeant) await run(async () => notices.tell((await invoke('settings.googleClientRemove')).message));
  }
  return (
    <>
      <Button size="small" disabled={disabled || isBusy} onClick={switchToBuiltIn}>
        Use the built-in client instead
      </Button>
      {dialog}
    </>
  );
}
