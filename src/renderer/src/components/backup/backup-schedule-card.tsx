/*
 * Shows how the nightly backup stands and lets the person change its schedule. The card reads the
 * schedule through `useCall` and hands the status to `Schedule`, which lays unsaved typing over
 * the saved values. Saving and forgetting the passphrase both go through `save`, which sends its
 * changes with `invoke`. It asks for no new read: the card reads again when the service tells of a
 * change in one of the domains it follows.
 */
import { type FormEvent, useState } from 'react';
import type { BridgeInput } from '#bridge/bridge-types.ts';
import { BACKUP_KEEP_RANGE, BACKUP_STALE_DAYS_RANGE } from '#shared/backup-schedule.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { BackupScheduleStatus } from '#shared/daemon-registry/backup-schedule.ts';
import { useAct } from '../../acts/use-act.ts';
import { inWords } from '../../bridge/in-words.ts';
import { invoke } from '../../bridge/invoke.ts';
import { useCall } from '../../bridge/use-call.ts';
import { Banner } from '../pieces/banner.tsx';
import { Button } from '../pieces/button.tsx';
import { chooseFolder } from '../pieces/choose-path.ts';
import { PassphraseField } from '../pieces/passphrase-field.tsx';
import { PathField } from '../pieces/path-field.tsx';
import { Section } from '../pieces/section.tsx';
import { StatusBadge } from '../pieces/status-badge.tsx';
import { TextField } from '../pieces/text-field.tsx';
import { Checkbox } from '../pieces/toggle.tsx';
import { UnreadBanner } from '../pieces/unread-banner.tsx';
import { useConfirm } from '../pieces/use-confirm.tsx';
import { useUsualHeight } from '../pieces/use-usual-height.ts';
import styles from './backup-schedule-card.module.css';
import { KeptBackups } from './kept-backups.tsx';
import { ScheduleFacts } from './schedule-facts.tsx';
import { changedSchedule, savedFields } from './schedule-form.ts';

interface BackupScheduleCardProps {
  /** False where a warning about the passphrase stands already */
  passphraseNote?: boolean;
}

/** Turns the nightly backup on, and tells how it goes. */
export function BackupScheduleCard({ passphraseNote = true }: BackupScheduleCardProps) {
  // The empty input is a new object on each render, but queries are found by its JSON text, so it
  // stays the same query.
  const schedule = useCall('backup.schedule', {}, { invalidateDomains: ['runs', 'triage', 'policy'] });
  // The last good answer outlives a failed read. As the card looks at it before the error, the
  // form stays in place with what is typed, and the error banner shows only when nothing has been
  // read yet.
  const status = schedule.data;
  const place = useUsualHeight('nightly backup', 488, status !== undefined);
  return (
    <Section
      level={3}
      title="Nightly Backup"
      aria-label="Nightly Backup"
      note={status && <Freshness {...status} />}
    >
      <p className="muted prose">
        Off until you turn it on. Writes one encrypted, checked backup a night into the folder you choose; the
        passphrase is kept in this computer's keyring and the backup is never written unencrypted.
      </p>
      <div {...place}>
        {status ? (
          <Schedule status={status} passphraseNote={passphraseNote} />
        ) : schedule.error ? (
          <UnreadBanner retry="Try again" onRetry={schedule.reload}>
            Could not load the backup schedule: {inWords(schedule.error)} Nothing can be changed until it
            loads.
          </UnreadBanner>
        ) : (
          <p role="status" className="muted">
            Reading the backup schedule…
          </p>
        )}
      </div>
    </Section>
  );
}

/**
 * This `stale` is a field of the schedule's status and has nothing to do with the query's own
 * flag. It decides first: a missing `newestVerifiedAt` only matters for the label once the backup
 * is stale.
 */
function Freshness({ stale, newestVerifiedAt }: BackupScheduleStatus) {
  if (!stale) return <StatusBadge tone="pass" icon="none" label="Up to date" />;
  return <StatusBadge tone="warn" icon="none" label={newestVerifiedAt ? 'Out of date' : 'No backup yet'} />;
}

interface ScheduleProps {
  status: BackupScheduleStatus;
  passphraseNote: boolean;
}

/**
 * Drawn only once there is a status, so the form's state can start from saved values and needs no
 * empty form.
 */
function Schedule({ status, passphraseNote }: ScheduleProps) {
  const { settings, hasPassphrase, blockedReason, files } = status;
  const saved = savedFields(status);
  // Typing is kept together with the saved values it was typed over. If someone types a new folder
  // while 7 backups are kept, and 14 is then saved elsewhere, `over` no longer matches and the
  // form shows the saved values again.
  const [typed, setTyped] = useState({ over: saved, fields: saved });
  // Kept apart from the fields because the status only tells whether a passphrase exists, never
  // what it is. A newly read schedule therefore doesn't empty this field; a successful save does.
  const [passphrase, setPassphrase] = useState('');
  const [done, setDone] = useState<string | null>(null);
  const saving = useAct('The backup schedule could not be saved.', { inPlace: true });
  const { confirm, dialog } = useConfirm();
  // What is typed stays until something else was saved, here or elsewhere.
  const isCurrent = JSON.stringify(typed.over) === JSON.stringify(saved);
  const fields = isCurrent ? typed.fields : saved;
  // Builds on the fields now shown, not on `typed.fields`, so typing that was already set aside
  // doesn't come back with the next keystroke. It also ties the typing to the values saved now.
  const change = (part: Partial<typeof fields>) => setTyped({ over: saved, fields: { ...fields, ...part } });

  async function save(changes: BridgeInput<'backup.saveSchedule'>, text: string) {
    // Cleared before the attempt, so an earlier "Saved." doesn't stand beside a new error.
    setDone(null);
    await saving.run(async () => {
      // `invoke` throws when the call fails, which skips the two lines after it. The passphrase
      // then stays in the field for another try, and no success is shown.
      await invoke('backup.saveSchedule', changes);
      setPassphrase('');
      setDone(text);
    });
  }
  async function forgetPassphrase() {
    const isMeant = await confirm({
      title: 'Forget the saved backup passphrase?',
      body: 'The passphrase is removed from the system keyring and the nightly backup stops until you save one again. Backups already written still open with the passphrase they were made with.',
      irreversible: `${PRODUCT_NAME} cannot show you the passphrase afterwards. If you have not kept it somewhere else, the existing backups cannot be opened.`,
      confirmLabel: 'Forget passphrase',
    });
    // Sends only the removal. Other edits in the form are not saved along with it, though a
    // passphrase typed in the field is emptied once the call succeeds.
    if (isMeant) await save({ clearPassphrase: true }, 'Passphrase removed; the nightly backup is paused.');
  }
  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    void save(changedSchedule(fields, passphrase), 'Saved.');
  }
  return (
    <>
      <ScheduleFacts status={status} />
      {blockedReason && fields.enabled && <p className="caution">Not running: {blockedReason}</p>}
      <form className={styles.form} aria-label="Nightly backup schedule" onSubmit={submit}>
        <Checkbox
          label="Back up every night"
          checked={fields.enabled}
          onChange={(enabled) => change({ enabled })}
        />
        <PathField
          label={`Folder (outside the ${PRODUCT_NAME} data folder)`}
          placeholder="/path/to/backups"
          chooseLabel="Browse…"
          choose={() => chooseFolder('Choose the nightly backup folder')}
          value={fields.folder}
          onChange={(folder) => change({ folder })}
        />
        <div className={styles.numbers}>
          <TextField
            type="time"
            label={`Time (local, ${settings.timeZone || 'this computer'})`}
            value={fields.time}
            onChange={(time) => change({ time })}
          />
          <TextField
            type="number"
            label="Backups to keep"
            {...BACKUP_KEEP_RANGE}
            value={fields.keep}
            onChange={(keep) => change({ keep })}
          />
          <TextField
            type="number"
            label="Warn after (days)"
            {...BACKUP_STALE_DAYS_RANGE}
            value={fields.staleAfterDays}
            onChange={(staleAfterDays) => change({ staleAfterDays })}
          />
        </div>
        <PassphraseField
          autoComplete="new-password"
          label={
            hasPassphrase
              ? 'New passphrase (blank keeps the saved one)'
              : 'Passphrase (at least 8 characters)'
          }
          hint={`${passphraseNote ? 'Keep the passphrase somewhere safe too: if it is lost, the backups cannot be opened. ' : ''}Only the backups ${PRODUCT_NAME} wrote are ever deleted when the older ones are pruned.`}
          value={passphrase}
          onChange={setPassphrase}
        />
        <div className={styles.actions}>
          <Button type="submit" disabled={saving.isBusy}>
            Save schedule
          </Button>
          {hasPassphrase && (
            <Button look="quiet" disabled={saving.isBusy} onClick={forgetPassphrase}>
              Forget saved passphrase
            </Button>
          )}
        </div>
      </form>
      {saving.error && <Banner tone="fail">{saving.error}</Banner>}
      {done && <Banner tone="pass">{done}</Banner>}
      {files.length > 0 && <KeptBackups files={files} />}
      {dialog}
    </>
  );
}
