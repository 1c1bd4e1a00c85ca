import { type ReactNode, type SyntheticEvent, useLayoutEffect, useRef } from 'react';
import { useConnection } from '../../bridge/use-connection.ts';
import styles from './offline-gate.module.css';
import { isPaused, pauseActions } from './paused-actions.ts';

/**
 * Pauses the actions of the screens while the service is away. What only changes what is shown goes on working: tabs,
 * whatever opens and closes, and areas marked `data-offline-ok`.
 */
export function OfflineGate({ children }: { children: ReactNode }) {
  const isAway = useConnection().phase !== 'online';
  const area = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (isAway ? pauseActions(area.current!) : undefined), [isAway]);

  function stop(event: SyntheticEvent, isAction: boolean) {
    if (!isAway || !isAction) return;
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    // React also hands over the events of a screen's dialogs, which lie elsewhere on the page.
    <div
      ref={area}
      className={styles.gate}
      onClickCapture={(event) => stop(event, isPaused(event.target))}
      onKeyDownCapture={(event) => stop(event, /^(Enter| )$/.test(event.key) && isPaused(event.target))}
      onSubmitCapture={(event) => stop(event, true)}
    >
      {children}
    </div>
  );
}
