import { useEffect, useRef, useState } from 'react';
import type { AppSettings } from '#bridge/calls/settings-calls.ts';
import { useKeptFocus } from '../../../components/keyboard/use-kept-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Checkbox } from '../../../components/pieces/toggle.tsx';
import { formatLeft } from './format-left.ts';
import { hasOwnClient } from './google-access.ts';
import { BUSINESS_PROFILE_LABEL } from './google-scope-lines.tsx';
import styles from './google-sign-in.module.css';
import { GoogleSignInButton } from './google-sign-in-button.tsx';
import type { SignInAttempt } from './use-sign-in-attempt.ts';

interface SignInSectionProps {
  settings: AppSettings;
  attempt: SignInAttempt;
}

/** Begins a sign-in, and waits for the browser to come back. */
export function SignInSection({ settings, attempt: { pending, isBusy, begin, cancel } }: SignInSectionProps) {
  const [wantsBusinessProfile, setWantsBusinessProfile] = useState(false);
  const { googleBundledClient = false, googleClientSource } = settings;
  const ownClient = hasOwnClient(settings);
  // Google grants it to an owner's own project only.
  const offersBusinessProfile = !googleBundledClient || googleClientSource === 'own';
  const refusal =
    ownClient || googleBundledClient
      ? undefined
      : ownClient === null
        ? 'The system keyring can’t be read'
        : 'Save the OAuth client first';
  // From the button that begins to the one that cancels, and back.
  const section = useRef<HTMLDivElement>(null);
  const keptFocus = useKeptFocus(() => section.current?.querySelector('button'));
  return (
    <div ref={section} className={styles.signIn} {...keptFocus}>
      {offersBusinessProfile ? (
        <Checkbox
          label={BUSINESS_PROFILE_LABEL}
          disabled={pending !== null}
          checked={wantsBusinessProfile}
          onChange={setWantsBusinessProfile}
        />
      ) : (
        <p className="muted">Business Profile needs your own Google Cloud client (Advanced, below).</p>
      )}
      {pending ? (
        <>
          <div className={styles.acts}>
            <p>
              <span role="status">Waiting for Google…</span> <TimeLeft until={pending.expiresAt} />
            </p>
            <Button onClick={cancel}>Cancel</Button>
          </div>
          {pending.authUrl && (
            <div className="small muted">
              <p>The consent page opened in your browser. If it did not, open this address:</p>
              <p className={`mono ${styles.address}`}>{pending.authUrl}</p>
            </div>
          )}
        </>
      ) : (
        <>
          <GoogleSignInButton
            disabled={isBusy || refusal !== undefined}
            title={refusal}
            onClick={() => begin(offersBusinessProfile && wantsBusinessProfile)}
          />
          {ownClient === false && !googleBundledClient && (
            <p className="small muted">Save your client ID and secret above first.</p>
          )}
        </>
      )}
    </div>
  );
}

function TimeLeft({ until }: { until: string | null }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  const left = formatLeft(until, now);
  return left && <span className="num">{left} left</span>;
}
