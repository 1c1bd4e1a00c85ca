/*
 * Reads the status of the login service and shows a switch where it applies, or else an
 * explanation with terminal commands. Turning on, turning off and declining all go through `run`,
 * which notes the act, clears the old notice, does the work and reads the status again. A refused
 * change is thrown as an error within `act.run`, so the success notice and `onAnswered` are
 * reached only after the work is done. The status is also read again when the window gets focus or
 * the daemon connects.
 */
import { useEffect, useState } from 'react';
import type { ServiceStatusDto } from '#bridge/calls/setup-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { useNotices } from '../../acts/notices.ts';
import { useAct } from '../../acts/use-act.ts';
import { inWords } from '../../bridge/in-words.ts';
import { invoke } from '../../bridge/invoke.ts';
import { useCall } from '../../bridge/use-call.ts';
import { useEvent } from '../../bridge/use-event.ts';
import { OWN_COMMAND } from '../../own-command.ts';
import { Section } from '../pieces/section.tsx';
import { StatusBadge, type StatusTone } from '../pieces/status-badge.tsx';
import { UnreadBanner } from '../pieces/unread-banner.tsx';
import { useConfirm } from '../pieces/use-confirm.tsx';
import { SERVICE_PLATFORM_TEXT, serviceUndoLines } from './platform-text.ts';
import { type ServiceAct, ServiceSwitch } from './service-switch.tsx';

interface BackgroundServiceCardProps {
  /** Hears what the owner chose once that is done. Only with it does the card offer "Not now". */
  onAnswered?: (answer: 'enabled' | 'disabled' | 'declined') => void;
}

/** Whether the background service starts at login, and turns that on and off. It asks what the launch may ask too. */
export function BackgroundServiceCard({ onAnswered }: BackgroundServiceCardProps) {
  const { data: status, error, reload } = useCall('service.status', {});
  const notices = useNotices();
  const act = useAct('The login service could not be changed.');
  // Not reset when an act ends. It is passed on only while `act.isBusy`, so an old name does not
  // show.
  const [lastAct, setLastAct] = useState<ServiceAct | null>(null);
  const { confirm, dialog } = useConfirm();
  useEffect(() => {
    // It may have been changed in a terminal meanwhile.
    addEventListener('focus', reload);
    return () => removeEventListener('focus', reload);
  }, [reload]);
  // A status read before the connection came back may be out of date, or may have failed.
  useEvent('daemon.connection', ({ connected }) => {
    if (connected) reload();
  });

  // The reload hangs on `finally`, so the card reads the real state after a failure too, while the
  // error still goes on to `act.run`.
  function run(name: ServiceAct, work: () => Promise<void>) {
    return act.run(async () => {
      setLastAct(name);
      notices.clear('notice');
      await work().finally(reload);
    });
  }

  const turnOn = () =>
    run('enable', async () => {
      // A refusal comes back as `ok: false` and doesn't reject by itself. Throwing turns it into a
      // failed act and skips the notice and the answer.
      const { ok, error, status } = await invoke('service.enable');
      if (!ok) {
        throw new Error(
          `${error ?? 'The login service could not be turned on.'} Opening ${PRODUCT_NAME} still starts it each time. Try \`${OWN_COMMAND} service enable\` in a terminal, or run \`${OWN_COMMAND} doctor\`.`,
        );
      }
      // Uses the status that came with the answer, as the card's own is not reloaded yet. An
      // unsupported kind has no wording of its own and gets "log in".
      notices.tell(
        `It is on. ${PRODUCT_NAME} now starts when you ${textOf(status)?.login ?? 'log in'} and runs due collections every morning, so scheduled checks and the MCP server keep going after you close this window.`,
      );
      onAnswered?.('enabled');
    });

  // Unsupported systems have no entry in the platform texts, so the check must come before the
  // lookup.
  async function turnOff({ kind, cliPath }: ServiceStatusDto) {
    if (kind === 'unsupported') return;
    const { login, turnOff } = SERVICE_PLATFORM_TEXT[kind];
    // Asked before `run`, so the card isn't busy while the question is open, and "Keep it on"
    // leaves the notices and the status alone.
    const isMeant = await confirm({
      title: 'Turn off the login service?',
      body: `${PRODUCT_NAME} no longer starts when you ${login}. After a restart, scheduled checks and the MCP server for your coding agents then wait until you open the app. ${turnOff}`,
      confirmLabel: 'Turn off',
      cancelLabel: 'Keep it on',
      tone: 'caution',
    });
    if (!isMeant) return;
    await run('disable', async () => {
      // A rejected call is given the shape of a refused one, so both end in the message with the
      // terminal command.
      const { ok, error } = await invoke('service.disable').catch(({ message }) => ({
        ok: false,
        error: message,
      }));
      if (!ok) {
        // `||` also replaces an empty message, which `??` would keep. Only the first of the undo
        // lines is quoted.
        throw new Error(
          `${error || 'The login service could not be turned off.'} You can turn it off from a terminal instead: ${serviceUndoLines(kind, cliPath)[0]}`,
        );
      }
      notices.tell(
        `Turned off. ${PRODUCT_NAME} no longer starts when you ${login}; turn it on again here whenever you like.`,
      );
      onAnswered?.('disabled');
    });
  }

  // There is no result to check here: a rejected call skips the notice and `onAnswered`, and the
  // card reloads all the same.
  const decline = () =>
    run('decline', async () => {
      await invoke('service.decline');
      notices.tell(`Left off. Turn it on here or with \`${OWN_COMMAND} service enable\` whenever you like.`);
      onAnswered?.('declined');
    });

  // An error shows only while there is no status at all. If a later reading fails with a status
  // still at hand, the card keeps showing that status.
  return (
    <Section
      level={3}
      title="Start the background service at login"
      note={<StatusBadge {...badgeOf(status, error !== undefined)} />}
      aria-label="Login service"
      data-offline-ok=""
    >
      {!status && !error && <p role="status">Checking the login service…</p>}
      {!status && error && (
        <UnreadBanner retry="Try again" onRetry={reload}>
          Could not check the login service: {inWords(error)}
        </UnreadBanner>
      )}
      {status && !status.applies && <NotFromHere {...status} />}
      {status?.applies && (
        <ServiceSwitch
          status={status}
          busyWith={act.isBusy ? lastAct : null}
          mayDecline={onAnswered !== undefined}
          onTurnOn={turnOn}
          onTurnOff={() => turnOff(status)}
          onDecline={decline}
        />
      )}
      {dialog}
    </Section>
  );
}

/** Where the system answers, the command line can do what the window can't. */
export function NotFromHere({
  reason,
  available,
  enabled,
}: Pick<ServiceStatusDto, 'reason' | 'available' | 'enabled'>) {
  // Comes first because a service can be on though the window can't switch it. Then only the way
  // to turn it off matters, and the reason is left out.
  if (enabled) {
    return (
      <p className="prose">
        It is on. To turn it off, run <code className="mono">{OWN_COMMAND} service disable</code> in a
        terminal.
      </p>
    );
  }
  // With `available` false, the text ends after the reason and the remark on opening the app,
  // since the command would not work there either.
  return (
    <p className="prose">
      {reason ?? 'A login service cannot be used with this copy of the app.'} Opening {PRODUCT_NAME} still
      starts the background service.
      {available && (
        <>
          {' '}
          To have it start when you log in, run <code className="mono">{OWN_COMMAND} service enable</code> in
          a terminal.
        </>
      )}
    </p>
  );
}

/**
 * Null for an unsupported system, so callers need wording to fall back on.
 */
function textOf({ kind }: ServiceStatusDto) {
  return kind === 'unsupported' ? null : SERVICE_PLATFORM_TEXT[kind];
}

/**
 * "On" is decided before `applies` is looked at, which agrees with the text for a service that is
 * on but can't be switched here. "Unknown" needs both a missing status and an error; a missing
 * status alone reads "Checking".
 */
function badgeOf(
  status: ServiceStatusDto | undefined,
  isUnread: boolean,
): { tone: StatusTone; label: string } {
  if (!status) return { tone: 'neutral', label: isUnread ? 'Unknown' : 'Checking' };
  if (status.enabled) return { tone: 'pass', label: 'On' };
  return { tone: 'neutral', label: status.applies ? 'Off' : 'Not available here' };
}
