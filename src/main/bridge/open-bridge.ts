import type { BridgeEventMessage } from '#bridge/bridge-types.ts';
import type { DaemonConnector } from '../connector/daemon-connector.ts';
import { type AppHandlerHost, createAppHandlers } from '../handlers/app-handlers.ts';
import type { PlaybookRepository } from '../playbooks/playbook-repository.ts';
import { createDispatcher, type Dispatch } from './dispatcher.ts';
import { createEmitter, type Emit } from './emitter.ts';
import { toErrorBody } from './error-body.ts';

export interface Bridge {
  dispatch: Dispatch;
  emit: Emit;
}

/** The way between window and service. Its schemas take a tenth of a second to load, so call this while the window opens. */
export async function openBridge(
  connector: DaemonConnector,
  playbooks: PlaybookRepository,
  host: AppHandlerHost,
  send: (message: BridgeEventMessage) => void,
): Promise<Bridge> {
  const { calls, events } = await import('#bridge/contract.ts');
  const dispatch = createDispatcher(calls, createAppHandlers(connector, playbooks, host), logInternal);
  const emit = createEmitter(events, send);
  // What the contract doesn't know is dropped: the connector goes on whatever its listeners throw.
  connector.onEvent((event) => emit('daemon.event', event));
  connector.onConnectionChange((connected, message) =>
    emit('daemon.connection', { connected, ...(message && { message }), state: connector.state }),
  );
  return { dispatch, emit };
}

/** Everything else was refused for a reason that the window shows. */
function logInternal(call: string, error: unknown): void {
  const { code, message } = toErrorBody(error);
  if (code === 'internal') console.error(`[bridge] ${call} failed:`, message);
}
