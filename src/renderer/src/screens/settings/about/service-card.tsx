/*
 * Reports whether the service answers, whether its MCP server is on, and the addresses it uses.
 * The badge combines two sources, the live connection and the settings last read, and the
 * connection comes first. The refresh button reads the settings again.
 */
import { RefreshCw } from 'lucide-react';
import { DEFAULT_MCP_PORT } from '#shared/brand.ts';
import { useConnection } from '../../../bridge/use-connection.ts';
import { IconButton } from '../../../components/pieces/button.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { useAppSettings } from '../use-app-settings.ts';
import styles from './about-group.module.css';

/** Where the service listens, and where it keeps its data. */
export function ServiceCard() {
  const settings = useAppSettings();
  // Every phase but 'online' counts as away. It is tested before mcpRunning, so settings read
  // earlier can't show the server as on while the service is silent.
  const isAway = useConnection().phase !== 'online';
  // Before the first answer the empty object leaves everything undefined, and only the port has a
  // default. The MCP address is therefore complete from the start, while the socket and the folder
  // show the placeholder.
  const { socketPath, mcpPort = DEFAULT_MCP_PORT, mcpRunning, dataDir } = settings.data ?? {};
  const unanswered = <NullValue reason="The background service has not answered yet" />;
  return (
    <Section
      level={3}
      title="Background service and MCP server"
      note={
        isAway ? (
          <StatusBadge tone="neutral" label="The service does not answer" />
        ) : mcpRunning ? (
          <StatusBadge tone="pass" label="MCP server on (this computer only)" />
        ) : (
          <StatusBadge tone="warn" label="MCP server off" />
        )
      }
      actions={
        <IconButton
          icon={RefreshCw}
          size="small"
          label="Refresh the background service status"
          onClick={settings.reload}
        />
      }
    >
      <p className={`mono muted ${styles.addresses}`}>
        Socket: {socketPath ?? unanswered} · MCP server: http://127.0.0.1:{mcpPort}/mcp · Data folder:{' '}
        {dataDir ?? unanswered}
      </p>
    </Section>
  );
}
