/*
 * Lets the owner set a webhook address, turn the webhook on or off, ask for a new signing secret
 * and send a test event. Settings changes go through the parent's `onChange` and `onSave`, while
 * the test is invoked from here and reports through notices. A signing secret comes in as a prop
 * and stands in a banner until the parent takes it away.
 */
import { type FormEvent, useRef } from 'react';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { WebhookTest } from '#shared/daemon-registry/outputs/alert-delivery.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { plural } from '../../../components/format/figures.ts';
import { useKeptFocus } from '../../../components/keyboard/use-kept-focus.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { ALERT_SETTINGS, type AlertFormProps } from './alert-settings-draft.ts';
import styles from './alerts-group.module.css';

interface WebhookCardProps extends AlertFormProps {
  /** The signing secret, right after it was made */
  secret: string | null;
  /**
   * The card keeps no copy of the secret, so the banner goes only when the parent sets `secret`
   * back to null.
   */
  onHideSecret: () => void;
}

/**
 * Used twice: in the introduction, and after a test result whose status is in `MAY_NOT_SHOW`.
 */
const NOT_SHOWN =
  'Microsoft Teams and Google Chat accept only messages in their own format, and show none of these.';
/** Teams accepts whatever it is sent with HTTP 202, and Google Chat refuses these with HTTP 400. */
const MAY_NOT_SHOW: readonly unknown[] = [202, 400];

/** Where alerts are sent besides, if the owner wants it. */
export function WebhookCard({ draft, secret, onChange, onSave, onHideSecret }: WebhookCardProps) {
  const notices = useNotices();
  const { run, isBusy } = useAct('The test event could not be sent.', { on: ALERT_SETTINGS });
  const { webhook } = draft;
  // The trimmed address decides whether the form can be sent and is what gets saved, while the
  // field goes on showing the draft as typed. A null address and one of spaces alone both become
  // '' here.
  const url = webhook.url?.trim() ?? '';
  const form = useRef<HTMLFormElement>(null);
  // Some buttons here leave the page when used, such as Turn Off and Hide. The input is looked up
  // inside a function because the form's ref is still empty during the first render.
  const keptFocus = useKeptFocus(() => form.current?.querySelector('input'));

  function turnOn(event: FormEvent) {
    event.preventDefault();
    // Serves both labels of the submit button: saving a new address for a webhook that is already
    // on sends `enabled: true` again.
    if (url && !isBusy) onSave({ webhook: { enabled: true, url } }, 'Webhook on.');
  }
  async function sendTest() {
    notices.clear('notice');
    await run(async () => {
      // The call carries no address, so text typed in the field but not yet saved is not passed
      // along with the test.
      const test = await invoke('alerts.testWebhook');
      // There are three outcomes. An undelivered test is told as a failure, a delivered one with
      // status 202 as a warning because the message may still not be seen, and a delivered one
      // with status 200 as a plain notice.
      if (!test.delivered) notices.fail(describeTest(test));
      else notices.tell(describeTest(test), MAY_NOT_SHOW.includes(test.status) ? { tone: 'warn' } : {});
    });
  }
  // The hint about the keyring needs a webhook that is on and an address that is exactly null.
  // Once something is typed the draft holds a string, so the hint stays away even if the field is
  // emptied again.
  return (
    <Section level={3} title="Webhook (optional)" {...keptFocus}>
      <p className="muted prose">
        Sends each new alert and the digest as signed JSON to an HTTPS address you choose. Off unless you turn
        it on. Slack and Discord show them as messages. {NOT_SHOWN}
      </p>
      <form ref={form} aria-label="Webhook" className={styles.webhook} onSubmit={turnOn}>
        <TextField
          label="Webhook URL"
          placeholder="https://"
          mono
          autoComplete="off"
          spellCheck={false}
          hint={
            webhook.enabled &&
            webhook.url === null &&
            (webhook.hasSecret
              ? 'It has one, in the system keyring, which can’t be read now.'
              : 'This computer’s keyring has no address for it. Enter it again.')
          }
          value={webhook.url ?? ''}
          onChange={(url) => onChange({ webhook: { ...webhook, url } })}
        />
        <div className={styles.acts}>
          <Button type="submit" disabled={isBusy || (!url && 'Enter the address first.')}>
            {webhook.enabled ? 'Save Webhook' : 'Turn Webhook On'}
          </Button>
          {webhook.enabled && (
            <>
              <Button disabled={isBusy} onClick={sendTest}>
                Send Test
              </Button>
              <Button
                disabled={isBusy}
                onClick={() => onSave({ rotateWebhookSecret: true }, 'New signing secret made.')}
              >
                New Secret
              </Button>
              <Button
                look="quiet"
                disabled={isBusy}
                onClick={() => onSave({ webhook: { enabled: false } }, 'Webhook off.')}
              >
                Turn Off
              </Button>
            </>
          )}
        </div>
      </form>
      {secret !== null && (
        <Banner
          tone="pass"
          actions={
            <Button look="quiet" size="small" onClick={onHideSecret}>
              Hide
            </Button>
          }
        >
          Signing secret, shown once: <code className={`mono ${styles.secret}`}>{secret}</code>. Give it to
          the receiver; {PRODUCT_NAME} keeps it in the keyring.
        </Banner>
      )}
    </Section>
  );
}

function describeTest({ delivered, status, attempts, reason }: WebhookTest): string {
  const tries = plural(attempts, 'attempt');
  const outcome = delivered
    ? `Test event delivered (HTTP ${status ?? 'unknown'}, ${tries}).`
    : `Test event not delivered: ${reason ?? 'unknown reason'} after ${tries}.`;
  // The note follows the status and not the delivery, so an undelivered test with status 400 gets
  // it too. A null status is not in the list and leaves the outcome by itself.
  return MAY_NOT_SHOW.includes(status) ? `${outcome} ${NOT_SHOWN}` : outcome;
}
