/*
 * Shows whether a PageSpeed Insights key is saved and lets the owner save, replace or remove it.
 * Saving is left to `KeyForm`, which gets a `send` function from here, while removal is handled
 * here, behind a confirmation. Badge, help text, field label and Remove button all follow the one
 * `saved` value from the app settings.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useSectionFocus } from '../../../components/keyboard/use-section-focus.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { PagespeedKeyLinks } from '../google-sign-in/console-link.tsx';
import { useAppSettings } from '../use-app-settings.ts';
import styles from './connections-group.module.css';
import { KeyForm } from './key-form.tsx';

/**
 * `what` also names the removal act below, so the same words stand for the key both when it is
 * saved and when it is removed.
 */
const KEY = {
  what: 'PageSpeed Insights key',
  usedFor: 'Every PageSpeed check uses this key from now on.',
};

/** The key without which no page speed is measured. */
export function PagespeedKeyForm() {
  // Has four values: true, false, null when the keyring can't be read, and undefined before the
  // settings have arrived.
  const saved = useAppSettings().data?.pagespeedKeySaved;
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const sectionFocus = useSectionFocus();
  const removal = useAct('Could not remove the PageSpeed Insights key.', { on: KEY.what });

  async function remove() {
    // Waits for the owner's answer in the dialog, which appears only because `dialog` is rendered
    // at the end of the section. The question is asked before `removal.run`, so backing out starts
    // no act and tells nothing.
    const isMeant = await confirm({
      title: 'Remove the saved PageSpeed Insights key?',
      body: `${PRODUCT_NAME} removes the key from the system keyring. Google refuses PageSpeed checks sent without a key, so page speed is not measured for any site until you save a key again.`,
      confirmLabel: 'Remove key',
      cancelLabel: 'Keep it',
    });
    if (!isMeant) return;
    await removal.run(async () => {
      const { removed } = await invoke('pagespeed.removeApiKey', {});
      // Finding no key to remove is not treated as a failure. It gets its own text, so the notice
      // does not claim a removal that did not take place.
      notices.tell(removed ? 'Removed the PageSpeed Insights key.' : 'No PageSpeed Insights key was saved.');
    });
  }
  // The header compares with `===` to keep the values apart: false brings the badge and the help
  // on making a key, null only says that the keyring can't be read, and undefined shows no state
  // at all. A plain `!saved` would tell owners to make a key while the settings are still loading.
  return (
    <section className={styles.pagespeed} data-focus={inboxFocus.pagespeedKey} {...sectionFocus}>
      <header>
        <h4 className="strong">PageSpeed Insights API key</h4>
        {saved === true && <StatusBadge tone="pass" label="Set" />}
        {saved === false && <StatusBadge tone="warn" label="Not set" />}
        {saved === null && <NullValue reason="The system keyring cannot be read" />}
      </header>
      {saved === false && (
        <>
          <p className="small muted">
            Google refuses PageSpeed checks sent without a key, so page speed is not measured until one is
            saved. To make one, enable the API in your own Google Cloud project, then create an API key on the
            Credentials page.
          </p>
          <PagespeedKeyLinks />
        </>
      )}
      <KeyForm
        label={saved ? 'Replace the key' : 'Key'}
        placeholder="Stored in the system keyring only"
        action="Save PageSpeed Key"
        saved={saved}
        wording={KEY}
        failed="Could not save the PageSpeed Insights key."
        send={async (apiKey) => {
          await invoke('pagespeed.saveApiKey', { apiKey });
          // Reached only when the save went through; a rejected call skips it and leaves the typed
          // key in the field.
          return 'Saved the PageSpeed Insights key in the system keyring. The next daily check uses it.';
        }}
      >
        {saved && (
          <Button look="quiet" disabled={removal.isBusy} onClick={remove}>
            Remove Key
          </Button>
        )}
      </KeyForm>
      {dialog}
    </section>
  );
}
