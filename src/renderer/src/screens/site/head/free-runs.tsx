import { History, Play } from 'lucide-react';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import styles from './site-workspace-header.module.css';

const HISTORY_MONTHS = 16;
const LOAD_HISTORY = `Load ${HISTORY_MONTHS} months of Search Console data (US$0)`;

/** The two collections that cost nothing. One is queued at a time. */
export function FreeRuns({ siteUid }: { siteUid: string }) {
  const notices = useNotices();
  const snapshot = useAct('Failed to trigger snapshot.');
  const history = useAct('Failed to start 16-month GSC backfill.');
  const disabled = (snapshot.isBusy || history.isBusy) && 'A run is being queued.';

  const takeSnapshot = () =>
    snapshot.run(async () => {
      const { message } = await invoke('runs.snapshot', { siteUid });
      notices.tell(message);
    });
  const loadHistory = () =>
    history.run(async () => {
      const { message } = await invoke('runs.gscBackfill', { siteUid, months: HISTORY_MONTHS });
      notices.tell(message);
    });

  return (
    <>
      <Button icon={Play} look="primary" disabled={disabled} onClick={takeSnapshot}>
        {snapshot.isBusy ? (
          'Queuing snapshot…'
        ) : (
          <span>
            <span className={styles.wide}>Run Free </span>Snapshot (US$0)
          </span>
        )}
      </Button>
      <Button
        icon={History}
        aria-label={history.isBusy ? 'Queuing history…' : LOAD_HISTORY}
        tip={LOAD_HISTORY}
        disabled={disabled}
        onClick={loadHistory}
      >
        <span className={styles.history}>
          {history.isBusy ? 'Queuing history…' : `Load ${HISTORY_MONTHS} months (US$0)`}
        </span>
      </Button>
    </>
  );
}
