import { ControlStore } from '#engine/storage/control/control-store.ts';
import { layoutFor } from '#engine/storage/data-dir.ts';
import { quickCheckProblems } from '#engine/storage/managed-store.ts';
import type { StoreKey } from '#engine/storage/refusals.ts';
import { DfsStore } from '#engine/storage/spend/dfs-store.ts';
import type { TaskStores } from './store-tasks.ts';

export interface CheckedStore {
  store: StoreKey;
  /** What SQLite's quick check found wrong; empty for a sound database. */
  problems: string[];
}

/** Looks through all four databases for damage. Takes longer the more they hold. */
export function checkStores({ dataDir, gsc, workspace }: TaskStores): CheckedStore[] {
  const { controlDb, dfsDb } = layoutFor(dataDir);
  using opened = new DisposableStack();
  const control = opened.adopt(new ControlStore(controlDb, { readOnly: true }), (store) => store.close());
  const dfs = opened.adopt(new DfsStore(dfsDb, { readOnly: true }), (store) => store.close());
  return Object.entries({ control, dfs, gsc, workspace }).map(([store, { db }]) => ({
    store: store as StoreKey,
    problems: quickCheckProblems(db),
  }));
}
