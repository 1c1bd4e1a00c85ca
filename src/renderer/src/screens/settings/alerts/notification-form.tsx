/*
 * Shows the notification settings as a fully controlled form that keeps no state of its own. Each
 * field reads its value from the draft it is given and answers a change by passing a small patch
 * to `onChange`, so a new value shows only once the parent hands back a changed draft. Submitting
 * gathers the notification part of that draft into one patch and gives it to `onSave` along with
 * the text to tell afterwards.
 */
import type { FormEvent } from 'react';
import { ALERT_KINDS } from '#shared/alert-kinds.ts';
import { INBOX_KINDS } from '#shared/inbox/inbox-kinds.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NumberField, TextField } from '../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../components/pieces/toggle.tsx';
import type { AlertFormProps } from './alert-settings-draft.ts';
import styles from './alerts-group.module.css';

interface NotificationFormProps extends AlertFormProps {
  /**
   * Comes from the parent, because the save itself runs there. It disables the button and also
   * makes `send` drop a submit.
   */
  isBusy: boolean;
}

/** When and of what the owner is told. Nothing is saved before the form is sent. */
export function NotificationForm({ draft, onChange, onSave, isBusy }: NotificationFormProps) {
  const { desktop, kinds, quietHours, digest, rateLimitPerHour, timeZone } = draft;

  function send(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the window, so it comes
    // before the busy check.
    event.preventDefault();
    // All six settings go out together, changed or not. The hourly limit is converted only here,
    // so the draft can hold whatever stands in the field while it is edited: '20' is sent as 20,
    // and empty text as 0.
    const patch = {
      desktop,
      kinds,
      quietHours,
      digest,
      timeZone,
      rateLimitPerHour: Number(rateLimitPerHour),
    };
    // A submit during a running save is dropped and not queued. The draft stays as it is, so it
    // can be sent again.
    if (!isBusy) onSave(patch, 'Notification settings saved.');
  }
  // Quiet hours, digest and kinds are spread before their one change, so moving the start from
  // 22:00 to 23:00 still passes on the same end and switch. A kind that is absent from `kinds`
  // shows as checked, since only an explicit false turns it off.
  return (
    <form aria-label="Notification settings" className={styles.form} onSubmit={send}>
      <div>
        <div className={styles.switches}>
          <Checkbox
            label="Desktop notifications"
            checked={desktop.enabled}
            onChange={(enabled) => onChange({ desktop: { enabled } })}
          />
          <Checkbox
            label="Quiet hours"
            checked={quietHours.enabled}
            onChange={(enabled) => onChange({ quietHours: { ...quietHours, enabled } })}
          />
          <Checkbox
            label="Morning digest"
            checked={digest.enabled}
            onChange={(enabled) => onChange({ digest: { ...digest, enabled } })}
          />
        </div>
        <TextField
          layout="line"
          type="time"
          label="Quiet from"
          value={quietHours.start}
          onChange={(start) => onChange({ quietHours: { ...quietHours, start } })}
        />
        <TextField
          layout="line"
          type="time"
          label="Quiet until"
          value={quietHours.end}
          onChange={(end) => onChange({ quietHours: { ...quietHours, end } })}
        />
        <TextField
          layout="line"
          type="time"
          label="Digest at"
          value={digest.time}
          onChange={(time) => onChange({ digest: { ...digest, time } })}
        />
        <NumberField
          layout="line"
          label="Most notifications an hour"
          inputMode="numeric"
          value={rateLimitPerHour}
          onChange={(rateLimitPerHour) => onChange({ rateLimitPerHour })}
        />
        <TextField
          layout="line"
          label="Time zone"
          spellCheck={false}
          value={timeZone}
          onChange={(timeZone) => onChange({ timeZone })}
        />
      </div>
      <fieldset className={styles.kinds}>
        <legend className="strong">Notify for</legend>
        {ALERT_KINDS.map((kind) => (
          <Checkbox
            key={kind}
            label={INBOX_KINDS[kind].label}
            checked={kinds[kind] !== false}
            onChange={(isOn) => onChange({ kinds: { ...kinds, [kind]: isOn } })}
          />
        ))}
      </fieldset>
      <Button type="submit" look="primary" disabled={isBusy}>
        Save Notification Settings
      </Button>
    </form>
  );
}
