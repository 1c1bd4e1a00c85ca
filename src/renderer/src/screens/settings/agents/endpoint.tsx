/*
 * Shows the address that agents connect to, with buttons to copy and to test it. The address has
 * three cases: undefined as long as it is not known, null when the port is taken, and otherwise
 * the text itself. The probe decides whether it may be copied and which sentence stands beside it.
 */
import { ShieldCheck } from 'lucide-react';
import { portTaken } from '#shared/agents/port-taken.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { formatInt } from '../../../components/format/figures.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import styles from './agents-group.module.css';
import { CopyText } from './copy-text.tsx';
import type { AgentServer } from './use-agent-server.ts';
import type { Probe } from './use-probe.ts';

interface EndpointProps {
  server: AgentServer;
  probe: Probe;
}

/** The address for agents, and whether it is what it seems. */
export function Endpoint({ server: { address, unavailable, refresh }, probe }: EndpointProps) {
  // Null settles the place as much as an address does. Undefined settles it only when the service
  // is unavailable.
  const place = useUsualHeight('agent endpoint', 68, address !== undefined || unavailable);
  return (
    <div className={styles.endpoint} data-offline-ok="" {...place}>
      {address && (
        <p className={`mono ${styles.address}`} data-proven={probe.probe?.state === 'verified' || undefined}>
          {address}
        </p>
      )}
      {address === null && <PortTaken />}
      {(address === null || unavailable) && (
        <Button size="small" onClick={refresh}>
          Refresh server
        </Button>
      )}
      {address && (
        <>
          <CopyText label="Copy endpoint" text={address} disabled={!probe.canCopy} />
          <Button size="small" disabled={probe.isTesting} onClick={probe.test}>
            {probe.isTesting ? 'Testing…' : 'Test connection'}
          </Button>
          <p className="small muted" role="status">
            {probe.isTesting ? 'Verifying this address…' : <ProbeText probe={probe.probe} />}
          </p>
        </>
      )}
    </div>
  );
}

/**
 * Mounted only while the address is null, so this component asks for the settings only then. It
 * renders nothing until they are there, as the sentence needs the port.
 */
function PortTaken() {
  const { data: settings } = useCall('settings.get', {});
  return settings && <p>{inWords(portTaken(settings.mcpPort))}</p>;
}

/**
 * Undefined means that no result is held, and gives the invitation to test. The default takes
 * every state without a case of its own, so a state added later gets that sentence without a
 * compile error.
 */
function ProbeText({ probe }: Pick<Probe, 'probe'>) {
  switch (probe?.state) {
    case undefined:
      return 'Test the server here. Recent client calls show which agents have used it.';
    case 'verified':
      // The time is rounded before it is formatted: 12.6 is shown as 13 ms.
      return (
        <span className={styles.verified}>
          <ShieldCheck />
          Server verified in {formatInt(Math.round(probe.elapsedMs))} ms ·{' '}
          {formatTimestamp(probe.checkedAt, { timeOnly: true })}
        </span>
      );
    case 'failed':
      return 'Couldn’t reach the service. Check the background service, then retry.';
    case 'unverified':
      return 'Couldn’t verify this server. Keep your token private and restart the service before trying again.';
    case 'unreachable':
      return 'No response from the local server. Refresh the endpoint and check that the service is running.';
    default:
      return 'The server didn’t confirm this address. Check the refreshed endpoint and test again.';
  }
}
