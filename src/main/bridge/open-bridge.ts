import type { BridgeEvent, BridgeEventMessage, BridgePayload } from '#bridge/bridge-types.ts';
import type { events } from '#bridge/contract.ts';
import type { PlaybookRepository } from '#engine/playbooks/playbook-repository.ts';
import type { DaemonConnector } from '../connector/daemon-connector.ts';
import type { AppHandlerHost } from '../handlers/app-handlers.ts';
import { createDispatcher, type Dispatch } from './dispatcher.ts';
import { forReader, toErrorBody } from './error-body.ts';

type Emit = <Name extends BridgeEvent>(name: Name, payload: BridgePayload<Name>) => void;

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
  const [{ calls, events }, { createAppHandlers }] = await Promise.all([
    import('#bridge/contract.ts'),
    import('../handlers/app-handlers.ts'),
  ]);
  const dispatch = createDispatcher(calls, createAppHandlers(connector, playbooks, host), logInternal);
  const emit = createEmitter(events, send);
  // What the contract doesn't know is dropped: the connector goes on whatever its listeners throw.
  connector.onEvent((event) => emit('daemon.event', event));
  connector.onConnectionChange((connected, message) =>
    emit('daemon.connection', {
      connected,
      ...(message && { message: forReader(message) }),
      state: connector.state,
    }),
  );
  return { dispatch, emit };
}

/** Everything else was refused for a reason that the window shows. */
function logInternal(call: string, error: unknown): void {
  const { code, message } = toErrorBody(error);
  if (code === 'internal') console.error(`[bridge] ${call} failed:`, message);
}

/** Tells the window something, as far as the contract has it. Throws, and tells nothing, where it doesn't. */
function createEmitter(definitions: typeof events, send: (message: BridgeEventMessage) => void): Emit {
  return (name, payload) =>
    send({ name, payload: definitions[name].payload.parse(payload) } as BridgeEventMessage);
}
