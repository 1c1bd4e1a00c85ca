/*
 * Lets the user pick a backup, unlock it with a passphrase and restore it into a separate folder.
 * The pick comes from the table or from a file dialog, and both end in the same selected path.
 * Submitting the form sends that path, the passphrase and an optional folder to
 * recovery.restoreToNewDir. The result is kept in state, and once it is there the form gives way
 * to SwitchFolder, which gets the result and both callbacks.
 */
import { type FormEvent, useState } from 'react';
import type { RecoveryRestoreResult } from '#bridge/calls/recovery-calls.ts';
import type { FoundBackup } from '#bridge/records/recovery-status.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { chooseFile, chooseFolder } from '../../../components/pieces/choose-path.ts';
import { PassphraseField } from '../../../components/pieces/passphrase-field.tsx';
import { PathField } from '../../../components/pieces/path-field.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { BackupTable } from './backup-table.tsx';
import styles from './recovery-screen.module.css';
import { SwitchFolder } from './switch-folder.tsx';
import { useRecoveryAct } from './use-recovery-act.ts';

interface RestoreCardProps {
  /** Newest first */
  backups: FoundBackup[];
  onRecovered: () => void;
  onRefresh: () => void;
}

/** Brings a backup back into a folder of its own, which can then take the place of the damaged one. */
export function RestoreCard({ backups, ...next }: RestoreCardProps) {
  // Path picked through the file dialog. It is kept apart from selected, so the table still gets
  // it after another row is selected.
  const [chosen, setChosen] = useState<string | null>(null);
  // Starts on the newest backup, or null for an empty list. The initial value is read on the first
  // render only, so a later list does not move the selection.
  const [selected, setSelected] = useState(backups[0]?.path ?? null);
  const [passphrase, setPassphrase] = useState('');
  const [targetDir, setTargetDir] = useState('');
  const [restored, setRestored] = useState<RecoveryRestoreResult | null>(null);
  const { act, isBusy } = useRecoveryAct('The backup could not be restored.');
  // The file dialog runs through act too, so isBusy alone could not tell the button that a restore
  // is running.
  const [isRestoring, setIsRestoring] = useState(false);

  async function chooseBackup() {
    await act(async () => {
      const path = await chooseFile('Choose a backup file', ['drumel-backup', 'drumel-bak']);
      // Null leaves the earlier pick as it was.
      if (path === null) return;
      setChosen(path);
      setSelected(path);
    });
  }

  async function restore(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page, losing the state.
    event.preventDefault();
    setIsRestoring(true);
    await act(async () => {
      // Narrows selected to a string for the call. Throwing inside act puts a missing value on the
      // same path as a failed call.
      if (selected === null) throw new Error('Choose a backup first.');
      if (!passphrase) throw new Error('Enter the backup passphrase.');
      // A blank field trims to nothing, and the spread below then adds no targetDir key at all. A
      // typed ' /new ' is sent as '/new'.
      const folder = targetDir.trim();
      setRestored(
        await invoke('recovery.restoreToNewDir', {
          archivePath: selected,
          passphrase,
          ...(folder && { targetDir: folder }),
        }),
      );
      // Reached only after a successful restore, so a failed one keeps the passphrase in the field
      // for another try.
      setPassphrase('');
    });
    setIsRestoring(false);
  }

  return (
    <Section
      title="Restore from a backup"
      actions={
        <Button look="quiet" size="small" disabled={isBusy} onClick={chooseBackup}>
          Choose another backup file…
        </Button>
      }
    >
      <p className="muted prose">
        The backup is restored into a new, empty folder and checked there. The current data directory is not
        touched. You then choose whether to switch to it; the current folder is kept alongside.
      </p>
      <BackupTable backups={backups} chosen={chosen} selected={selected} onSelect={setSelected} />
      {restored ? (
        <SwitchFolder restored={restored} {...next} />
      ) : (
        <form className={styles.restore} onSubmit={restore}>
          <PassphraseField
            label="Backup passphrase"
            hint="The passphrase is never stored. If it is lost, the backup cannot be opened by anyone."
            value={passphrase}
            onChange={setPassphrase}
          />
          <PathField
            label="New folder for the restore"
            placeholder="Defaults to a new folder next to the data directory"
            chooseLabel="Choose folder…"
            choose={() => chooseFolder('Choose a new, empty folder for the restore')}
            disabled={isBusy}
            value={targetDir}
            onChange={setTargetDir}
          />
          <Button type="submit" look="primary" disabled={isBusy || selected === null || !passphrase}>
            {isRestoring ? 'Restoring and checking…' : 'Restore into a new folder'}
          </Button>
        </form>
      )}
    </Section>
  );
}
