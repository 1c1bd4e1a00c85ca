/*
 * Renders a warning banner when the window and the background service come from different sides of
 * an update, and nothing otherwise. If the service is the newer one, the banner only asks for the
 * window to be reopened. If the service is the older one, it offers a restart button, whose busy
 * state and error text appear in the same banner.
 */
import type { AppStatus } from '#bridge/records/app-status.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { useAct } from '../../acts/use-act.ts';
import { invoke } from '../../bridge/invoke.ts';
import { plural } from '../../components/format/figures.ts';
import { Banner } from '../../components/pieces/banner.tsx';
import { Button } from '../../components/pieces/button.tsx';
import styles from './offline-state.module.css';

interface OutdatedServiceProps {
  status: AppStatus | undefined;
  onRestarted: () => void;
}

/** The service outlives the window, and so an update too. It ends only when somebody says so: it may be at work. */
export function OutdatedService({ status, onRestarted }: OutdatedServiceProps) {
  const { run, isBusy, error } = useAct('The background service could not be restarted.', { inPlace: true });
  // Tested first, so if both flags were set only the advice to reopen the window would show.
  if (status?.daemonNewer) {
    return (
      <Banner tone="warn" className={styles.update}>
        <b className="strong">{PRODUCT_NAME} was updated, and this window is still the old version.</b> Close
        it and start {PRODUCT_NAME} again: until then, some things in it may not work.
      </Banner>
    );
  }
  // A status that is still undefined ends here too, so nothing is drawn until the service has been
  // heard from.
  if (!status?.daemonOutdated) return null;
  // A missing count is taken as 0, which leaves out the sentence about interrupted jobs.
  const running = status.activeRunsCount ?? 0;

  async function restart() {
    await run(() => invoke('app.restartService'));
    onRestarted();
  }
  return (
    <Banner
      tone="warn"
      className={styles.update}
      actions={
        <Button size="small" disabled={isBusy && 'It is being restarted.'} onClick={restart}>
          {isBusy ? 'Restarting…' : 'Restart the service'}
        </Button>
      }
    >
      <p>
        <b className="strong">{PRODUCT_NAME} was updated, and its background service is still the old one.</b>{' '}
        Until it is restarted, some things in this window may not work.
        {running > 0 && ` ${plural(running, 'job')} under way would be interrupted.`}
      </p>
      {error && <p>{error}</p>}
    </Banner>
  );
}
