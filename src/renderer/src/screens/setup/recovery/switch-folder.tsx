/*
 * Shows the outcome of a finished restore and lets the user make the restored folder the current
 * one. Sites, revoked tokens and warnings come straight from the restore result. The switch itself
 * goes through a typed confirmation and then recovery.activate. As in StartAgainCard, a connected
 * reply ends in onRecovered, and any other in a notice and onRefresh.
 */
import type { RecoveryRestoreResult } from '#bridge/calls/recovery-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { UNKNOWN } from '../../../components/format/figures.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import styles from './recovery-screen.module.css';
import { useRecoveryAct } from './use-recovery-act.ts';

/**
 * The word shown on the card, asked for in the dialog and sent with the call. Changing it here
 * changes all three, and recovery.activate has to accept the new word.
 */
const ACTIVATE_PHRASE = 'switch';

interface SwitchFolderProps {
  restored: RecoveryRestoreResult;
  /**
   * Called when the switch succeeded and the reply says connected.
   */
  onRecovered: () => void;
  /**
   * Called when the switch succeeded but the reply says not connected.
   */
  onRefresh: () => void;
}

/** What a restore brought back, and the step that makes it the workspace. */
export function SwitchFolder({ restored, onRecovered, onRefresh }: SwitchFolderProps) {
  const { targetDataDir, backupCreatedAt, sites, revokedAgentTokens, warnings } = restored;
  const { act, isBusy, tell } = useRecoveryAct('The folders could not be switched.');
  const { confirm, dialog } = useConfirm();
  // Stays falsy when the backup has no creation time, and both sentences that use it then drop
  // their 'made …' part.
  const madeAt = backupCreatedAt && formatTimestamp(backupCreatedAt);

  async function switchFolder() {
    const isMeant = await confirm({
      tone: 'caution',
      title: 'Switch to the restored folder?',
      body: (
        <>
          <p>
            {PRODUCT_NAME} starts again from <span className={`mono ${styles.path}`}>{targetDataDir}</span>,
            which holds the backup{madeAt && ` made ${madeAt}`}.
          </p>
          <p>
            <b>Kept:</b> the current data directory is renamed and kept, not deleted.
          </p>
        </>
      ),
      confirmLabel: 'Switch to the restored folder',
      cancelLabel: 'Not now',
      typed: { phrase: ACTIVATE_PHRASE, label: 'To switch to the restored folder, type' },
    });
    // Up to here nothing has been sent, so declining leaves both folders as they are and the card
    // open for a later try.
    if (!isMeant) return;
    await act(async () => {
      // restoredDir is the folder the restore reported, not the one typed in the form, which may
      // have been left blank.
      const { connected, previousDataDir } = await invoke('recovery.activate', {
        restoredDir: targetDataDir,
        confirmation: ACTIVATE_PHRASE,
      });
      // A missing connection is not treated as an error here: the folders are already switched, so
      // the text below says so and names the folder that was kept, or UNKNOWN if the reply has
      // none.
      if (connected) return onRecovered();
      tell(
        `Switched. The previous data directory was kept at ${previousDataDir ?? UNKNOWN}, but the background service has not started yet.`,
      );
      onRefresh();
    });
  }

  return (
    <div className={styles.restored}>
      <p className="strong">
        Restored and checked in <span className={`mono ${styles.path}`}>{targetDataDir}</span>
        {madeAt && ` (backup made ${madeAt})`}.
      </p>
      <p>
        Sites: {sites.join(', ') || 'none'}.{' '}
        {revokedAgentTokens > 0
          ? `${revokedAgentTokens} agent token(s) from the backup were revoked; mint new ones in Settings once you are back in.`
          : 'No agent tokens needed revoking.'}
      </p>
      {warnings.map((warning) => (
        <p key={warning} className="caution">
          {warning}
        </p>
      ))}
      <p className="muted">
        The current data directory is renamed and kept, not deleted. You are asked to type{' '}
        <span className="mono">{ACTIVATE_PHRASE}</span> before anything changes.
      </p>
      <Button look="primary" disabled={isBusy} onClick={switchFolder}>
        Switch to the restored folder…
      </Button>
      {dialog}
    </div>
  );
}
