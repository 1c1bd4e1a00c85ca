import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { GscStore } from '#engine/storage/warehouse/gsc-store.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** A new, empty Search Console warehouse that goes when the test ends. */
export function temporaryWarehouse(): GscStore {
  const store = new GscStore(join(temporaryFolder(), 'gsc.db'));
  onTestFinished(() => store.close());
  return store;
}
