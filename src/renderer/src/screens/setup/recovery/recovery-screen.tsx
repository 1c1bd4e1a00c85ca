/*
 * Lays out what went wrong and what can be done about it, led by the choices that the storage
 * problem carries. Those choices decide which cards appear, while the database table and the
 * footer don't depend on them. The two callbacks travel together as `next` to the cards and the
 * footer, so each of them can report that the service is back or that the status should be read
 * again.
 */
import { CircleX } from 'lucide-react';
import type { RecoveryStatus, StorageProblem } from '#bridge/records/recovery-status.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { NoticeBoard } from '../../../acts/notice-board.tsx';
import { invoke } from '../../../bridge/invoke.ts';
import { BrandMark, Wordmark } from '../../../components/pieces/brand.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { NoticeBanners } from '../../../components/pieces/notice-banners.tsx';
import { DatabaseTable } from './database-table.tsx';
import styles from './recovery-screen.module.css';
import { RestoreCard } from './restore-card.tsx';
import { StartAgainCard } from './start-again-card.tsx';
import { useRecoveryAct } from './use-recovery-act.ts';

interface RecoveryScreenProps {
  status: RecoveryStatus;
  /** The service is back. */
  onRecovered: () => void;
  /** Something was tried, and the service is still away. */
  onRefresh: () => void;
}

/** Stands in place of the whole window while its data can't be opened. */
export function RecoveryScreen({ status, ...next }: RecoveryScreenProps) {
  const { problem, stores, dataDir, backups } = status;
  // Without a problem there are no choices, so neither a restore nor a start again card is
  // offered.
  const choices = problem?.choices ?? [];
  // Restoring gets one card however many choices name it, whereas starting again gets one per
  // store: two such choices for different stores give two cards. A choice to start again that
  // names no store is left out, as the card would have nothing to act on.
  return (
    <NoticeBoard>
      <div className={styles.screen}>
        <div className={styles.content}>
          <p className={styles.brand}>
            <BrandMark size={20} />
            <Wordmark />
          </p>
          <h1 className={styles.title}>{PRODUCT_NAME} cannot open its data</h1>
          {problem && (
            <>
              <p className={styles.problem}>
                <CircleX />
                {problem.title}
              </p>
              <WhatHappened problem={problem} dataDir={dataDir} />
            </>
          )}
          <div className={styles.notices}>
            <NoticeBanners />
          </div>
          {choices.some(({ id }) => id === 'restore_backup') && <RestoreCard backups={backups} {...next} />}
          {choices.map(
            ({ id, store, loss }) =>
              id === 'reinitialise_store' &&
              store && <StartAgainCard key={store} store={store} loss={loss ?? ''} {...next} />,
          )}
          {stores.length > 0 && <DatabaseTable stores={stores} />}
        </div>
        <Help {...next} />
      </div>
    </NoticeBoard>
  );
}

/**
 * Explains the problem in words and names the data directory, so that the owner can find the files
 * by hand.
 */
function WhatHappened({ problem, dataDir }: { problem: StorageProblem; dataDir: string }) {
  // Updating the app and reporting the problem have no card of their own, so their label is shown
  // as plain advice. If both are among the choices, only the one listed first appears.
  const advice = problem.choices.find(({ id }) => id === 'update_app' || id === 'report_problem');
  return (
    <section className={styles.happened} aria-label="What happened">
      <div>
        <h2 className="strong">What happened</h2>
        <p className="muted">{problem.summary}</p>
        {advice && <p>{advice.label}</p>}
        <p className="muted">
          Data directory: <span className={`mono ${styles.path}`}>{dataDir}</span>
        </p>
      </div>
      <p className={styles.safe}>
        <b>Nothing was changed.</b> Your data is exactly as it was.
      </p>
    </section>
  );
}

/** What changes nothing stays in sight. */
function Help({ onRecovered, onRefresh }: Omit<RecoveryScreenProps, 'status'>) {
  // The three buttons share this one hook, so while one act runs all of them are disabled. The
  // text is handed over as the wording for a failure.
  const { act, isBusy, tell } = useRecoveryAct('That did not work.');

  // A retry that gets through without a connection is an answer and not an error, so it is told
  // here in its own words. Only then is a refresh asked for, as the problem may have changed with
  // the attempt. Once connected, onRecovered takes over and the refresh is skipped.
  const tryAgain = () =>
    act(async () => {
      const { connected } = await invoke('recovery.retry');
      if (connected) return onRecovered();
      tell('The background service still cannot start.');
      onRefresh();
    });
  // When the log can't be opened, its path is told instead, so that it can still be found by hand.
  const openLog = () =>
    act(async () => {
      const { opened, logPath } = await invoke('recovery.openLog');
      if (!opened) tell(`The log is at ${logPath}`);
    });
  // When copying to the clipboard fails, the diagnostics themselves are shown as the message, so
  // that they aren't lost.
  const copyDiagnostics = () =>
    act(async () => {
      const { copied, text } = await invoke('recovery.copyDiagnostics');
      tell(
        copied
          ? 'Diagnostics copied to the clipboard. They contain no passwords, tokens or passphrases.'
          : text,
      );
    });
  return (
    <footer className={styles.foot}>
      <div>
        <Button disabled={isBusy} onClick={tryAgain}>
          Try again
        </Button>
        <Button look="quiet" disabled={isBusy} onClick={openLog}>
          Open log
        </Button>
        <Button look="quiet" disabled={isBusy} onClick={copyDiagnostics}>
          Copy diagnostics
        </Button>
      </div>
    </footer>
  );
}
