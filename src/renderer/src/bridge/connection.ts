import type { ConnectionState } from '#bridge/records/app-status.ts';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { ErrorDetails } from '#shared/errors/app-error.ts';
import { Listeners } from './listeners.ts';

type AwayPhase = Exclude<ConnectionState, 'online'>;

/** Whether the service answers. The whole window shares one, and replaces it on every change. */
export interface ConnectionSnapshot {
  readonly phase: ConnectionState;
  /** Why the service is away, when that is known. */
  readonly message: string | null;
  /** When it was first found away, in milliseconds. */
  readonly since: number | null;
}

/** Why an action can't be pressed while the service is away. */
export const OFFLINE_ACTION_REASON = `Paused: the ${PRODUCT_NAME} daemon is not answering. This works again once it is back.`;
/** What became of an action when the service went away under it. */
export const OFFLINE_ACTION_FAILED = `The ${PRODUCT_NAME} daemon stopped answering, so this may not have run. Check again once it is back.`;

const ONLINE: ConnectionSnapshot = { phase: 'online', message: null, since: null };

const listeners = new Listeners();
let connection = ONLINE;

export function getConnection(): ConnectionSnapshot {
  return connection;
}

export function subscribeConnection(listener: () => void): () => void {
  return listeners.add(listener);
}

export function reportOnline(): void {
  change(ONLINE);
}

/** Without a message, the one already shown stays. */
export function reportUnavailable(phase: AwayPhase, message?: string | null): void {
  change({
    phase,
    message: message ?? connection.message,
    since: connection.since ?? Date.now(),
  });
}

/** Takes over what the main process tells of the link. A given state says more than `connected`. */
export function reportConnection(
  connected: boolean,
  state: ConnectionState = connected ? 'online' : 'offline',
  message?: string | null,
): void {
  if (state === 'online') reportOnline();
  else reportUnavailable(state, message);
}

/** Whether a failure means that the service isn't there, and not that the request was wrong. */
export function isOfflineFailure(code: string, details?: ErrorDetails): boolean {
  const isAway = details?.reason === 'daemon_unavailable' || details?.reason === 'daemon_not_answering';
  return code === 'maintenance' || (code === 'storage_unavailable' && isAway);
}

function change(next: ConnectionSnapshot): void {
  if (next.phase === connection.phase && next.message === connection.message) return;
  connection = next;
  listeners.call();
}
