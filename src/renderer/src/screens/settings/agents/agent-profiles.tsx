/*
 * Lists the agents' tokens with their access and state, and lets the user revoke one. The rows and
 * the query's state come from the server object; revoking asks first, then calls the service, and
 * only after success tells the parent and the user. This component doesn't change the list itself,
 * so a row's new state arrives through server. The wording of access and state is taken from
 * agent-words.ts.
 */
import { Trash2 } from 'lucide-react';
import type { McpToken } from '#bridge/calls/agents-calls.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { emptyListText } from '../../../components/format/empty-list-text.ts';
import { IconButton } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { Table } from '../../../components/pieces/table.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import { accessLabel, READ_BADGES, readState } from './agent-words.ts';
import type { AgentServer } from './use-agent-server.ts';

interface AgentProfilesProps {
  server: AgentServer;
  /**
   * Called with the token's id once the service has accepted the revocation, not when the dialog
   * is confirmed.
   */
  onRevoked: (tokenId: string) => void;
}

/** Who may call the service, and a way to end that. */
export function AgentProfiles({ server, onRevoked }: AgentProfilesProps) {
  const { query, tokens, unavailable } = server;
  // The dialog has to be rendered below, or confirm would have nothing to show its question in.
  const { confirm, dialog } = useConfirm();
  const act = useAct('Could not revoke token.', { on: 'revoked agent token' });
  const notices = useNotices();

  async function revoke({ id, label }: McpToken) {
    // Waits for the user's answer. Only the label and the id are taken from the token, so the
    // question names exactly the one that is sent.
    const isSure = await confirm({
      title: `Revoke the token “${label}”?`,
      body: `Any agent using “${label}” loses access to ${PRODUCT_NAME} straight away.`,
      irreversible:
        'A revoked token cannot be turned back on. Make a new token and give it to the agent instead.',
      confirmLabel: 'Revoke token',
    });
    if (!isSure) return;
    // The order matters: if the call throws, the two lines after it are skipped, so neither the
    // parent nor the user is told of a revocation that didn't happen.
    await act.run(async () => {
      await invoke('mcp.tokens.revoke', { id });
      onRevoked(id);
      notices.tell('Revoked MCP bearer token.');
    });
  }
  // The last argument says whether the query has settled. It is false while there is no data and
  // the error is undefined, so the loading text isn't taken for the list's usual content.
  const place = useUsualHeight('agent profiles', 216, (query.data ?? query.error) !== undefined);
  return (
    <Section level={3} title="Agent profiles">
      <div {...place}>
        <Table
          label="MCP tokens"
          density="tall"
          rows={tokens}
          rowKey={({ id }) => id}
          instead={emptyListText(
            query,
            'The tokens could not be read.',
            'Loading the tokens…',
            'No tokens yet. Create one for each client.',
          )}
          columns={[
            {
              id: 'label',
              heading: 'Label',
              // The prefix helps to tell apart tokens with similar labels.
              cell: ({ label, prefix }) => (
                <>
                  <p className="strong">{label}</p>
                  <p className="mono muted">{prefix}</p>
                </>
              ),
            },
            { id: 'access', heading: 'Access', width: 130, cell: (token) => accessLabel(token) },
            {
              id: 'status',
              heading: 'Status',
              width: 250,
              // The last call is shown only for a token that is not revoked, has been used, and
              // whose state could be read. While the server is unavailable the badge stands alone.
              cell: (token) => (
                <>
                  <StatusBadge {...READ_BADGES[readState(token, unavailable)]} />
                  {!token.revokedAt && !unavailable && token.lastUsedAt && (
                    <p className="small muted">Last call · {formatTimestamp(token.lastUsedAt)}</p>
                  )}
                </>
              ),
            },
            {
              id: 'revoke',
              heading: <span className="unseen">Revoke</span>,
              width: 48,
              figure: true,
              // A revoked token keeps its row but loses the button. All rows share one act, so a
              // revocation under way disables every button and a second can't start beside it.
              cell: (token) =>
                !token.revokedAt && (
                  <IconButton
                    icon={Trash2}
                    label={`Revoke ${token.label}`}
                    size="small"
                    disabled={act.isBusy}
                    onClick={() => revoke(token)}
                  />
                ),
            },
          ]}
        />
      </div>
      {dialog}
    </Section>
  );
}
