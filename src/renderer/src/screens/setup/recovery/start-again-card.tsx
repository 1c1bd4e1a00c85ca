/*
 * Offers to put a new, empty database in the place of a lost one, after the user has typed a
 * phrase. The button opens a confirmation, and only a yes reaches recovery.reinitialiseStore,
 * which runs through act. The reply then decides the way out: onRecovered when connected,
 * otherwise a notice and onRefresh.
 */
import type { StorageChoice } from '#bridge/records/recovery-status.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import styles from './recovery-screen.module.css';
import { useRecoveryAct } from './use-recovery-act.ts';

interface StartAgainCardProps {
  store: NonNullable<StorageChoice['store']>;
  /** What it held, in words */
  loss: string;
  onRecovered: () => void;
  onRefresh: () => void;
}

/** For a database that is gone for good. */
export function StartAgainCard({ store, loss, onRecovered, onRefresh }: StartAgainCardProps) {
  const { act, isBusy, tell } = useRecoveryAct('The database could not be started again.');
  const { confirm, dialog } = useConfirm();
  // Shown on the card, asked for in the dialog and sent as the confirmation, so all three share
  // this one value. A store called 'app' would give 'reinitialise app'.
  const phrase = `reinitialise ${store}`;
  const title = `Start ${store}.db again, empty`;

  async function startAgain() {
    const isMeant = await confirm({
      title: `${title}?`,
      body: (
        <>
          <p>
            A new, empty {store}.db is made in its place, and this is recorded in the workspace. It only works
            while the file is missing or empty.
          </p>
          <p>
            <b>Kept:</b> everything in the other databases.
          </p>
        </>
      ),
      irreversible: loss ? `What is lost: ${loss}.` : null,
      confirmLabel: title,
      typed: { phrase },
    });
    // The question is asked outside act, so a refusal clears no earlier notice and starts no work.
    if (!isMeant) return;
    await act(async () => {
      const { connected, file } = await invoke('recovery.reinitialiseStore', { store, confirmation: phrase });
      // Leaves at once, without the notice and the refresh below.
      if (connected) return onRecovered();
      // act cleared the old notice before this work began, so this one outlasts it.
      tell(`${file} was started again, empty.`);
      onRefresh();
    });
  }
  return (
    <Section
      title={title}
      actions={
        <Button disabled={isBusy} onClick={startAgain}>
          {title}…
        </Button>
      }
    >
      <p>
        <b className="strong">What is lost:</b> {loss}.
      </p>
      <p className={`muted prose ${styles.more}`}>
        This is recorded in the workspace. It only works while the file is missing or empty. You are asked to
        type <span className="mono">{phrase}</span> before anything changes.
      </p>
      {dialog}
    </Section>
  );
}
