import { writtenVersion } from '#engine/storage/query.ts';
import type { TaskStores } from '../store-work/task-stores.ts';

const kept = new WeakMap<TaskStores, Map<string, { version: string; value: unknown }>>();

/**
 * Reads once and keeps the answer until anybody has written to the stores, or until what it was read for changes:
 * several screens ask for the same at once.
 */
export function untilWritten<Value>(
  stores: TaskStores,
  name: string,
  readFor: string,
  read: () => Value,
): Value {
  const written = [stores.workspace, stores.gsc].map(({ db }) => writtenVersion(db));
  const version = [...written, readFor].join();
  const values = kept.getOrInsertComputed(stores, () => new Map());
  const before = values.get(name);
  if (before?.version === version) return before.value as Value;
  const value = read();
  values.set(name, { version, value });
  return value;
}
