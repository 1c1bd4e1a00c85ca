import { useSyncExternalStore } from 'react';
import type { BridgeCall, BridgeInput, BridgeResult } from '#bridge/bridge-types.ts';
import type { DaemonEvent, InvalidationDomain } from '#shared/daemon-event.ts';
import type { QueryState } from './call-query.ts';
import { sharedQuery } from './shared-query.ts';
import { useEvent } from './use-event.ts';

interface CallOptions {
  /** False reads nothing, and gives no data. */
  enabled?: boolean;
  /** A change in one of these reads again. */
  invalidateDomains?: readonly InvalidationDomain[];
  /** Leaves out the changes of other sites. */
  siteUid?: string | null;
}

export interface CallAnswer<Data> extends QueryState<Data> {
  reload(): void;
  /** Takes what another call has answered of the same, until the service tells of the change. */
  show(data: Data): void;
}

const NO_QUERY = {
  subscribe: () => () => {},
  getState: () => DISABLED,
  reload: () => {},
  refresh: () => {},
  show: () => {},
};
const DISABLED = { loading: false, stale: false };

/**
 * Shows what a bridge call answers, and keeps it fresh. Any number of components can show the same: it is read once.
 * The `Answer` piece draws its states.
 */
export function useCall<Name extends BridgeCall>(
  name: Name,
  input: BridgeInput<Name>,
  { enabled = true, ...changes }: CallOptions = {},
): CallAnswer<BridgeResult<Name>> {
  const query = enabled ? sharedQuery(name, JSON.stringify(input)) : NO_QUERY;
  const state = useSyncExternalStore<QueryState<BridgeResult<Name>>>(query.subscribe, query.getState);
  useEvent('daemon.event', (event) => {
    if (mayChange(event, changes)) query.refresh();
  });
  useEvent('daemon.connection', ({ connected }) => {
    // What is stale is read again by itself.
    if (connected && changes.invalidateDomains && !state.stale) query.refresh();
  });
  return { ...state, reload: query.reload, show: query.show };
}

function mayChange(event: DaemonEvent, { invalidateDomains, siteUid }: CallOptions): boolean {
  if (event.type !== 'invalidate' || !event.domain || !invalidateDomains?.includes(event.domain))
    return false;
  return !siteUid || !event.siteUid || event.siteUid === siteUid;
}
