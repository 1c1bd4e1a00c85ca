/*
 * Lays out the keyring notice, the Google sign-in and the key forms on one settings page. Each
 * `KeyForm` takes its wording, whether a key is already saved, and a `send` function that passes
 * the secret to the bridge and answers with the text to tell. The group never holds a typed secret
 * itself; that stays in the form until `send` is called with it.
 */
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Columns, Section } from '../../../components/pieces/section.tsx';
import { GoogleSignInCard } from '../google-sign-in/google-sign-in-card.tsx';
import { useAppSettings } from '../use-app-settings.ts';
import styles from './connections-group.module.css';
import { KeyForm } from './key-form.tsx';
import { KeyringBanner } from './keyring-banner.tsx';
import { PagespeedKeyForm } from './pagespeed-key-form.tsx';

/** Every sign-in and key for free data. */
export function ConnectionsGroup() {
  // Undefined until the settings have been read, hence the `?.` on each `saved` prop below. The
  // forms then get undefined, which is different from false (no key) and from null (keyring can't
  // be read).
  const settings = useAppSettings().data;
  // The banner renders nothing while the keyring is unlocked. The forms are shown in either case,
  // so a locked keyring is explained above them rather than hiding them.
  return (
    <>
      <KeyringBanner />
      <Columns className={styles.columns}>
        <div className={styles.google} data-focus={inboxFocus.googleSignIn}>
          <GoogleSignInCard />
          <KeyForm
            label="Service account key (JSON), an alternative to signing in; kept in the system keyring"
            placeholder='{"type":"service_account","client_email":"...","private_key":"..."}'
            isFile
            action="Store Service Account in Keyring"
            saved={settings?.serviceAccountSaved}
            wording={{
              what: 'Google service account',
              usedFor:
                'Search Console and Analytics reads that use the service account use this one from now on.',
            }}
            failed="Failed to store Google Service Account JSON."
            send={async (secret) =>
              (await invoke('settings.saveSecret', { kind: 'google_service_account', secret })).message
            }
          />
        </div>
        <Section level={3} title="Optional API Keys (kept in the system keyring)" className={styles.keys}>
          <PagespeedKeyForm />
          <KeyForm
            label="Bing Webmaster Tools API Key"
            placeholder="Stored fail-closed in OS keyring"
            action="Save Bing Key"
            saved={settings?.bingKeySaved}
            wording={{
              what: 'Bing Webmaster Tools key',
              usedFor: 'Bing reads use this key from now on.',
            }}
            failed="Could not store Bing API key."
            send={async (apiKey) => {
              // Awaited before the text is returned, so a rejected call never reports a stored
              // key. `KeyForm` has already trimmed the key and does not call this for an empty
              // one.
              await invoke('bing.saveApiKey', { apiKey });
              return 'Stored the Bing Webmaster Tools API key in the system keyring.';
            }}
          />
          <KeyForm
            label="ABR Lookup GUID (AU Business Register)"
            placeholder="Your own GUID, to look ABNs up in the register"
            action="Save ABR GUID"
            saved={settings?.abrGuidSaved}
            wording={{
              what: 'ABN Lookup GUID',
              usedFor: 'ABN checks against the Australian Business Register use this GUID from now on.',
            }}
            failed="Could not store ABR GUID."
            send={async (guid) => {
              await invoke('au.saveAbrGuid', { guid });
              // The text is fixed here, whereas the service account form above tells the `message`
              // that its call answers with.
              return 'Stored the ABR Lookup GUID in the system keyring.';
            }}
          />
        </Section>
      </Columns>
    </>
  );
}
