/*
 * Shows whether the login service is on and offers the buttons that fit, together with a terminal
 * command for turning it off. It keeps no state: a press calls back to the parent, which has to
 * pass in the act under way and, afterwards, the new status. Platform wording is picked by the
 * kind in that status.
 */
import type { ServiceStatusDto } from '#bridge/calls/setup-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { Banner } from '../pieces/banner.tsx';
import { Button } from '../pieces/button.tsx';
import { SERVICE_PLATFORM_TEXT, serviceUndoLines } from './platform-text.ts';
import styles from './service-switch.module.css';

/**
 * The act under way chooses the button label and the progress line. 'decline' has neither of its
 * own; it only disables the buttons.
 */
export type ServiceAct = 'enable' | 'disable' | 'decline';

interface ServiceSwitchProps {
  status: ServiceStatusDto;
  /** What is under way. */
  busyWith: ServiceAct | null;
  /**
   * Governs "Not now" alone. "Leave it off" appears without it.
   */
  mayDecline: boolean;
  onTurnOn: () => void;
  onTurnOff: () => void;
  /**
   * Called for both "Not now" and "Leave it off", so the parent can't tell them apart by the call.
   */
  onDecline: () => void;
}

/** What the login service of this computer does, and what can be done about it here and in a terminal. */
export function ServiceSwitch({ status, busyWith, mayDecline, ...ways }: ServiceSwitchProps) {
  const { kind, enabled, active, offerAnswer, copy, cliPath } = status;
  // Has to precede the two lookups: it narrows `kind` to those that have text.
  if (kind === 'unsupported') return null;
  const { what, runs } = SERVICE_PLATFORM_TEXT[kind];
  const [command, words] = serviceUndoLines(kind, cliPath);
  // Accepted once, yet not enabled now. That brings up the warning and "Leave it off", whereas
  // "Not now" needs an answer of null, so the two quiet buttons never show together.
  const wasOn = !enabled && offerAnswer === 'accepted';
  // Any act blocks every button here, so a second one can't be started from this panel meanwhile.
  const isBusy = busyWith !== null;
  // `active` is compared with false itself, so a missing or null value adds no remark that the
  // service isn't running. In the footer the same command is offered in either state; only the
  // words leading to it change.
  return (
    <div className={styles.switch}>
      <p className="prose">
        {what} {runs && <code className="mono">{runs}</code>}
      </p>
      {wasOn && (
        <Banner tone="warn">
          You turned this on before, but it is off now, for example after reinstalling {PRODUCT_NAME}. Your
          data and settings are kept. Turn it on again, or leave it off.
        </Banner>
      )}
      {enabled ? (
        <div className={styles.ways}>
          <p>It is on{active === false && ', but the service is not running right now'}.</p>
          <Button disabled={isBusy} onClick={ways.onTurnOff}>
            {busyWith === 'disable' ? 'Turning off…' : 'Turn off'}
          </Button>
        </div>
      ) : (
        <div className={styles.ways}>
          <Button look="primary" disabled={isBusy} onClick={ways.onTurnOn}>
            {busyWith === 'enable' ? 'Turning on…' : (copy?.acceptLabel ?? 'Turn on')}
          </Button>
          {mayDecline && offerAnswer === null && (
            <Button look="quiet" disabled={isBusy} onClick={ways.onDecline}>
              Not now
            </Button>
          )}
          {wasOn && (
            <Button look="quiet" disabled={isBusy} onClick={ways.onDecline}>
              Leave it off
            </Button>
          )}
        </div>
      )}
      {busyWith === 'enable' && (
        <p role="status">Handing the engine over to the login service; this can take half a minute.</p>
      )}
      {busyWith === 'disable' && (
        <p role="status">Taking the engine back from the login service; this can take half a minute.</p>
      )}
      <footer className={`small ${styles.undo}`}>
        {enabled
          ? 'Or turn it off from a terminal:'
          : 'To turn it off again later: Turn off here, or from a terminal:'}{' '}
        <code className="mono">{command}</code> {words}
      </footer>
    </div>
  );
}
