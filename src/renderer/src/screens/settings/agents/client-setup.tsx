/*
 * Shows the settings snippet of the chosen MCP client, below a menu that changes the client. The
 * text comes with the snippets from the bridge, except for claude-code, whose JSON is built from
 * the endpoint. Copying and viewing are open only while the address is proven and the snippets are
 * fresh and name that same address; otherwise a line says what has to happen first.
 */
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { CodeSheet } from '../../../components/pieces/code-sheet.tsx';
import { Disclosure } from '../../../components/pieces/disclosure.tsx';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { claudeConfig } from './agent-words.ts';
import styles from './agents-group.module.css';
import { CopyText } from './copy-text.tsx';
import type { AgentServer } from './use-agent-server.ts';

type McpSnippets = BridgeResult<'mcp.snippets'>;

interface ClientSetupProps {
  server: AgentServer;
  client: McpSnippets['clients'][number] | undefined;
  /** What is copied here says where a token goes: only an address that is not in doubt may be there. */
  isProven: boolean;
  disabled: boolean;
  onChoose: (clientId: string) => void;
}

/** What to paste into an agent's settings, so that it finds the service. */
export function ClientSetup({ server, client, isProven, disabled, onChoose }: ClientSetupProps) {
  const { snippets, address } = server;
  // An error alone does not end here while older data is held: the form stays, and isReady closes
  // copying instead.
  if (!snippets.data || !client) {
    return (
      <p className="muted">
        {snippets.error ? 'The client configuration could not be read.' : 'Loading client settings…'}
      </p>
    );
  }
  const { clients, endpoint } = snippets.data;
  // Its command line would leave the token in the shell's history.
  const template = client.id === 'claude-code' ? claudeConfig(endpoint) : client.snippet;
  // The endpoint in the snippets and the server's address are separate values that can differ. If
  // the snippets name port 4000 and the server now has 4001, this is false even with a proven
  // address, so no snippet with the old port is copied.
  const isReady = isProven && endpoint === address && !snippets.error && !snippets.stale;
  return (
    <>
      <div className={styles.line}>
        <SelectField
          label="MCP client"
          layout="bare"
          options={clients.map(({ id, label }) => ({ value: id, label }))}
          value={client.id}
          disabled={disabled}
          onChange={onChoose}
        />
        <CopyText label="Copy snippet" text={template} disabled={!isReady} />
      </div>
      <p className="small muted">
        {client.fileHint && <span className={`mono ${styles.place}`}>{client.fileHint}</span>}
        {template.includes('bearer_token_env_var')
          ? 'Set the named environment variable privately for this client.'
          : 'Merge the snippet into your private settings and replace the token placeholder.'}{' '}
        Never paste a token into chat.
      </p>
      {isReady ? (
        <Disclosure
          key={client.id}
          className="small"
          summary={client.id === 'codex' ? 'View TOML snippet' : 'View JSON snippet'}
        >
          <CodeSheet>{template}</CodeSheet>
        </Disclosure>
      ) : (
        <p className="small muted">
          {address
            ? 'Check the local server before copying the configuration.'
            : 'Copying is available when MCP is listening.'}
        </p>
      )}
    </>
  );
}
