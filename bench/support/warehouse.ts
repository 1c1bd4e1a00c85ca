import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { timed } from './benchmark.ts';

export const SITE = '0198c0de-0000-7000-8000-000000000001';

/** Times work on a connection of its own to a warehouse that is already filled. */
export function onWarehouse(file: string, work: (store: GscStore) => void): number {
  const store = new GscStore(file, true);
  const time = timed(() => work(store));
  store.close();
  return time;
}
