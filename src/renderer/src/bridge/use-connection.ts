/*
 * Gives a component the window's connection snapshot, and renders it again after each change.
 */
import { useSyncExternalStore } from 'react';
import { type ConnectionSnapshot, getConnection, subscribeConnection } from './connection.ts';

export function useConnection(): ConnectionSnapshot {
  return useSyncExternalStore(subscribeConnection, getConnection);
}
