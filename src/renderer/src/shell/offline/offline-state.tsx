/*
 * Shows a banner while the service is away, with a countdown to the next try, a retry button and a
 * way to the log. `OfflineState` stays subscribed to connection events and passes them on to the
 * connection store; what it reads back through `useConnection` decides whether `AwayPanel` is
 * mounted. The panel takes its tries from `useReconnecting` and its time from `useClock`, and
 * works out its wording from the two on each render.
 */
import { useEffect, useState } from 'react';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { type ConnectionSnapshot, OFFLINE_ACTION_REASON, reportConnection } from '../../bridge/connection.ts';
import { invoke } from '../../bridge/invoke.ts';
import { useConnection } from '../../bridge/use-connection.ts';
import { useEvent } from '../../bridge/use-event.ts';
import { plural } from '../../components/format/figures.ts';
import { Banner } from '../../components/pieces/banner.tsx';
import { Button } from '../../components/pieces/button.tsx';
import { OWN_COMMAND } from '../../own-command.ts';
import styles from './offline-state.module.css';
import { REASON_ID } from './paused-actions.ts';
import { useReconnecting } from './use-reconnecting.ts';

interface OfflineStateProps {
  /** Runs after every try to reach the service. */
  onRetry?: () => void;
}

/**
 * Keyed by connection phase. The entry for "online" is there for completeness of the lookup, as
 * the panel is not rendered in that phase.
 */
const TITLES = {
  online: '',
  offline: `The ${PRODUCT_NAME} daemon is not answering.`,
  starting: `The ${PRODUCT_NAME} daemon is starting.`,
  restoring: 'A restored backup is being switched in.',
};

/** Says once, above every screen, that the service is away, and brings it back. */
export function OfflineState({ onRetry }: OfflineStateProps) {
  const connection = useConnection();
  // Subscribed here and not in the panel, which is unmounted while online and so could not hear
  // the event that ends that phase.
  useEvent('daemon.connection', ({ connected, state, message }) =>
    reportConnection(connected, state, message),
  );
  // Coming back online unmounts the panel, so a log path shown during one outage does not reappear
  // in the next.
  return connection.phase === 'online' ? null : <AwayPanel {...connection} onRetry={onRetry} />;
}

function AwayPanel({ phase, message, since, onRetry }: ConnectionSnapshot & OfflineStateProps) {
  const { isTrying, nextTryAt, retry } = useReconnecting(phase, onRetry);
  const now = useClock(nextTryAt);
  /** Where the log is, once nothing could open it. */
  const [logPath, setLogPath] = useState<string | null>(null);
  // Whole minutes, rounded down: 150,000 ms gives 2. Below one minute, or with no known start, it
  // is 0 and the sentence is left out.
  const minutesAway = since === null ? 0 : Math.floor((now - since) / 60_000);

  async function openLog() {
    // A failed call becomes null and is then treated like a log that opened: no path is shown. The
    // path appears only on an explicit `opened: false`, and a later success clears it.
    const answer = await invoke('recovery.openLog').catch(() => null);
    setLogPath(answer?.opened === false ? answer.logPath : null);
  }
  // The order of the checks matters: restoring outranks any try, and a try under way outranks the
  // countdown. Past the null check, `nextTryAt` is a number that can be subtracted from.
  function whatIsTried() {
    if (phase === 'restoring') return `${PRODUCT_NAME} reconnects once the restored folder is in place.`;
    if (isTrying) return 'Trying to reach it now…';
    if (nextTryAt === null) return 'Trying to reach it again.';
    const wait = seconds(nextTryAt - now);
    return `Trying to reach it again, and to start it if it is not running: next try in ${wait}.`;
  }

  return (
    <Banner
      role="alert"
      tone={phase === 'offline' ? 'fail' : 'neutral'}
      className={styles.panel}
      actions={
        <div className={styles.actions} data-offline-ok="">
          {phase !== 'restoring' && (
            <Button size="small" disabled={isTrying && 'Trying to reach it now…'} onClick={retry}>
              {isTrying ? 'Retrying…' : 'Retry'}
            </Button>
          )}
          {phase === 'offline' && (
            <Button size="small" onClick={openLog}>
              Open the Log
            </Button>
          )}
        </div>
      }
    >
      <p>
        <b className="strong">{TITLES[phase]}</b> {message}
      </p>
      {/* Its seconds would be read out, one after the other. */}
      <p className="num" aria-live="off">
        {whatIsTried()}
      </p>
      <p className={`small muted prose ${styles.more}`}>
        Spend, caps and counts are unknown until it is back; anything else on screen is from before and may be
        out of date. Actions that need the daemon are paused.
        {phase === 'offline' &&
          ` If this keeps happening, open the log, or run \`${OWN_COMMAND} doctor\` in a terminal for a diagnosis.`}
        {minutesAway > 0 && ` Unreachable for ${plural(minutesAway, 'minute')}.`}
      </p>
      {logPath !== null && <p className={`small muted ${styles.more}`}>The log is at {logPath}</p>}
      <span id={REASON_ID} hidden>
        {OFFLINE_ACTION_REASON}
      </span>
    </Banner>
  );
}

/** The time, every second from when the wait began: so its countdown skips none. */
function useClock(wait: number | null): number {
  // `Date.now` is passed uncalled, so React calls it for the first render only.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const tick = () => setNow(Date.now());
    // The interval first fires after a second, so the time is also read at once. Otherwise a clock
    // 0.9 s behind would start a wait of 10 seconds at 11.
    tick();
    const timer = setInterval(tick, 1000);
    return () => clearInterval(timer);
  }, [wait]);
  return now;
}

/**
 * Never says less than one second: 4,600 ms gives "5 seconds", while 300 ms, or a moment already
 * past, gives "1 second".
 */
function seconds(ms: number): string {
  return plural(Math.max(1, Math.round(ms / 1000)), 'second');
}
