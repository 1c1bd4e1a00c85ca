import { RefreshCw } from 'lucide-react';
import type { McpToken } from '#bridge/calls/agents-calls.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { shortcutLabel } from '../../../components/format/shortcut-label.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { KeyCap } from '../../../components/pieces/key-cap.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { clientFor } from './agent-words.ts';
import styles from './agents-group.module.css';

const MOST_SHOWN = 3;

interface ToolCallsProps {
  tokens: readonly McpToken[];
  onRefresh: () => void;
}

/** What agents asked last. */
export function ToolCalls({ tokens, onRefresh }: ToolCallsProps) {
  const query = useCall('activity.list', { limit: 100 }, { invalidateDomains: ['activity'] });
  const calls = (query.data?.events ?? [])
    .flatMap((event) => {
      const client = clientFor(event, tokens);
      return client ? [{ event, client }] : [];
    })
    .slice(0, MOST_SHOWN);
  function refresh() {
    query.reload();
    onRefresh();
  }
  return (
    <section>
      <header>
        <h4 className="strong">Recent client calls</h4>
        <Button size="small" look="quiet" icon={RefreshCw} onClick={refresh}>
          Refresh
        </Button>
      </header>
      {query.error || query.stale ? (
        <p className="muted">Activity unavailable. Refresh after the service reconnects.</p>
      ) : calls.length > 0 ? (
        <>
          <ol className={styles.calls}>
            {calls.map(({ event, client }) => (
              <li key={event.id}>
                <div>
                  <p>
                    <b className="mono">{event.toolOrAction}</b>
                    {client.detail && ` · ${client.detail}`}
                  </p>
                  <p className="small muted">
                    {client.agent} · {formatTimestamp(event.ts)}
                  </p>
                </div>
                <StatusBadge {...callBadge(event.status)} />
              </li>
            ))}
          </ol>
          <p className="small muted">
            Open Activity with <KeyCap>{shortcutLabel('J')}</KeyCap> for details.
          </p>
        </>
      ) : query.data ? (
        <p className="muted">
          No recent client calls. Once connected, ask your agent to run{' '}
          <span className="mono">sites_find</span>. Its first call will appear here.
        </p>
      ) : (
        <p className="muted">Checking activity…</p>
      )}
    </section>
  );
}

function callBadge(status: string) {
  if (status === 'ok') return { tone: 'pass', label: 'OK' } as const;
  return { tone: 'warn', label: status === 'error' ? 'Failed' : 'Check' } as const;
}
