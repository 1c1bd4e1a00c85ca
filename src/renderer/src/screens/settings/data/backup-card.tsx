/*
 * Writes, checks and restores encrypted backups from one set of fields: archive path, passphrase
 * and an optional target folder. Each action validates its input, invokes a bridge method that
 * starts a job, and follows that job to its end before reading the result. Errors are thrown
 * inside `run` of the action's own act, so the checks here and failed jobs take the same way out.
 * Verify and restore share the `check` result shown below the fields, and a finished restore adds
 * the command that switches to the restored copy.
 */
import { useState } from 'react';
import type { AppJob } from '#bridge/records/app-job.ts';
import { BACKUP_FILE_EXTENSION } from '#shared/backup-schedule.ts';
import { CLI_NAME, PRODUCT_SLUG } from '#shared/brand.ts';
import { inboxFocus } from '#shared/inbox/inbox-focus.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatKib } from '../../../components/backup/format-kib.ts';
import { localCalendarDay } from '../../../components/format/dates.ts';
import { nullText } from '../../../components/format/figures.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { chooseFolder } from '../../../components/pieces/choose-path.ts';
import { CopyButton } from '../../../components/pieces/copy-button.tsx';
import { PassphraseField } from '../../../components/pieces/passphrase-field.tsx';
import { PathField } from '../../../components/pieces/path-field.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { followJob } from '../../../jobs/follow-job.ts';
import { jobNumber, jobString } from '../../../jobs/job-result.ts';
import { jobProblem } from '../../../jobs/job-words.ts';
import { type BackupCheck, readBackupCheck } from '../../../jobs/read-backup-check.ts';
import { OWN_COMMAND } from '../../../own-command.ts';
import { CheckResult } from './check-result.tsx';
import styles from './data-group.module.css';

/**
 * Applies to export only. The number 8 is also written out in the error text and in the field's
 * label, so all three have to change together.
 */
const MIN_PASSPHRASE = 8;

/** Backups by hand: one is written, checked, or restored beside the data that is in use. */
export function BackupCard() {
  const [path, setPath] = useState('');
  const [passphrase, setPassphrase] = useState('');
  const [folder, setFolder] = useState('');
  const [check, setCheck] = useState<BackupCheck | null>(null);
  // Null until a restore has finished; the block with the copy button shows only while this holds
  // a command.
  const [switchCommand, setSwitchCommand] = useState<string | null>(null);
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const exporting = useAct('Encrypted backup export failed.', { on: 'backup' });
  const verifying = useAct('Backup verification failed.', { on: 'backup' });
  const restoring = useAct('Backup restore failed.', { on: 'backup' });
  // The actions use this trimmed path, while the field keeps the text as typed. The passphrase is
  // never trimmed, since spaces in it count.
  const archivePath = path.trim();

  /** Says what is being done until it has ended, and fails when it brought nothing. */
  async function follow({ id }: AppJob, doing: string, what: string): Promise<AppJob> {
    notices.tell(doing, { tone: 'data' });
    // `followJob` answers with the ended job even when that job went wrong, so the problem has to
    // be looked for and thrown here. Otherwise callers would read results from a job that has
    // none.
    const job = await followJob(id);
    const problem = jobProblem(job);
    if (problem) throw new Error(`${what} did not finish. ${problem}`);
    return job;
  }

  /** Takes the passphrase out of its field once it was sent. Where the job fails it comes back, to be put right. */
  async function withoutPassphrase<Done>(followed: Promise<Done>): Promise<Done> {
    // Runs once the bridge has accepted the job, as callers await `invoke` first. If that call is
    // rejected, the field was never emptied.
    setPassphrase('');
    try {
      return await followed;
    } catch (error) {
      // `passphrase` is the value from when the action began, and `typed` is what the field holds
      // now. An empty field gets the old passphrase back; if the owner has meanwhile typed a new
      // one, that one stays.
      setPassphrase((typed) => typed || passphrase);
      throw error;
    }
  }

  const write = () =>
    exporting.run(async () => {
      // A passphrase of 7 characters is refused and one of 8 passes. This is checked before the
      // bridge is called, so no job is started for bad input.
      if (!archivePath || passphrase.length < MIN_PASSPHRASE) {
        throw new Error('Provide an output .drumel-backup path and a passphrase of at least 8 characters.');
      }
      const { job } = await invoke('backup.export', { outputPath: archivePath, passphrase });
      const done = await withoutPassphrase(
        follow(job, 'Writing the encrypted backup…', 'Encrypted backup export'),
      );
      // The figures come from the job's result and may be absent, in which case `nullText`
      // supplies the words instead of a number.
      const size = nullText(jobNumber(done, 'bytes'), formatKib);
      const blobs = nullText(jobNumber(done, 'blobCount'));
      const file = nullText(jobString(done, 'archivePath'));
      notices.tell(
        [
          `Exported encrypted backup (${size} KiB · ${blobs} blob(s)) to ${file}. OS keyring secrets excluded.`,
          ...readBackupCheck(done).warnings,
        ].join(' '),
      );
    });

  const verify = () =>
    verifying.run(async () => {
      // Any passphrase that isn't empty will do here, because the archive exists already and its
      // passphrase can't be changed by a length rule.
      if (!archivePath || !passphrase) throw new Error('Provide an archive path and passphrase to verify.');
      const { job } = await invoke('backup.verify', { archivePath, passphrase });
      // Not wrapped in `withoutPassphrase`, so the passphrase stays in the field and a restore can
      // follow without typing it again.
      const result = readBackupCheck(await follow(job, 'Checking the backup…', 'Backup check'));
      // Set before the throw below, so that the details of an invalid backup are shown as well as
      // the error. A job can end well and still report an invalid backup, which is why `valid` is
      // tested separately.
      setCheck(result);
      if (!result.valid) throw new Error(`Backup verification failed: ${result.errors.join('; ')}`);
      notices.tell(
        `Backup verified cleanly (${nullText(result.blobCountVerified)} blobs + all SQLite integrity checks passed).`,
      );
    });

  async function restore() {
    const targetDataDir = folder.trim();
    // This first run only validates. Its answer tells whether the check passed, so missing input
    // is reported before the owner is asked to confirm anything.
    const isReady = await restoring.run(async () => {
      if (!archivePath || !passphrase) throw new Error('Provide archive path and passphrase to restore.');
    });
    if (!isReady) return;
    // The path, folder and passphrase were fixed when the button was pressed, so the restore below
    // uses exactly the path and folder that this dialog names.
    const isMeant = await confirm({
      tone: 'caution',
      title: 'Restore this backup into a new folder?',
      confirmLabel: 'Restore to a new folder',
      body: (
        <>
          <span className="mono">{archivePath}</span> is decrypted into{' '}
          {targetDataDir ? (
            <span className="mono">{targetDataDir}</span>
          ) : (
            'a new folder next to the data directory'
          )}{' '}
          and checked there. The data you are using now is not changed. Agent tokens in the restored copy are
          revoked. Switching to the restored copy is a separate step, shown when the restore finishes.
        </>
      ),
    });
    if (!isMeant) return;
    await restoring.run(async () => {
      // An empty folder field leaves the key out altogether instead of sending '', and the restore
      // then goes to a new folder next to the data directory.
      const target = targetDataDir ? { targetDataDir } : {};
      const { job } = await invoke('backup.restore', { archivePath, passphrase, ...target });
      const done = await withoutPassphrase(follow(job, 'Restoring the backup…', 'Backup restore'));
      // Replaces the result of an earlier verify, so the card shows the check of the restored
      // copy.
      setCheck(readBackupCheck(done));
      // If the job names no command, a general one is shown with `<folder>` left for the owner to
      // fill in.
      const named = jobString(done, 'activateCommand') ?? `${CLI_NAME} restore activate <folder>`;
      // A folder's name can hold "$&", which would mean something in a text.
      const command = named.replace(CLI_NAME, () => OWN_COMMAND);
      setSwitchCommand(command);
      notices.tell(
        `Restored and checked the backup in a new folder: ${nullText(jobString(done, 'targetDataDir'))}. The data directory in use was not touched. To switch to it, quit the app and stop the daemon, then run: ${command}. Agent tokens from the backup were revoked.`,
      );
    });
  }

  return (
    <Section
      level={3}
      title={
        <>
          Encrypted backup and restore (<span className="mono">{BACKUP_FILE_EXTENSION}</span>)
        </>
      }
      note={<StatusBadge tone="neutral" icon="none" label="Encrypted · no keys inside" />}
      data-focus={inboxFocus.backup}
    >
      <p className="muted prose">
        A copy of your data and the evidence it refers to, encrypted with your passphrase. Passwords and keys
        in the system keyring are never included.
      </p>
      <div className={styles.form}>
        <PathField
          label="Backup File Path"
          placeholder={`/path/to/drumel-backup${BACKUP_FILE_EXTENSION}`}
          chooseLabel="Choose folder"
          choose={async () => {
            const chosen = await chooseFolder('Choose backup directory');
            // A choice that brings no folder is passed on as it came. Otherwise a file name is
            // added: choosing /mnt/b gives /mnt/b/, then the slug, a hyphen, today's local date
            // and the backup extension.
            return chosen && `${chosen}/${PRODUCT_SLUG}-${localCalendarDay()}${BACKUP_FILE_EXTENSION}`;
          }}
          value={path}
          onChange={setPath}
        />
        <PassphraseField
          label="Encryption Passphrase (min 8 chars)"
          placeholder="Passphrase (never saved)"
          hint="Keep this passphrase somewhere safe. It is never stored, so if it is lost the backup cannot be opened by anyone."
          value={passphrase}
          onChange={setPassphrase}
        />
        <TextField
          label="Optional Restore Target Directory"
          placeholder="A new, empty folder (defaults to one next to the data directory)"
          autoComplete="off"
          value={folder}
          onChange={setFolder}
        />
        <div className={styles.actions}>
          <Button disabled={exporting.isBusy} onClick={write}>
            Export Encrypted Backup
          </Button>
          <Button disabled={exporting.isBusy} onClick={verify}>
            Verify Archive
          </Button>
          <Button disabled={exporting.isBusy} onClick={restore}>
            Restore Archive
          </Button>
        </div>
      </div>
      {check && <CheckResult {...check} />}
      {switchCommand && (
        <div className={styles.summary}>
          <p>To switch to the restored backup, quit the app, stop the daemon and run:</p>
          <code className="mono">{switchCommand}</code>
          <div className={styles.actions}>
            <CopyButton label="Copy command" text={() => switchCommand} />
          </div>
        </div>
      )}
      {dialog}
    </Section>
  );
}
