import { useState } from 'react';
import type { BridgeInput } from '#bridge/bridge-types.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { Answer } from '../../../components/pieces/answer.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { useTyped } from '../use-typed.ts';
import { ALERT_SETTINGS, type AlertSettingsDraft, toDraft } from './alert-settings-draft.ts';
import { DesktopTest } from './desktop-test.tsx';
import { NotificationForm } from './notification-form.tsx';
import { NOTIFIER_TEXT } from './notifier-text.ts';
import { WebhookCard } from './webhook-card.tsx';

/** How the owner is told of new alerts. */
export function AlertsGroup() {
  const notices = useNotices();
  const query = useCall('alerts.settings', {}, { invalidateDomains: ['triage'] });
  const { typed, type, saved } = useTyped<AlertSettingsDraft>();
  const [secret, setSecret] = useState<string | null>(null);
  const { run, isBusy } = useAct('The alert settings could not be saved.', { on: ALERT_SETTINGS });
  const notifier = query.data && NOTIFIER_TEXT[query.data.notifier];

  /** Each form saves its own part. What was typed in the other one waits there for its own button. */
  async function save(patch: BridgeInput<'alerts.saveSettings'>, done: string) {
    notices.clear('notice');
    await run(async () => {
      const answer = await invoke('alerts.saveSettings', patch);
      // The secret is shown once, and kept nowhere.
      query.show({ ...answer, webhookSecret: null });
      saved(Object.keys(patch) as (keyof AlertSettingsDraft)[]);
      if (answer.webhookSecret !== null) setSecret(answer.webhookSecret);
      notices.tell(done);
    });
  }
  return (
    <>
      <Section
        level={3}
        title="Alerts & Notifications"
        aria-label="Alerts and Notifications"
        data-focus={inboxFocus.alertSettings}
        actions={notifier && <StatusBadge tone={notifier.tone} label={`Desktop: ${notifier.label}`} />}
      >
        <p className="prose">
          One notification for each new high-severity alert, never repeated. Everything else waits for the
          Inbox and the morning digest.
        </p>
        <Answer query={query} unread="The alert settings could not be read">
          {({ settings }) => (
            <>
              <DesktopTest detail={notifier!.detail} disabled={isBusy} onTested={query.reload} />
              <NotificationForm
                draft={{ ...toDraft(settings), ...typed }}
                isBusy={isBusy}
                onChange={type}
                onSave={save}
              />
            </>
          )}
        </Answer>
      </Section>
      {query.data && (
        <WebhookCard
          draft={{ ...toDraft(query.data.settings), ...typed }}
          secret={secret}
          onChange={type}
          onSave={save}
          onHideSecret={() => setSecret(null)}
        />
      )}
    </>
  );
}
