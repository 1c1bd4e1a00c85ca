/*
 * Draws the button that tells how the background service stands, with the details in its tip. The
 * words on the button and the tip are worked out separately from the same status, so a new state
 * has to be added to both.
 */
import { ShieldAlert } from 'lucide-react';
import type { AppStatus } from '#bridge/records/app-status.ts';
import { portTaken } from '#shared/agents/port-taken.ts';
import { nullText } from '../../components/format/figures.ts';
import { Mark } from '../../components/pieces/mark.tsx';
import { tip } from '../../components/pieces/tip.ts';
import styles from './top-bar.module.css';

interface ServicePillProps {
  status: AppStatus | undefined;
  onOpen: () => void;
}

/** Whether the background service runs, and how much it has to do. */
export function ServicePill({ status, onOpen }: ServicePillProps) {
  return (
    <button type="button" className={styles.cell} onClick={onOpen} {...tip(explanation(status))}>
      <ServiceState status={status} />
    </button>
  );
}

function ServiceState({ status }: Pick<ServicePillProps, 'status'>) {
  if (!status) return 'Checking service…';
  if (!status.daemonConnected) {
    return (
      <>
        <Mark shape="attention" />
        <ShieldAlert className={styles.warning} />
        <b>Service off</b>
      </>
    );
  }
  // A count of null means unknown; it is treated as zero, so the dot isn't busy and no number
  // appears.
  const running = status.activeRunsCount ?? 0;
  return (
    <>
      <span className={styles.dot} data-busy={running > 0}>
        <Mark shape="ok" />
      </span>
      <b>Service on</b>
      {running > 0 && <span className={styles.running}>· {running} running</span>}
    </>
  );
}

function explanation(status: AppStatus | undefined): string {
  // An empty error message falls back to the general sentence, as null does.
  if (!status?.daemonConnected) return status?.errorMessage || 'The background service is not running';
  const { daemonPid, mcpPort, mcpRunning } = status;
  // A known port while MCP isn't running is explained as taken by something else; otherwise the
  // port is given as it stands.
  const agents =
    mcpRunning || mcpPort === null ? `MCP server port ${nullText(mcpPort)}` : portTaken(mcpPort).message;
  return `Background service running (process ${nullText(daemonPid)}) · ${agents}`;
}
